// The crew's work orders, one after the other. Everything that an order can ask for is reported here on the server,
// which also decides whether it counts.
//
//     DailyTaskManager::ServerReport(WorkOrderVerb::PlaceScaffold, 1);
//
//     DailyTaskManager.cpp             the current order, and what counts for it
//     DailyTaskManager_Completing.cpp  rewards, unlocks, and the next order
//     DailyTaskManager_Save.cpp        worlds whose track has changed since
//
// Doors and shops are in folders above this one, so they listen for what orders open, and query it themselves.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/net/SyncList.h"
#include "engine/objects/Event.h"
#include "engine/objects/Routine.h"
#include "engine/objects/Singleton.h"
#include "game/daycycle/DailyTaskSaveData.h"
#include "game/daycycle/WorkOrderTrack.h"

#include <map>
#include <span>

class DailyTaskManager : public NetworkComponent, public Singleton<DailyTaskManager> {
    COMPONENT(DailyTaskManager, NetworkComponent);

public:
    // On the server
    static void ServerReport(WorkOrderVerb verb, int amount);
    static void ServerReportResource(WorkOrderVerb verb, ResourceType resource, int amount);
    static void ServerReportSubject(WorkOrderVerb verb, const std::string& subjectId, int amount);
    static void ServerReportResources(WorkOrderVerb verb, std::span<const ResourceType> resources,
                                      int amount); // counts once, for the first one that is asked for
    void ServerBeginShift();
    bool ServerCompleteStep(); // for developers; false if none is left
    // Opens a door ahead of its order, for a crew that is stuck without it
    void ServerGrantHardshipDoor(const std::string& doorId);
    // Before a spin that can pay at most this much: returns the least that it must pay, so that luck ends an order.
    static int ServerGambleSpin(int bestPayout);

    // The current order, on any peer
    const WorkOrderStep* CurrentStep() const { return _track->At(_stepIndex); } // null after the last one
    const WorkOrderStep* StepAt(int index) const { return _track->At(index); }
    int StepIndex() const { return _stepIndex; }
    int Progress() const { return _progress; }
    int StepTarget() const { return _stepTarget; }
    int LastCompletedTarget() const { return _lastCompletedTarget; }
    int TargetFor(const WorkOrderStep& step) const;          // for the crew's current size
    int TargetOfCompleted(int index) const;                  // for its size at the time; on the server
    bool HasGrantedDoorsOf(const WorkOrderStep& step) const; // all of them, ahead of the order
    static bool AsksFor(WorkOrderVerb verb);
    Event<> OnTaskStateChanged;
    Event<const WorkOrderStep&> OnStepCompleted, OnHardshipUnlock;

    // What orders open, on any peer. Anything gated waits for its order.
    static bool IsBreakUnlocked();
    static bool TrackUnlocksBreakSomewhere();
    static bool IsCatalogUnlocked(const std::string& catalog);
    static bool IsCatalogGated(const std::string& catalog);
    static bool IsGarageUnlocked(const std::string& terminalId); // or a door with that id
    static bool IsGarageGated(const std::string& terminalId);    // some order opens it
    static int OrdersUntil(const std::string& terminalId); // how many are left, up to the one that opens it
    // Whether orders keep the door open or closed; empty if they don't affect it. On the server.
    static std::optional<bool> ServerWantsDoorOpen(const std::string& doorId);
    static Event<>& ServerOnDoors(); // query the doors again

    DailyTaskSaveData GetSaveData() const;
    void LoadSaveData(const DailyTaskSaveData& data);

protected:
    void Awake() override;
    void OnClientStart() override { OnTaskStateChanged.Raise(); }

private:
    struct Report {
        WorkOrderVerb verb;
        int amount;
        std::optional<ResourceType> resource = {};
        std::string subjectId = {};

        bool CountsFor(const WorkOrderStep& step) const;
    };
    static void Take(const Report& report);
    void Count(const Report& report);
    void AdvanceTo(int64_t progress);
    void TrySkipAhead(const Report& report);

    void LoadTrack();
    void BeginStep(int index);
    int ActiveTarget();
    void CompleteStep();
    void PayReward(int cents);
    std::string UnlockKeyOf(const WorkOrderStep& step) const;
    Routine AnnounceHandover(std::string unlockNameKey, std::string briefingId);
    void QueueStockTaking();
    Routine TakeStock();

    void RaiseStateChanged() { OnTaskStateChanged.Raise(); }
    void RpcStepCompleted(int index, int finishedTarget);
    void RpcHardshipUnlock(int index);

    // Set in the scene
    float crewScaleSlope = 0.5f;
    float unlockAlertDelay = 2.5f;
    std::string unlockAnnouncement = "TaskUnlocked"; // for unlocks without their own
    int fewestSpinsToWin = 3, mostSpinsToWin = 6;

    Sync<int> _stepIndex{this, 0, &DailyTaskManager::RaiseStateChanged}; // also how many orders are completed
    Sync<int> _progress{this, 0, &DailyTaskManager::RaiseStateChanged};
    Sync<int> _stepTarget{this, 0, &DailyTaskManager::RaiseStateChanged}; // 0: not known yet
    SyncList<std::string> _hardshipDoorIds{this, &DailyTaskManager::RaiseStateChanged};

    std::shared_ptr<const WorkOrderTrack> _track; // never null
    int _lastCompletedTarget = 0;
    std::map<int, int> _completedTargets; // by the order's index; empty for those of earlier sessions
    int _gambleStep = -1, _gambleSpins = 0, _gambleForceAt = 0;
    RoutineHandle _stockTaking;
};
