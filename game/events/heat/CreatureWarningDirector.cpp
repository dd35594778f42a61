/*
 * Runs the calming station as a small state machine on the server, and shows its state on each
 * peer. Every Update first looks for a lock-out, then at the open puzzle, then whether to open
 * one, and last whether to announce critical heat. A puzzle ends through Credit, Expire, a
 * lock-out or a cancellation, and all of these go through ClosePuzzle. Only the first two use up a
 * step. _solvesThisCycle is both the count of used steps and the index of the next one, so
 * CycleSpent has to be checked before NextStep is read.
 */
#include "game/events/heat/CreatureWarningDirector.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/agitation/AgitationManager.h"
#include "game/broadcast/PADirector.h"
#include "game/broadcast/PAHistory.h"
#include "game/computer/ComputerStation.h"
#include "game/computer/TerminalAlarm.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/devtools/PlaytestReport.h"
#include "game/events/EventDirector.h"
#include "game/notices/HudWaypoints.h"
#include "game/notices/Tips.h"
#include "game/player/PlayerController.h"
#include "game/puzzles/PuzzleHistory.h"
#include "game/save/SaveManager.h"

DESCRIBE_ENUM(CreatureWarningDirector::StationState, Idle, Puzzle, TooLate, Spent)
DESCRIBE_RECORD(CreatureWarningDirector::CalmStep, lightAt01, calmTo01)
DESCRIBE_RECORD(CreatureWarningDirector::Terminal, station, alarm, waypoint)

COMPONENT_CLASS(CreatureWarningDirector) {
    FIELDS(calmingStation, puzzlePrefabs, maxPuzzleDifficulty, puzzleTimeLimit, calmSteps,
           criticalHeatFraction, onlyDuringWork);
    PRIVATE_FIELDS(firstStationAnnouncement, stationsClearedAnnouncement, stationsClearedReadings,
                   criticalHeatAnnouncement, idleMessageKey, tooLateMessageKey, spentMessageKey);
}

namespace {
PeerLocal<Event<>> s_raised, s_solved;

void Announce(const std::string& id) {
    PADirector* announcer = PADirector::Instance();
    if (announcer && !id.empty()) announcer->ServerAnnounce(id);
}
}

Event<>& CreatureWarningDirector::ServerWarningRaised() { return *s_raised; }
Event<>& CreatureWarningDirector::ServerWarningSolved() { return *s_solved; }

void CreatureWarningDirector::Awake() { *s_instance = this; }

void CreatureWarningDirector::OnServerStart() {
    CheckSettings();
    // Bedtime and the end of the game withdraw an open puzzle without costing the crew a step.
    for (Event<>* end : {&BreakManager::ServerOnBedtime(), &BreakManager::ServerOnEndGame()})
        end->Add(this, [this] { ServerCancelWarning(); });
}

// Only logs, and changes nothing. Each step has to calm to below its own threshold, and the
// thresholds have to rise, as in the defaults: 0.5 to 0.1, 0.7 to 0.4, 0.85 to 0.6.
void CreatureWarningDirector::CheckSettings() const {
    if (!calmingStation.station) LogError("[CreatureWarningDirector] 'calmingStation.station' not assigned");
    if (puzzlePrefabs.empty()) LogError("[CreatureWarningDirector] 'puzzlePrefabs' is empty");
    if (calmSteps.empty()) LogError("[CreatureWarningDirector] 'calmSteps' is empty");
    for (size_t i = 0; i < calmSteps.size(); ++i) {
        const CalmStep& step = calmSteps[i];
        if (step.calmTo01 >= step.lightAt01)
            LogError("[CreatureWarningDirector] calm step {}: Calm To ({}) is not below Light At ({})", i + 1,
                     step.calmTo01, step.lightAt01);
        if (i > 0 && step.lightAt01 <= calmSteps[i - 1].lightAt01)
            LogError("[CreatureWarningDirector] calm step {}: Light At ({}) not above step {}'s ({})", i + 1,
                     step.lightAt01, i, calmSteps[i - 1].lightAt01);
    }
}

void CreatureWarningDirector::Update() {
    if (!IsServer() || !calmingStation.station || puzzlePrefabs.empty()) return;
    // The order matters: a lock-out closes the puzzle before its clock is looked at, and
    // CallWhenNeeded then sees the current _lockedOut and _isOpen.
    FollowLockOut();
    FollowPuzzle();
    CallWhenNeeded();
    WarnOfHeat();
}

