#include "game/menus/TipTriggers.h"

#include "engine/objects/Time.h"
#include "game/audio/PADirector.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/DayClock.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/economy/FinanceManager.h"
#include "game/hud/Tips.h"
#include "game/items/HeldItem.h"
#include "game/items/PlayerItemHolder.h"
#include "game/menus/DailyTaskUI.h"
#include "game/player/Player.h"

COMPONENT_CLASS(TipTriggers) {
    FIELDS(checkInterval, stuckTipFirstSeconds, stuckTipIntervalSeconds, pingTipDay, inventoryTipDay,
           pingTipDelaySeconds, inventoryTipMinute);
}

void TipTriggers::OnEnable() {
    FinanceManager::OnTransaction().Add(this, [](int, const std::string& reason, bool) {
        if (reason == "Reason_Deposit_Payout") Tips::Show("Tip_DepositPayout");
        if (reason == "Reason_Break_SleepAid") Tips::Show("Tip_SleepAidFee");
    });
}

void TipTriggers::OnDisable() { FinanceManager::OnTransaction().Remove(this); }

void TipTriggers::Update() {
    _timer -= Time::Delta();
    if (_timer > 0) return;
    _timer = checkInterval;
    CheckOrder();
    CheckDay();
    CheckHands();
}

void TipTriggers::CheckHands() {
    const Player* player = Player::Local();
    const HeldItem* item = player ? player->GetItemHolder()->CurrentItem() : nullptr;
    if (item && !item->HoldTip().empty()) Tips::Show(item->HoldTip());
}

void TipTriggers::CheckOrder() {
    const DailyTaskManager* tasks = DailyTaskManager::Instance();
    const WorkOrderStep* step = tasks ? tasks->CurrentStep() : nullptr;
    if (!step || !DailyTaskUI::IsShowing(*step)) return;
    const PADirector* announcer = PADirector::Instance();
    bool isBriefed = !announcer || !announcer->IsOnBanner();
    if (!step->startTipId.empty() && isBriefed) Tips::Show(step->startTipId);
    CheckStuck(tasks->StepIndex(), tasks->Progress(), step->stuckTipId);
}

void TipTriggers::CheckStuck(int step, int progress, const std::string& tip) {
    if (std::exchange(_step, step) != step) _onStep = _withoutProgress = 0, _saidEarly = false;
    if (std::exchange(_progress, progress) != progress) _withoutProgress = 0;
    _onStep += checkInterval;
    _withoutProgress += checkInterval;
    bool isEarly = !_saidEarly && !tip.empty() && _onStep >= stuckTipFirstSeconds;
    if (!isEarly && _withoutProgress < stuckTipIntervalSeconds) return;
    _saidEarly = true;
    _withoutProgress = 0;
    Tips::ShowUnremembered(tip.empty() ? "Tip_StuckHandbook" : tip);
}

void TipTriggers::CheckDay() {
    const ShiftSummaryManager* shift = ShiftSummaryManager::Instance();
    const DayClock* clock = BreakManager::Clock();
    if (!shift || !clock || !BreakManager::IsWorkPhase()) return;
    if (shift->HudDay() >= inventoryTipDay && clock->InGameMinutes() >= float(inventoryTipMinute))
        Tips::Show("Tip_Inventory");
    if (shift->HudDay() >= pingTipDay) _pingDaySeconds += checkInterval;
    if (_pingDaySeconds >= pingTipDelaySeconds) Tips::Show("Tip_Ping");
}
