#include "game/daycycle/DailyTaskManager.h"

#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/devtools/PlaytestReport.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"

#include <algorithm>

COMPONENT_CLASS(DailyTaskManager) {
    FIELDS(crewScaleSlope, unlockAlertDelay, unlockAnnouncement, fewestSpinsToWin, mostSpinsToWin);
    RPC(RpcStepCompleted);
    RPC(RpcHardshipUnlock);
}

void DailyTaskManager::Awake() {
    LoadTrack();
    if (*s_instance) return Destroy(gameObject);
    *s_instance = this;
    Player::ServerFell().Add(this, [](const Connection*) { ServerReport(WorkOrderVerb::Ragdoll, 1); });
}

void DailyTaskManager::LoadTrack() {
    auto tracks = Assets::LoadAll<WorkOrderTrack>("Tasks");
    if (tracks.size() != 1) LogError("[WorkOrder] {} WorkOrderTrack assets in Tasks", tracks.size());
    _track = tracks.empty() ? std::make_shared<WorkOrderTrack>() : tracks.front();
}

// What orders open

bool DailyTaskManager::IsBreakUnlocked() {
    return Instance() && Instance()->_track->IsBreakUnlocked(Instance()->_stepIndex);
}
bool DailyTaskManager::TrackUnlocksBreakSomewhere() {
    return Instance() && Instance()->_track->IsBreakUnlocked(Instance()->_track->Count());
}
bool DailyTaskManager::IsCatalogUnlocked(const std::string& catalog) {
    return Instance() && Instance()->_track->IsCatalogUnlocked(catalog, Instance()->_stepIndex);
}
bool DailyTaskManager::IsCatalogGated(const std::string& catalog) {
    return Instance() && Instance()->_track->IsCatalogGated(catalog);
}
bool DailyTaskManager::IsGarageUnlocked(const std::string& terminalId) {
    return Instance() && Instance()->_track->LastDoorAction(terminalId, Instance()->_stepIndex) ==
                             WorkOrderTrack::DoorAction::Open;
}
bool DailyTaskManager::IsGarageGated(const std::string& terminalId) {
    return Instance() && Instance()->_track->IsGarageGated(terminalId);
}
int DailyTaskManager::OrdersUntil(const std::string& terminalId) {
    if (!Instance()) return 0;
    return std::max(0,
                    Instance()->_track->IndexOfStepUnlockingGarage(terminalId) + 1 - Instance()->_stepIndex);
}

// The current order

bool DailyTaskManager::AsksFor(WorkOrderVerb verb) {
    const WorkOrderStep* step = Instance() ? Instance()->CurrentStep() : nullptr;
    return step && step->verb == verb;
}

int DailyTaskManager::TargetFor(const WorkOrderStep& step) const {
    return step.TargetFor(GameManager::PlayerCount(), crewScaleSlope);
}

int DailyTaskManager::TargetOfCompleted(int index) const {
    auto known = _completedTargets.find(index);
    return known != _completedTargets.end() ? known->second : TargetFor(*StepAt(index));
}

// Based on the crew's size when the order began
int DailyTaskManager::ActiveTarget() {
    const WorkOrderStep* step = CurrentStep();
    if (_stepTarget < 1 && step) {
        _stepTarget = TargetFor(*step);
        LogInfo("[WorkOrder] Step '{}' sized for {} player(s): {}", step->descriptionKey,
                GameManager::PlayerCount(), int(_stepTarget));
    }
    return _stepTarget;
}

void DailyTaskManager::BeginStep(int index) {
    _stepIndex = index;
    _progress = 0;
    _stepTarget = 0;
    ActiveTarget();
    QueueStockTaking();
}

void DailyTaskManager::ServerBeginShift() {
    SERVER_ONLY();
    ActiveTarget();
    QueueStockTaking();
}

// Reports

void DailyTaskManager::ServerReport(WorkOrderVerb verb, int amount) {
    SERVER_ONLY();
    Take({verb, amount});
}

void DailyTaskManager::ServerReportResource(WorkOrderVerb verb, ResourceType resource, int amount) {
    SERVER_ONLY();
    Take({verb, amount, resource});
}