bool CreatureWarningDirector::MayWork() const {
    // Once the end has begun, nothing is called any more, even with onlyDuringWork switched off.
    return !BreakManager::HasEndBegun() && (!onlyDuringWork || BreakManager::IsWorkPhase());
}

void CreatureWarningDirector::FollowLockOut() {
    bool isLocked = AgitationManager::IsFull() || EventDirector::HazardRunning();
    // The exchange stores the new value and returns the old one, so what follows runs only when
    // the lock-out begins or ends.
    if (std::exchange(_lockedOut, isLocked) == isLocked) return;
    // A puzzle lost this way doesn't use up its step, unlike one that expires.
    if (_lockedOut && _isOpen) {
        PlaytestReport::WarningEnded("too_late");
        ClosePuzzle();
        TellMissed();
    }
    // ClosePuzzle refreshes too, but this also covers a lock-out that begins with no puzzle open,
    // and one that ends.
    RefreshState();
}

// The time only runs while nobody is working on the puzzle. Once solved, it has calmed the egg, whatever closes the
// app.
void CreatureWarningDirector::FollowPuzzle() {
    if (!_isOpen) return;
    // Remembered here because the app can't be asked any more once it is gone. The next line then
    // tells a solved puzzle from one that merely vanished.
    if (_app && _app->IsCompleted()) _isSolved = true;
    if (!_app) return _isSolved ? Credit() : ServerCancelWarning();
    // The clock stands still, but isn't reset, while somebody is at the station or work is paused.
    if (_isSolved || puzzleTimeLimit <= 0 || calmingStation.station->IsOccupied() || !MayWork()) return;
    _expiresIn -= Time::Delta();
    if (_expiresIn <= 0) Expire();
}

void CreatureWarningDirector::CallWhenNeeded() {
    constexpr double RetrySeconds = 5;
    // CycleSpent must stay ahead of the next line: with all steps used, NextStep would index past
    // the end of calmSteps.
    if (_isOpen || _lockedOut || CycleSpent() || !MayWork() || Time::Now() < _nextTry) return;
    if (!AgitationManager::Instance() || AgitationManager::Agitation01() < NextStep().lightAt01) return;
    // If no puzzle could be opened, the next attempt waits 5 seconds instead of coming every
    // frame.
    if (OpenPuzzle())
        PADirector::ServerAnnounceOnce(_firstStationAnnouncement);
    else
        _nextTry = Time::Now() + RetrySeconds;
}

bool CreatureWarningDirector::OpenPuzzle() {
    const ComputerApp* puzzle = ComputerApp::PickPuzzlePrefab(puzzlePrefabs, SaveManager::Today());
    if (!puzzle) return false;
    int difficulty = std::min(PuzzleHistory::NextDifficulty(puzzle), maxPuzzleDifficulty);
    // The callback remembers the number this puzzle is about to get. From generation 4 it captures
    // 5, opening makes the counter 5, and closing makes it 6, so a late callback from a closed
    // puzzle no longer matches.
    _app = calmingStation.station->SpawnApp(puzzle, difficulty, [this, generation = _generation + 1] {
        if (generation == _generation) Credit();
    });
    if (!_app) return false;
    // Counted only after the app has spawned, so a failed attempt leaves the generation and the
    // open state untouched.
    ++_generation;
    _isOpen = true;
    _isSolved = false;
    _expiresIn = puzzleTimeLimit;
    ServerWarningRaised().Raise();
    PlaytestReport::WarningRaised(puzzle->gameObject.name, difficulty, _solvesThisCycle);
    _app->ServerSetContainment(NextStep().calmTo01);
    RefreshState();
    PlayerController::ServerShowTipToAll("Tip_CalmingCalls",
                                         true); // the announcer only mentions the first one
    LogInfo("[CreatureWarningDirector] calming station lit, heat {:.0f}%",
            AgitationManager::Agitation01() * 100);
    return true;
}

