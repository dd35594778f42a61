#include "game/daycycle/SpeedrunTimer.h"

#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/net/NetworkClock.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/day/GamePause.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/GameEndController.h"
#include "game/player/GameManager.h"
#include "game/save/RunRecord.h"
#include "game/save/SaveManager.h"
#include "game/services/LeaderboardIds.h"
#include "game/services/Leaderboards.h"
#include "game/session/SessionOrder.h"

COMPONENT_CLASS(SpeedrunTimer) {}

namespace {
constexpr double PersistInterval = 10; // seconds
constexpr int HighestCrew = 4;

const char* NameOf(SpeedrunTimer::Verdict verdict) {
    constexpr const char* names[] = {"None", "Submitted", "AlreadyFinished", "Unranked", "Debug"};
    return names[int(verdict)];
}

SessionHook s_stop(
    SessionStep::ServerStop, "SpeedrunTimer",
    [] {
        if (SpeedrunTimer* timer = SpeedrunTimer::Instance()) timer->ServerFlush();
    },
    -100); // before the record is closed
}

std::string SpeedrunTimer::Format(double seconds) {
    int64_t ms = int64_t(std::floor(std::min(std::max(0.0, seconds), 1e9) * 1000)), minutes = ms / 60000;
    std::string end = fmt::format("{:02}.{:03}", ms / 1000 % 60, ms % 1000);
    return minutes < 60 ? fmt::format("{}:{}", minutes, end)
                        : fmt::format("{}:{:02}:{}", minutes / 60, minutes % 60, end);
}

void SpeedrunTimer::Awake() {
    if (SpeedrunTimer* other = Instance()) {
        LogError("[SpeedrunTimer] duplicate timer, '{}' already exists, disabling '{}'",
                 other->gameObject.name, gameObject.name);
        return SetEnabled(false);
    }
    *s_instance = this;
}

double SpeedrunTimer::Elapsed() const { return _baseSeconds + (_running ? Network::Time() - _baseTime : 0); }

// On the server

bool SpeedrunTimer::CanPlay() {
    bool isGassed = BreakManager::IsSleepPhase() && BreakManager::GasTriggered();
    return RunRecord::Current() && !SaveManager::LoadInProgress() && !Day::IsGameOver() &&
           !GamePause::IsPaused() && !GameManager::GetAllPlayerControllers().empty() && !isGassed;
}

void SpeedrunTimer::Update() {
    if (!IsServer() || IsFinal()) return;
    const RunRecord* record = RunRecord::Current();
    if (std::string id = record ? record->runId : ""; id != _runId) {
        _runId = std::move(id);
        _elapsed = record ? record->elapsedSeconds : 0;
        Publish(false);
    }
    if (_runId.empty()) return;

    bool canPlay = CanPlay(), changes = canPlay != _running;
    if (canPlay) _elapsed += double(Time::UnscaledDelta());
    if (!changes && !(canPlay && Time::Unscaled() >= _nextPersist)) return;
    Publish(canPlay);
    Persist(!changes);
}

void SpeedrunTimer::Publish(bool running) {
    _baseSeconds = _elapsed;
    _baseTime = Network::Time();
    _running = running;
}

void SpeedrunTimer::Persist(bool inBackground) {
    RunRecord::ServerSetElapsed(_elapsed);
    RunRecord::Write(inBackground);
    _nextPersist = Time::Unscaled() + PersistInterval;
}

void SpeedrunTimer::ServerFlush() {
    const RunRecord* record = RunRecord::Current();
    if (IsServer() && record && record->runId == _runId && !IsFinal()) Persist(false);
}

SpeedrunTimer::Verdict SpeedrunTimer::Judge(bool debugEnding) const {
    const RunRecord* record = RunRecord::Current();
    if (!record || debugEnding) return Verdict::Debug;
    if (record->finished) return Verdict::AlreadyFinished;
    return record->ranked ? Verdict::Submitted : Verdict::Unranked;
}

void SpeedrunTimer::ServerFinish(GameEnding ending, bool debugEnding) {
    SERVER_ONLY();
    if (IsFinal()) return;
    Publish(false);
    _verdict = Judge(debugEnding);
    RunRecord::ServerSetElapsed(_elapsed);
    RunRecord::ServerMarkFinished();

    const RunRecord* record = RunRecord::Current();
    LogInfo("[SpeedrunTimer] {} in {}, crew {}: {}{}", ending == GameEnding::Cooked ? "Cooked" : "Escaped",
            Format(_elapsed), record ? record->maxCrew : 0, NameOf(_verdict),
            _verdict == Verdict::Unranked ? fmt::format(" ({})", record->unrankedReason) : "");
    if (_verdict == Verdict::Submitted) Submit(ending);
}

// The details: the crew's size, the ending, the day, and the rules that applied to the time.
void SpeedrunTimer::Submit(GameEnding ending) const {
    constexpr int Rules = 2;
    int crew = std::clamp(RunRecord::Current()->maxCrew, 1, HighestCrew);
    double ms = std::min(std::nearbyint(_elapsed * 1000), 2147483647.0);
    int day = SaveManager::Instance() ? SaveManager::Today() + 1 : 0;
    Leaderboards::ServerSubmitSpeedrunCrew(LeaderboardIds::Speedrun(crew), int(ms),
                                           {crew, int(ending), day, Rules});
}
