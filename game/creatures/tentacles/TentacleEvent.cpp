#include "game/creatures/tentacles/TentacleEvent.h"

#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/creatures/CountByHeat.h"
#include "game/creatures/tentacles/Tentacle.h"
#include "game/events/heat/CreatureVoice.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/terrain/EggTerrain.h"

COMPONENT_CLASS(TentacleEvent) {
    FIELDS(tentaclePrefab, terrain, recesses, minShellFraction, clearShotDistance, clearShotMask,
           alignToPocketNormal, countRange, pocketFill, scaleClamp, burialRadii, emergeDelayRange,
           retractDelayRange, scanWaitTimeout, grabEnabled, grabRange, searchInterval, reachTime,
           displayDuration, swallowDuration, blinkAt, ejectAt, regrabCooldown, regrabImmunity,
           playerThrowSpeed, throwUpBias, playerRecoverDelay, emergencyReleaseDistance, playerProximityBias,
           relocateIntervalRange, relocateAfterGrab, ejectFromNewHole, minArmSeparation, occupiedRadius,
           lifetimeSeconds, windDownTimeout, voice);
}
DESCRIBE_RECORD(TentacleEvent::Arm, anchor, outward, scale, emergeDelay, roll, retractDelay)

void TentacleEvent::Awake() {
    Super::Awake();
    if (!tentaclePrefab) LogError("TentacleEvent: 'tentaclePrefab' is not assigned.");
    if (!terrain) LogError("TentacleEvent: 'terrain' is not assigned.");
    if (clearShotMask.empty()) LogError("TentacleEvent: 'clearShotMask' is empty");
    recesses.Bind(*this, terrain.Get());
}

// Even before the event runs, as it needs pockets to start
void TentacleEvent::Update() {
    if (NetworkServer::IsActive()) recesses.Tick();
}

void TentacleEvent::Tell(Msg message, size_t arm) {
    ServerBroadcast([=](WireWriter& writer) {
        writer.Byte(uint8_t(message));
        writer.Fixed32(uint32_t(arm));
    });
}

void TentacleEvent::TellOf(Msg message, size_t arm, uint32_t netId) {
    ServerBroadcast([=](WireWriter& writer) {
        writer.Byte(uint8_t(message));
        writer.Fixed32(uint32_t(arm));
        writer.Fixed32(netId);
    });
}

// The eruption

void TentacleEvent::OnServerBegin() {
    if (!tentaclePrefab) return LogError("TentacleEvent began with no 'tentaclePrefab'");
    _warnedNoRelocation = false;
    StartRoutine(EruptWhenScanned());
    StartRoutine(LiveOut());
}

Routine TentacleEvent::EruptWhenScanned() {
    co_await recesses.Refresh(scanWaitTimeout);
    if (!recesses.Spots().empty())
        Erupt();
    else if (recesses.HasAnswer())
        LogWarning("[TentacleEvent] began, scan found no holes big enough");
    else
        LogWarning("[TentacleEvent] began, terrain scan unavailable (not initialized or no virgin baseline)");
}

void TentacleEvent::WriteArms(WireWriter& writer) const {
    writer.Byte(uint8_t(Msg::Erupt));
    writer.Fixed32(uint32_t(_arms.size()));
    for (const Arm& arm : _arms) TypeOf<Arm>().Write(writer, &arm);
}

void TentacleEvent::Erupt() {
    int wanted = CountByHeat(countRange);

    FindUsablePockets();
    Pockets picked = _usable;
    KeepNearPlayers(picked, wanted);
    Shuffle(picked, Dice());
    picked.resize(std::min(picked.size(), size_t(wanted)));
    if (picked.empty())
        return LogWarning("[TentacleEvent] {} pocket(s) found, none usable: {} too central (minShellFraction "
                          "{:.2f}), {} no clear shot (clearShotDistance {:.1f})",
                          recesses.Spots().size(), _tooCentral, minShellFraction, _noClearShot,
                          clearShotDistance);
    Random& random = Dice();
    _arms.clear();
    for (const EggRecessSpot& pocket : picked) {
        Arm& arm = _arms.emplace_back();
        Place(arm, pocket);
        arm.emergeDelay = random.Float(emergeDelayRange.x, emergeDelayRange.y);
        arm.roll = random.Float(0, 360);
        arm.retractDelay = random.Float(retractDelayRange.x, retractDelayRange.y);
    }
    if (voice) voice->ServerReact();
    ServerBroadcast([this](WireWriter& writer) { WriteArms(writer); });

    _grabbing = grabEnabled;
    if (!_grabbing) return;
    PlayerController::ServerShowTipToAll("Tip_Tentacle");
    for (auto& [player, time] : _grabbableAt)
        if (time <= Time::Now()) _grabbableAt.Erase(player);
    for (size_t i = 0; i < _arms.size(); ++i) StartRoutine(Hunt(i));
}

// For joiners, the arms are already out.
void TentacleEvent::ServerReplayTo(Connection& client) {
    if (_arms.empty()) return;
    for (Arm& arm : _arms) arm.emergeDelay = 0;
    ServerSendTo(client, [this](WireWriter& writer) { WriteArms(writer); });
}

// The end

Routine TentacleEvent::LiveOut() {
    co_await Seconds{double(lifetimeSeconds)};
    _grabbing = false; // a player who has already been seized is still thrown
    double deadline = Time::Now() + double(windDownTimeout);
    while (CountSeized() > 0 && Time::Now() < deadline) co_await NextFrame{};
    if (int held = CountSeized())
        LogWarning("[TentacleEvent] {} victim(s) still held after {:.1f}s wind-down, releasing", held,
                   windDownTimeout);
    ServerRequestEnd();
}

int TentacleEvent::CountSeized() const {
    return int(std::count_if(_arms.begin(), _arms.end(), [](const Arm& arm) { return arm.isSeizing; }));
}

void TentacleEvent::OnServerEnd() {
    _grabbing = false;
    StopRoutines();
    for (size_t i = 0; i < _arms.size(); ++i) LetGoAtEnd(i);
    _arms.clear();
}

// Nobody stays in the egg.
void TentacleEvent::LetGoAtEnd(size_t index) {
    Arm& arm = _arms[index];
    if (arm.isSeizing && arm.victim) {
        Throw(index, Vector3::Up() * (playerThrowSpeed / 2));
        Vector3 place = terrain->transform.ToLocalPoint(arm.victim->WorldPosition());
        Vector3 back(-arm.outward.x, 0, -arm.outward.z); // they face where they were
        if (arm.isUnderEgg || terrain->DistanceOutsideEgg(place) < 0)
            arm.victim->ServerRecoverTo(arm.anchor + arm.outward * emergencyReleaseDistance,
                                        back.SqrLength() > 1e-6f ? Quaternion::LookRotation(back)
                                                                 : Quaternion());
    }
    Release(arm);
}