// Reached from the app's callback, from FollowPuzzle and from ServerDebugSolve. Closing the puzzle
// clears _isOpen, so a second arrival for the same puzzle does nothing.
void CreatureWarningDirector::Credit() {
    if (!_isOpen) return;
    ClosePuzzle();
    PlaytestReport::WarningEnded("solved");
    AgitationManager* egg = AgitationManager::Instance();
    // Has to come before the step is counted, as NextStep would otherwise be the following one.
    // The minimum means solving never raises the agitation: with a maximum of 100, the first
    // default step takes 55 down to 10 but leaves 8 at 8.
    if (egg && !CycleSpent())
        egg->SetAgitation(Min(egg->Agitation(), NextStep().calmTo01 * egg->MaxAgitation()));
    ServerRestoreCycle(_solvesThisCycle + 1);
    ServerWarningSolved().Raise();
    // With the default of 2 readings, this is announced only while the history holds fewer than
    // two.
    if (PAHistory::TimesSaid(_stationsClearedAnnouncement) < _stationsClearedReadings)
        Announce(_stationsClearedAnnouncement);
    DailyTaskManager::ServerReport(WorkOrderVerb::SedateCreature, 1);
}

// Uses up the step but leaves the agitation as it is. If the first default step is missed at 0.5,
// the station next calls at 0.7.
void CreatureWarningDirector::Expire() {
    PlaytestReport::WarningEnded("expired");
    ClosePuzzle();
    ServerRestoreCycle(_solvesThisCycle + 1);
    TellMissed();
    LogInfo("[CreatureWarningDirector] calming puzzle unanswered, step {}/{} spent", _solvesThisCycle.Get(),
            StepCount());
}

// Without this, the station's mark would disappear as if somebody had come.
void CreatureWarningDirector::TellMissed() {
    PlayerController::ServerShowTipToAll("Tip_CalmingMissed", true);
}

// Also runs with no puzzle open, and then just advances the generation and refreshes the state.
void CreatureWarningDirector::ClosePuzzle() {
    if (_app && calmingStation.station) calmingStation.station->CloseApp(_app.Get());
    _app = nullptr;
    _isOpen = false;
    ++_generation;
    RefreshState();
}

// The step stays unused, so the station can call again for it as soon as CallWhenNeeded finds its
// conditions met.
void CreatureWarningDirector::ServerCancelWarning() {
    SERVER_ONLY();
    if (_isOpen) {
        LogInfo("[CreatureWarningDirector] calming station cleared");
        PlaytestReport::WarningEnded("cancelled");
    }
    ClosePuzzle();
}

void CreatureWarningDirector::ServerRestoreCycle(int stepsUsed) {
    SERVER_ONLY();
    // Clamped because the count may come from a save: 5 used steps with three configured become 3,
    // which counts as spent.
    _solvesThisCycle = Clamp(stepsUsed, 0, StepCount());
    RefreshState();
}

bool CreatureWarningDirector::ServerDebugSolve() {
    SERVER_ONLY(false);
    if (!_isOpen) return false;
    Credit();
    return true;
}

// The first match wins: an open puzzle hides a lock-out, and a lock-out hides a spent cycle. Call
// it after changing any of the three, or peers keep showing the old state.
void CreatureWarningDirector::RefreshState() {
    _state = _isOpen        ? StationState::Puzzle
             : _lockedOut   ? StationState::TooLate
             : CycleSpent() ? StationState::Spent
                            : StationState::Idle;
}

// Once each time that it gets this far
void CreatureWarningDirector::WarnOfHeat() {
    bool isCritical = AgitationManager::Agitation01() >= criticalHeatFraction;
    // Leaves _warnedOfHeat alone, so heat that turned critical during a lock-out is still
    // announced if it remains critical afterwards.
    if (isCritical && _lockedOut) return;
    if (isCritical && !_warnedOfHeat) Announce(_criticalHeatAnnouncement);
    // Falling below the threshold arms the warning again.
    _warnedOfHeat = isCritical;
}

// Depends only on synced state and scene references, so a client that joins late gets the right
// picture from OnClientStart.
void CreatureWarningDirector::ShowState() {
    const auto& [station, alarm, waypoint] = calmingStation;
    bool isLit = WarningActive();
    if (alarm) alarm->SetLit(isLit);
    if (!isLit) Tips::Withdraw("Tip_CalmingCalls");
    if (station)
        station->SetStatusMessage(isLit                             ? ""
                                  : _state == StationState::TooLate ? _tooLateMessageKey
                                  : _state == StationState::Spent   ? _spentMessageKey
                                                                    : _idleMessageKey);
    // Waypoints belong to a player's HUD, so a server without a client of its own stops here.
    if (!waypoint || !NetworkClient::IsActive()) return;
    isLit ? HudWaypoints::Show(*waypoint) : HudWaypoints::Clear(waypoint->Key());
}
