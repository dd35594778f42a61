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

static PeerLocal<Event<>> s_doors, s_takeStock;
Event<>& DailyTaskManager::ServerOnDoors() { return *s_doors; }
Event<>& DailyTaskManager::ServerOnTakeStock() { return *s_takeStock; }

bool DailyTaskManager::ServerCompleteStep() {
    SERVER_ONLY(false);
    if (!CurrentStep()) return false;
    CompleteStep();
    return true;
}

void DailyTaskManager::CompleteStep() {
    const WorkOrderStep& step = *CurrentStep();
    int index = _stepIndex, target = ActiveTarget();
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

// In whole cents: the first ones get those that can't be shared.
void DailyTaskManager::PayReward(int cents) {
    std::vector<PlayerController*> crew = GameManager::GetKnownPlayers();
    if (cents < 1) return;
    if (crew.empty()) return LogWarning("[WorkOrder] Nobody is there to be paid {}c", cents);
    int share = cents / int(crew.size()), rest = cents % int(crew.size());
    for (PlayerController* player : crew)
        FinanceManager::Credit(player->steamId, share + (rest-- > 0 ? 1 : 0), player->steamName,
                               "Reason_WorkOrder_Reward");
}

// Empty when there is nothing new to tell.
std::string DailyTaskManager::UnlockKeyOf(const WorkOrderStep& step) const {
    if (!step.HasUnlocks()) return "";
    if (step.unlockNameKey.empty())
        LogError("[WorkOrder] Step '{}' opens something but has no unlockNameKey", step.descriptionKey);
    auto isGranted = [&](const std::string& door) {
        return std::find(_hardshipDoorIds.begin(), _hardshipDoorIds.end(), door) != _hardshipDoorIds.end();
    };
    bool knownAlready = !step.unlocksBreak && step.unlockCatalogs.empty() &&
                        std::all_of(step.unlockGarageIds.begin(), step.unlockGarageIds.end(), isGranted);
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

// ---- Doors

std::optional<bool> DailyTaskManager::ServerWantsDoorOpen(const std::string& doorId) {
    SERVER_ONLY({});
    const DailyTaskManager* manager = Instance();
    if (!manager || doorId.empty()) return {};
    auto action = manager->_track->LastDoorAction(doorId, manager->_stepIndex);
    if (action != WorkOrderTrack::DoorAction::None) return action == WorkOrderTrack::DoorAction::Open;
    const auto& granted = manager->_hardshipDoorIds;
    if (std::find(granted.begin(), granted.end(), doorId) != granted.end()) return true;
    return {};
}

void DailyTaskManager::ServerGrantHardshipDoor(const std::string& doorId) {
    SERVER_ONLY();
    if (doorId.empty() || IsGarageUnlocked(doorId) || ServerWantsDoorOpen(doorId) == true) return;
    _hardshipDoorIds.push_back(doorId);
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

// ---- Orders that can't be finished any more

void DailyTaskManager::QueueSupplyCheck() {
    _supplyCheck.Stop();
    _supplyCheck = StartRoutine(CheckSupply());
}

Routine DailyTaskManager::CheckSupply() {
    constexpr double Delay = 5;
    co_await Seconds{Delay};
    if (!CurrentStep() || !BreakManager::IsWorkPhase()) co_return;
    ServerOnTakeStock().Raise();
    const WorkOrderStep* step = CurrentStep();
    if (!step) co_return;
    int left = WorkOrderSupply::LeftFor(*step), missing = ActiveTarget() - _progress;
    if (left < 0 || left >= missing) co_return;
    LogInfo("[WorkOrder] Step {} ('{}') needs {} more, only {} left, completing", _stepIndex + 1,
            step->descriptionKey, missing, left);
    CompleteStep();
}
