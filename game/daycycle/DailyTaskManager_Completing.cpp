#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/broadcast/PADirector.h"
#include "game/broadcast/PAScript.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/WorkOrderSupply.h"
#include "game/devtools/PlaytestReport.h"
#include "game/economy/FinanceManager.h"
#include "game/player/GameManager.h"
#include "game/player/PlayerController.h"

#include <algorithm>

static PeerLocal<Event<>> s_doors;
Event<>& DailyTaskManager::ServerOnDoors() { return *s_doors; }

bool DailyTaskManager::ServerCompleteStep() {
    SERVER_ONLY(false);
    if (!CurrentStep()) return false;
    CompleteStep();
    return true;
}

void DailyTaskManager::CompleteStep() {
    const WorkOrderStep& step = *CurrentStep();
    int index = _stepIndex, target = ActiveTarget();
    _completedTargets[index] = target;
    PayReward(step.rewardCents);
    LogInfo("[WorkOrder] Step {}/{} complete ('{}'), paid {}c", index + 1, _track->Count(),
            step.descriptionKey, step.rewardCents);
    PlaytestReport::StepFinished(index, step.descriptionKey,
                                 TypeOf<WorkOrderVerb>().Names()[size_t(step.verb)], target, "completed");
    Send<&DailyTaskManager::RpcStepCompleted>(index, target);

    std::string unlockKey = UnlockKeyOf(step);
    BeginStep(index + 1);
    if (step.HasUnlocks() || !step.closeDoorIds.empty()) ServerOnDoors().Raise();
    const WorkOrderStep* next = CurrentStep();
    std::string briefing = next ? next->startAnnouncementId : "";
    if (!unlockKey.empty() || !briefing.empty()) StartRoutine(AnnounceHandover(unlockKey, briefing));
    if (!next) LogInfo("[WorkOrder] Track finished");
}

// In whole cents; the first players get the ones that are left over.
void DailyTaskManager::PayReward(int cents) {
    std::vector<PlayerController*> crew = GameManager::GetKnownPlayers();
    if (cents < 1) return;
    if (crew.empty()) return LogWarning("[WorkOrder] Nobody is there to be paid {}c", cents);
    int share = cents / int(crew.size()), rest = cents % int(crew.size());
    for (PlayerController* player : crew)
        FinanceManager::Credit(player->steamId, share + (rest-- > 0 ? 1 : 0), player->steamName,
                               "Reason_WorkOrder_Reward");
}

// Empty if there is nothing new to announce
std::string DailyTaskManager::UnlockKeyOf(const WorkOrderStep& step) const {
    if (!step.HasUnlocks()) return "";
    if (step.unlockNameKey.empty())
        LogError("[WorkOrder] Step '{}' opens something but has no unlockNameKey", step.descriptionKey);
    bool knownAlready = !step.unlocksBreak && step.unlockCatalogs.empty() && HasGrantedDoorsOf(step);
    return knownAlready ? "" : step.unlockNameKey;
}

Routine DailyTaskManager::AnnounceHandover(std::string unlockNameKey, std::string briefingId) {
    if (unlockAlertDelay > 0) co_await Seconds{unlockAlertDelay};
    PADirector* announcer = PADirector::Instance();
    if (!announcer) co_return;

    if (!unlockNameKey.empty()) {
        constexpr std::string_view Family = "WorkOrder_";
        std::string id = unlockNameKey.substr(unlockNameKey.starts_with(Family) ? Family.size() : 0);
        bool isKnown = PAScript::Instance().Find(id);
        if (!isKnown)
            LogWarning("[WorkOrder] No announcement '{}' in pa.json for unlock '{}', using generic line", id,
                       unlockNameKey);
        announcer->ServerAnnounce(isKnown ? id : unlockAnnouncement);
    }
    if (briefingId.empty()) co_return;
    if (!PAScript::Instance().Find(briefingId))
        LogError("[WorkOrder] No briefing '{}' in pa.json", briefingId);
    announcer->ServerAnnounce(briefingId);
}

void DailyTaskManager::RpcStepCompleted(int index, int finishedTarget) {
    _lastCompletedTarget = finishedTarget;
    if (const WorkOrderStep* step = StepAt(index)) OnStepCompleted.Raise(*step);
}

// Doors

bool DailyTaskManager::HasGrantedDoorsOf(const WorkOrderStep& step) const {
    return !step.unlockGarageIds.empty() &&
           std::ranges::all_of(step.unlockGarageIds, [&](const std::string& door) {
               return std::ranges::count(_hardshipDoorIds, door) > 0;
           });
}

std::optional<bool> DailyTaskManager::ServerWantsDoorOpen(const std::string& doorId) {
    SERVER_ONLY({});
    const DailyTaskManager* manager = Instance();
    if (!manager || doorId.empty()) return {};
    auto action = manager->_track->LastDoorAction(doorId, manager->_stepIndex);
    if (action != WorkOrderTrack::DoorAction::None) return action == WorkOrderTrack::DoorAction::Open;
    if (std::ranges::count(manager->_hardshipDoorIds, doorId) > 0) return true;
    return {};
}

void DailyTaskManager::ServerGrantHardshipDoor(const std::string& doorId) {
    SERVER_ONLY();
    if (doorId.empty() || IsGarageUnlocked(doorId) || ServerWantsDoorOpen(doorId) == true) return;
    _hardshipDoorIds.Add(doorId);
    LogInfo("[WorkOrder] Hardship grant: door '{}' opened early", doorId);
    PlaytestReport::Milestone("hardship_" + doorId);
    ServerOnDoors().Raise();
    int index = _track->IndexOfStepUnlockingGarage(doorId);
    const WorkOrderStep* step = StepAt(index);
    StartRoutine(AnnounceHandover(step ? step->unlockNameKey : unlockAnnouncement, ""));
    if (step) Send<&DailyTaskManager::RpcHardshipUnlock>(index);
}

void DailyTaskManager::RpcHardshipUnlock(int index) {
    if (const WorkOrderStep* step = StepAt(index)) OnHardshipUnlock.Raise(*step);
}

// What is already there, and orders that can no longer be finished

void DailyTaskManager::QueueStockTaking() {
    _stockTaking.Stop();
    _stockTaking = StartRoutine(TakeStock());
}

// Repeatedly, as an order can begin during the break, and what it asks for can burst or be built at any time. What is
// already there shows at once. If that is enough, the order stays long enough to be read.
Routine DailyTaskManager::TakeStock() {
    constexpr double Interval = 5;
    while (const WorkOrderStep* step = CurrentStep()) {
        auto count = [&] { return std::max(int(_progress), WorkOrderSupply::OwnedFor(*step)); };
        _progress = std::min(count(), ActiveTarget());
        co_await Seconds{Interval};
        if (!BreakManager::IsWorkPhase() || CurrentStep() != step) continue;
        int left = WorkOrderSupply::LeftFor(*step), missing = ActiveTarget() - count();
        if (missing > 0 && (left < 0 || left >= missing)) continue;
        if (missing > 0)
            LogInfo("[WorkOrder] Step {} ('{}') needs {} more, only {} left, completing", _stepIndex + 1,
                    step->descriptionKey, missing, left);
        co_return CompleteStep();
    }
}
