#include "game/events/treats/CandyDropEvent.h"

#include "engine/base/Log.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/physics/Rigidbody.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/events/EventDirector.h"
#include "game/events/treats/CandySpawnRing.h"
#include "game/events/treats/EggSkinEvent.h"
#include "game/events/treats/HalloweenTreat.h"
#include "game/machines/MachineIntake.h"
#include "game/machines/ShreddingMachine.h"
#include "game/player/GameManager.h"
#include "game/words/Money.h"

#include <algorithm>

COMPONENT_CLASS(CandyDropEvent) {
    FIELDS(pumpkinDay, season, spawnRing, treats, countByCrew, dropSeconds, maxSpin, passAnnouncement,
           failAnnouncement, rainSound, rainParticles);
}

static constexpr uint8_t Rain = 2; // the message that makes peers show it

void CandyDropEvent::Awake() {
    Super::Awake();
    ShreddingMachine::ServerItemShredded().Add(this,
                                               [this](HeldItem& item, uint64_t) { CountShredded(item); });
    MachineIntake::IsToBeShredded().Add(this, [this](const HeldItem& item, bool& isWanted) {
        isWanted |= IsRunning() && dynamic_cast<const HalloweenTreat*>(&item);
    });
    BreakManager::ServerOnNightfall().Add(this, [this] {
        if (std::exchange(_removalPending, false)) ClearTreats("the night");
    });
    if (!pumpkinDay)
        LogError("[CandyDropEvent] 'pumpkinDay' is not assigned");
    else if (pumpkinDay->holiday != season)
        LogError("[CandyDropEvent] 'pumpkinDay' ({}) is for {}, not {}", pumpkinDay->EventId(),
                 NameOf(pumpkinDay->holiday), NameOf(season));
    if (!spawnRing) LogError("[CandyDropEvent] 'spawnRing' is not assigned");
    if (countByCrew.empty()) LogError("[CandyDropEvent] 'countByCrew' is empty");
    if (treats.empty()) LogError("[CandyDropEvent] 'treats' is empty");
    if (schedulable) LogError("[CandyDropEvent] should not be Schedulable");
}

// When it can run

bool CandyDropEvent::ServerRidesAlongToday() const {
    bool isSeason = season != Holiday::None && Season::IsKnown() && Season::Current() == season &&
                    (!Season::IsOneDay() || EventDirector::IsHolidayDay());
    const EventDirector* director = EventDirector::Instance();
    return isSeason || (pumpkinDay && director && director->IsPlannedToday(*pumpkinDay));
}

bool CandyDropEvent::ServerCanRun() const {
    auto skip = [this](const std::string& reason) { return Refuse(0, "skipped, " + reason); };
    if (!pumpkinDay || !pumpkinDay->IsWorn()) return skip("the egg isn't a pumpkin");
    if (!Clock()) {
        LogError("[CandyDropEvent] no DayClock on the EventDirector");
        return false;
    }
    if (!IsDepotOpen()) return skip("'" + depotGarageId + "' isn't open yet");
    if (IsTooLate())
        return skip(fmt::format("{}-minute window from {} runs past the bell", windowMinutes,
                                DayClock::FormatTime(Now())));
    return !treats.empty() && spawnRing;
}

int CandyDropEvent::CountForCrew() const {
    if (countByCrew.empty()) return 0;
    size_t crew = size_t(GameManager::PlayerCount());
    return std::max(0, countByCrew[std::min(crew, countByCrew.size()) - 1]);
}

void CandyDropEvent::OnServerDayStart() {
    _removalPending = false;
    ClearTreats("a new day started");
}

// The rain

void CandyDropEvent::OnServerBegin() {
    ClearTreats("a drop was already out");
    _removalPending = false;
    _lost = 0;
    _dropTotal = CountForCrew();
    ServerSetDeadline();
    ServerOpen(_dropTotal);
    ServerBroadcast([](WireWriter& writer) { writer.Byte(Rain); });
    _drop = StartRoutine(Drop(_dropTotal));
    LogInfo("[CandyDropEvent] dropping {} treat(s) for {} player(s), shred by {}", _dropTotal,
            GameManager::PlayerCount(), DayClock::FormatTime(float(_deadlineMinutes)));
}

Routine CandyDropEvent::Drop(int count) {
    for (int i = 0; i < count; ++i) {
        if (i > 0 && dropSeconds > 0) co_await Seconds{dropSeconds / float(count - 1)};
        SpawnTreat();
    }
}

void CandyDropEvent::SpawnTreat() {
    Random& random = Dice();
    const GameObject* original = treats[size_t(random.Int(0, int(treats.size())))].Get();
    if (!original || !spawnRing) {
        ++_lost;
        return;
    }
    Vector3 turn(random.Float(0, 360), random.Float(0, 360), random.Float(0, 360));
    GameObject& treat = Instantiate(*original, spawnRing->SamplePoint(), Quaternion::Euler(turn));
    NetworkServer::Spawn(treat);
    if (Rigidbody* body = treat.Get<Rigidbody>()) body->SetAngularVelocity(random.InSphere() * maxSpin);
    _live.Add(treat);
}

void CandyDropEvent::OnOtherMessage(uint8_t message, WireReader&) {
    if (message != Rain) return;
    for (const Ref<ParticleSystem>& particles : rainParticles)
        if (particles) particles->Play();
    if (rainSound && spawnRing) SoundFX::PlayAt(rainSound, spawnRing->transform.Position());
}

void CandyDropEvent::OnEventStopped() {
    Super::OnEventStopped();
    for (const Ref<ParticleSystem>& particles : rainParticles)
        if (particles) particles->Stop();
}

// Clearing it away

void CandyDropEvent::CountShredded(const HeldItem& item) {
    if (_open && _live.Remove(item.gameObject)) ServerAdd(1, true);
}

void CandyDropEvent::ServerTick() {
    if (!_open) return;
    _lost += _live.ForgetDestroyed();
    ServerSetTarget(_dropTotal - _lost);
    if (!_drop.IsRunning() && _live.Empty())
        Finish(_done > 0 ? EventObjectiveVerdict::Passed : EventObjectiveVerdict::Failed);
    else if (DeadlineReached())
        Finish(EventObjectiveVerdict::Failed);
    else
        ServerTellState(false);
}

void CandyDropEvent::Finish(EventObjectiveVerdict verdict) {
    bool passed = verdict == EventObjectiveVerdict::Passed;
    ServerJudge(verdict);
    int paid = passed ? ServerPayCrew("Reason_CandyDrop_Bonus") : 0;
    Announce(passed ? passAnnouncement : failAnnouncement);
    LogInfo("[CandyDropEvent] {}, {}/{} shredded{}", passed ? "passed" : "failed", _done, _target,
            passed ? fmt::format(", paid {} to {} player(s)", Money::Exact(bonusCentsPerPlayer), paid) : "");
    ServerRequestEnd();
}

void CandyDropEvent::ServerReplayTo(Connection& client) {
    if (_open) Super::ServerReplayTo(client);
}

// After a verdict, players can still play with what is left until the night.
void CandyDropEvent::OnServerEnd() {
    _drop.Stop();
    Super::OnServerEnd();
    if (_outcome != EventObjectiveVerdict::None || StaysUntilNightfall())
        _removalPending = true;
    else
        ClearTreats("the drop was ended");
}

void CandyDropEvent::ClearTreats(const char* reason) {
    if (_live.Empty()) return;
    LogInfo("[CandyDropEvent] Cleared {} treat(s): {}", _live.ServerDestroyAll(), reason);
}
