#include "engine/net/MovingPoses.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/objects/GameObject.h"
#include "game/creatures/tentacles/Tentacle.h"
#include "game/creatures/tentacles/TentacleEvent.h"
#include "game/creatures/tentacles/TentacleTargetWander.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"

static Player* FindPlayer(uint32_t netId) {
    NetworkIdentity* identity = GameManager::GetIdentityFromNetId(netId);
    return identity ? identity->gameObject.Get<Player>() : nullptr;
}

static Vector3 ReadVector(WireReader& reader) {
    Vector3 vector;
    TypeOf<Vector3>().Read(reader, &vector);
    return vector;
}

void TentacleEvent::OnEventMessage(WireReader& reader) {
    if (!tentaclePrefab) return;
    auto message = Msg(reader.Byte());
    if (message == Msg::Erupt) return ReadErupt(reader);
    size_t index = reader.Fixed32(); // may match no arm
    if (message == Msg::Throw) return ReadThrow(index, reader);
    if (message == Msg::Relocate) return ReadRelocate(index, reader);
    Tentacle* arm = LocalArm(index);
    if (!arm) return;
    if (message == Msg::Aim)
        AimAt(*arm, reader.Fixed32());
    else if (message == Msg::Seize)
        Seize(index, reader.Fixed32());
    else if (message == Msg::Emerge)
        arm->Emerge();
    else if (message == Msg::Retract)
        PullUnder(index);
}

Tentacle* TentacleEvent::LocalArm(size_t index) const {
    return index < _local.size() ? _local[index].Get() : nullptr;
}

Tentacle& TentacleEvent::SpawnArm(const Arm& place, bool emerges) {
    if (!IsInWorld(place.anchor)) throw WireError("an arm is outside the world");
    float scale = ScaleWithin(place.scale);
    Quaternion rotation = tentaclePrefab->GetSpawnRotation(place.outward, place.roll);
    auto& arm = *Instantiate(tentaclePrefab->gameObject, place.anchor, rotation).Get<Tentacle>();
    arm.transform.SetLocalScale(arm.transform.LocalScale() * scale);
    if (auto* wander = arm.target ? arm.target->Get<TentacleTargetWander>() : nullptr) {
        wander->AimCone(place.outward);
        wander->MultiplyRadius(scale);
    }
    if (emerges) arm.Emerge(place.emergeDelay);
    return arm;
}

void TentacleEvent::ReadErupt(WireReader& reader) {
    constexpr uint32_t MostArms = 32;
    uint32_t count = reader.Fixed32();
    if (count > MostArms) throw WireError("more arms than there is room for");
    for (auto* old : {&_local, &_leaving})
        for (const Ref<Tentacle>& arm : std::exchange(*old, {}))
            if (arm) Destroy(arm->gameObject);
    _localRetractDelays.clear();
    ++_generation;
    for (; count > 0; --count) {
        Arm arm;
        TypeOf<Arm>().Read(reader, &arm);
        _local.push_back(SpawnArm(arm, true));
        _localRetractDelays.push_back(Min(arm.retractDelay, retractDelayRange.y));
    }
}

// Holding somebody

void TentacleEvent::AimAt(Tentacle& arm, uint32_t netId) {
    if (netId == 0) return arm.SetGrabTarget(nullptr);
    if (Player* player = FindPlayer(netId)) arm.SetGrabTarget(player);
}

// The victim's own client attaches the victim to the arm. Other peers' arms hold on to where they see the victim.
void TentacleEvent::Seize(size_t index, uint32_t netId) {
    Player* player = FindPlayer(netId);
    if (!player) return;
    _local[index]->SetGrabTarget(player->IsOwner() ? nullptr : player, true);
    if (!player->IsOwner()) return;
    player->BeginTentacleHold(_local[index]->Tip(), true);
    _localVictim = player;
    _victimArm = index;
}

void TentacleEvent::PullUnder(size_t index) {
    constexpr float SeenLate = 0.25f; // other players' bodies are shown late, and the arm mustn't leave them behind
    bool holdsUs = _localVictim && _victimArm == index;
    _local[index]->Retract(holdsUs ? 0 : SeenLate);
    if (holdsUs) _localVictim->TentacleBlindAfter(blinkAt * _local[index]->retractDuration);
}

// The victim is freed even if the arm no longer exists.
void TentacleEvent::ReadThrow(size_t index, WireReader& reader) {
    Player* player = FindPlayer(reader.Fixed32());
    Vector3 velocity = ReadVector(reader);
    float recoverDelay = reader.Float();
    if (player && player->IsOwner()) {
        player->EndTentacleHold(velocity, recoverDelay);
        _localVictim = nullptr;
    }
    if (Tentacle* arm = LocalArm(index)) {
        arm->SetGrabTarget(nullptr);
        arm->Emerge();
    }
}

// Moving elsewhere

void TentacleEvent::ReadRelocate(size_t index, WireReader& reader) {
    Arm to;
    to.anchor = ReadVector(reader);
    to.outward = ReadVector(reader);
    to.scale = reader.Float();
    to.roll = reader.Float();
    bool underground = reader.Bool();
    if (index >= _local.size()) return;
    _localMoves.resize(_local.size());
    _localMoves[index].Stop(); // the latest one counts
    if (underground)
        MoveUnderground(index, to);
    else
        _localMoves[index] = StartRoutine(MoveAbove(index, to, _generation));
}

// Along with anyone it holds. It waits inside until it is told to come out.
void TentacleEvent::MoveUnderground(size_t index, const Arm& to) {
    Ref<Tentacle> old = std::exchange(_local[index], SpawnArm(to, false));
    if (_localVictim && _victimArm == index) {
        _local[index]->SetGrabTarget(nullptr, true);
        GameObject& tip = _local[index]->Tip();
        if (!_localVictim->RetargetTentacleHold(tip)) _localVictim->BeginTentacleHold(tip, true);
    }
    if (old) Destroy(old->gameObject);
}

Routine TentacleEvent::MoveAbove(size_t index, Arm to, int generation) {
    if (Tentacle* old = LocalArm(index)) {
        old->SetGrabTarget(nullptr);
        old->Retract();
        co_await Seconds{double(old->retractDuration)};
    }
    if (generation != _generation) co_return;
    if (Tentacle* old = LocalArm(index)) Destroy(old->gameObject);
    _local[index] = SpawnArm(to, true);
}

// A hold in progress ends with the server's last throw.
void TentacleEvent::OnEventStopped() {
    ++_generation;
    for (size_t i = 0; i < _local.size(); ++i)
        if (_local[i]) _local[i]->RetractAndDestroy(_localRetractDelays[i]);
    if (!_local.empty()) _leaving = std::exchange(_local, {});
    _localRetractDelays.clear();
    _localVictim = nullptr;
}
