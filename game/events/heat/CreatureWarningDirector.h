// Gives the crew a way to calm the egg before it is too late. Whenever its agitation has climbed past the next step,
// the calming station calls, and solving the puzzle there lowers the agitation. There are only a few steps, until an
// event happens after all; then they start over.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"
#include "engine/objects/Singleton.h"

#include <string>

class ComputerApp;
class ComputerStation;
class TerminalAlarm;
class WaypointTarget;

class CreatureWarningDirector : public NetworkComponent, public Singleton<CreatureWarningDirector> {
    COMPONENT(CreatureWarningDirector, NetworkComponent);

public:
    enum class StationState : uint8_t {
        Idle,
        Puzzle,  // one is waiting to be solved
        TooLate, // an event is running, or about to
        Spent    // all steps have been used
    };
    struct CalmStep {
        float lightAt01 = 0; // the agitation at which the station calls,
        float calmTo01 = 0;  // and what remains of it after solving the puzzle
        RECORD(CalmStep);
    };
    struct Terminal {
        Ref<ComputerStation> station;
        Ref<TerminalAlarm> alarm;
        Ref<WaypointTarget> waypoint;
        RECORD(Terminal);
    };

    // On any peer
    StationState State() const { return _state; }
    bool WarningActive() const { return _state == StationState::Puzzle; }
    int StepCount() const { return int(calmSteps.size()); }
    float StepLightAt01(int step) const { return calmSteps[size_t(step)].lightAt01; }
    bool StepUsed(int step) const { return step < _solvesThisCycle; }
    int SolvesThisCycle() const { return _solvesThisCycle; }

    // On the server
    static Event<>& ServerWarningRaised();
    static Event<>& ServerWarningSolved();
    void ServerResetCycle() { ServerRestoreCycle(0); }
    void ServerRestoreCycle(int stepsUsed);
    void ServerCancelWarning(); // without using up its step
    bool ServerDebugSolve();

protected:
    void Awake() override;
    void Update() override;
    void OnServerStart() override;
    void OnServerReload() override { ServerCancelWarning(); }
    void OnClientStart() override { ShowState(); }

private:
    bool CycleSpent() const { return _solvesThisCycle >= StepCount(); }
    const CalmStep& NextStep() const { return calmSteps[size_t(_solvesThisCycle)]; }
    bool MayWork() const;
    void CheckSettings() const;

    // On the server
    void FollowLockOut();
    void FollowPuzzle();
    void CallWhenNeeded();
    bool OpenPuzzle();
    void Credit();
    void Expire();
    static void TellMissed();
    void ClosePuzzle();
    void RefreshState();
    void WarnOfHeat();

    void ShowState();

    // Set in the scene
    Terminal calmingStation;
    std::vector<Ref<ComputerApp>> puzzlePrefabs;
    int maxPuzzleDifficulty = 3;
    float puzzleTimeLimit = 60; // for somebody to sit down at it; 0: no limit
    std::vector<CalmStep> calmSteps{{0.5f, 0.1f}, {0.7f, 0.4f}, {0.85f, 0.6f}};
    std::string _firstStationAnnouncement = "StationLit", _stationsClearedAnnouncement = "StationsCleared";
    int _stationsClearedReadings = 2; // in this world
    std::string _criticalHeatAnnouncement = "HeatCritical";
    float criticalHeatFraction = 0.9f;
    std::string _idleMessageKey = "Calming_NoJobs", _tooLateMessageKey = "Calming_TooLate",
                _spentMessageKey = "Calming_Spent";
    bool onlyDuringWork = true;

    Sync<StationState> _state{this, &CreatureWarningDirector::ShowState};
    Sync<int> _solvesThisCycle{this}; // or missed steps

    // On the server
    Ref<ComputerApp> _app;
    bool _isOpen = false, _isSolved = false; // whether the puzzle is
    int _generation = 0;                     // counts puzzles: a closed one no longer matters
    float _expiresIn = 0;
    double _nextTry = 0;
    bool _lockedOut = false, _warnedOfHeat = false;
};
ENUM(CreatureWarningDirector::StationState);