void DailyTaskManager::ServerReportSubject(WorkOrderVerb verb, const std::string& subjectId, int amount) {
    SERVER_ONLY();
    Take({verb, amount, {}, subjectId});
}

void DailyTaskManager::ServerReportResources(WorkOrderVerb verb, std::span<const ResourceType> resources,
                                             int amount) {
    SERVER_ONLY();
    const WorkOrderStep* step = Instance() ? Instance()->CurrentStep() : nullptr;
    if (!step || amount < 1) return;
    for (ResourceType resource : resources)
        if (Report{verb, amount, resource}.CountsFor(*step)) return Take({verb, amount, resource});
    for (ResourceType resource : resources) {
        Take({verb, amount, resource}); // this can be for a later order
        if (Instance()->CurrentStep() != step) return;
    }
}

void DailyTaskManager::Take(const Report& report) {
    DailyTaskManager* manager = Instance();
    const WorkOrderStep* step = manager ? manager->CurrentStep() : nullptr;
    if (!step || report.amount < 1) return;
    report.CountsFor(*step) ? manager->Count(report) : manager->TrySkipAhead(report);
}

bool DailyTaskManager::Report::CountsFor(const WorkOrderStep& step) const {
    bool fits = step.verb == verb &&
                (!step.resource || !WorkOrderVerbs::TakesResource(verb) || step.resource == resource);
    bool isAnySale =
        step.verb == WorkOrderVerb::DepositValue && !step.resource && verb == WorkOrderVerb::ShredValue;
    return (fits || isAnySale) && step.AcceptsSubject(subjectId);
}

void DailyTaskManager::Count(const Report& report) {
    AdvanceTo(WorkOrderVerbs::IsPeak(report.verb) ? report.amount : int64_t(_progress) + report.amount);
}

void DailyTaskManager::AdvanceTo(int64_t progress) {
    if (progress <= _progress) return;
    int target = ActiveTarget();
    _progress = int(std::min<int64_t>(progress, target));
    if (_progress >= target) CompleteStep();
}

// Skipped orders aren't paid for.
void DailyTaskManager::TrySkipAhead(const Report& report) {
    auto isDone = [&](const WorkOrderStep& step) {
        return step.skipAheadIfDoneEarly && TargetFor(step) <= report.amount && report.CountsFor(step);
    };
    int last = _stepIndex + 1;
    while (last < _track->Count() && !isDone(*StepAt(last))) ++last;
    if (last >= _track->Count()) return;

    LogInfo("[WorkOrder] '{}' done early during step {}, skipping to step {}/{}",
            StepAt(last)->descriptionKey, _stepIndex + 1, last + 2, _track->Count());
    for (int i = _stepIndex; i <= last; ++i) {
        const WorkOrderStep& step = *StepAt(i);
        PlaytestReport::StepFinished(i, step.descriptionKey,
                                     TypeOf<WorkOrderVerb>().Names()[size_t(step.verb)],
                                     i == _stepIndex ? int(_stepTarget) : TargetFor(step), "skipped");
    }
    BeginStep(last + 1);
    ServerOnDoors().Raise();
    if (const WorkOrderStep* next = CurrentStep(); next && !next->startAnnouncementId.empty())
        StartRoutine(AnnounceHandover("", next->startAnnouncementId));
}

// Luck

int DailyTaskManager::ServerGambleSpin(int bestPayout) {
    SERVER_ONLY(0);
    DailyTaskManager* manager = Instance();
    if (!manager || !AsksFor(WorkOrderVerb::SlotWin)) return 0;
    auto drawSpins = [&] {
        manager->_gambleSpins = 0;
        manager->_gambleForceAt = Dice().Int(manager->fewestSpinsToWin, manager->mostSpinsToWin + 1);
    };
    if (std::exchange(manager->_gambleStep, manager->_stepIndex) != manager->_stepIndex) drawSpins();
    int target = manager->ActiveTarget();
    if (++manager->_gambleSpins < manager->_gambleForceAt || bestPayout < target) return 0;
    drawSpins();
    return target;
}
