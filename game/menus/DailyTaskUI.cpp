/*
 * Shows the current work order on a card that slides in and out. LateUpdate finds the manager and
 * decides whether the card should be out, Refresh fills in its words and numbers, and Slide moves
 * it. When a step is completed, Celebrate keeps that step on show while the manager may already be
 * at the next, and ChangeOrders later swaps them out of sight. _share, from 0 hidden to 1 shown,
 * is the state that position and opacity both follow.
 */
#include "game/menus/DailyTaskUI.h"

#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/economy/ResourceData.h"
#include "game/player/Player.h"
#include "game/scanner/ResourceScannerApp.h"
#include "game/shop/ShopCatalog.h"
#include "game/words/LocalizationManager.h"
#include "game/words/LocalizedFormat.h"
#include "game/words/Money.h"

COMPONENT_CLASS(DailyTaskUI) {
    FIELDS(canvasGroup, slideRoot, descriptionText, rewardText, progressValueText, resourceIcon, progressFill,
           backgroundImage, incompleteColor, completedColor, hiddenOffset, fadeDuration, showDelay,
           completeTweenDuration, completedHoldSeconds, completedSound, newOrderSound);
}

static constexpr double NewsSeconds = 4;
static PeerLocal<Ref<DailyTaskUI>> s_active;

bool DailyTaskUI::IsShowing(const WorkOrderStep& step) {
    const DailyTaskUI* card = s_active->Get();
    // Compares addresses, so it is true only for the very step on the card, which may be the one
    // just completed.
    return card && card->_shown && card->ShownStep() == &step;
}

void DailyTaskUI::Awake() {
    *s_active = this;
    // The position set in content is kept as the shown one before Place(0) moves the card away
    // from it.
    _shownPosition = slideRoot->AnchoredPosition();
    Place(0);
    LocalizationManager::LanguageChanged().Add(this, [this] { Refresh(); });
    BreakManager::ClientOnPhase().Add(this, [this](BreakManager::State) { Refresh(); });
}

void DailyTaskUI::Bind(DailyTaskManager& manager) {
    _manager = manager;
    manager.OnTaskStateChanged.Add(this, [this] { Refresh(); });
    manager.OnStepCompleted.Add(this, [this](const WorkOrderStep& step) { Celebrate(step); });
    Refresh();
}

void DailyTaskUI::LateUpdate() {
    // Tried in each frame, since the manager may appear after this card does.
    if (!_manager && DailyTaskManager::Instance()) Bind(*DailyTaskManager::Instance());
    // While _leaving, the completed step is still set, and without this check the card would slide
    // straight back in.
    bool wanted = !_leaving && ShownStep() && BreakManager::IsWorkHudShown();
    if (wanted != _shown) Slide(wanted, _leaving ? 0 : showDelay);

    // Players at a computer only see the card for news, unless the order is done there.
    bool isDoneHere =
        DailyTaskManager::AsksFor(WorkOrderVerb::ScanDeposits) && ResourceScannerApp::IsLocalPlayerThere();
    canvasGroup->alpha = Player::IsAtScreen() && !isDoneHere && Time::Now() >= _newsUntil ? 0 : _share;
}

const WorkOrderStep* DailyTaskUI::ShownStep() const {
    return _completed || !_manager ? _completed : _manager->CurrentStep();
}

// Only what is still closed, as a crew in need finds some doors open early.
std::string DailyTaskUI::WhatOpens(const WorkOrderStep& step) const {
    using Words = LocalizationManager;
    if (!step.HasUnlocks()) return "";
    // The step's own name covers all it unlocks. Once some of its doors are open, the catalogues
    // are listed instead.
    if (step.unlocksBreak || !_manager->HasGrantedDoorsOf(step)) return Words::Get(step.unlockNameKey);
    std::vector<std::string> pages;
    for (const std::string& catalog : step.unlockCatalogs)
        pages.push_back(Words::Get(Assets::Load<ShopCatalog>("Shop Catalogs/" + catalog)->catalogName));
    return LocalizedFormat::List(pages);
}

void DailyTaskUI::Refresh() {
    const WorkOrderStep* step = ShownStep();
    if (!step) return;
    int target = _completed ? _manager->LastCompletedTarget() : _manager->StepTarget();
    // The fill below divides by the target, so one below 1 is replaced.
    if (target < 1) target = _manager->TargetFor(*step);
    int progress = _completed ? target : _manager->Progress();
    // Only a rise is news: from 2 to 3 brings the card up for 4 seconds at a computer, from 3 to 2
    // does not.
    if (std::exchange(_progress, progress) < progress) _newsUntil = Time::Now() + NewsSeconds;

    using Words = LocalizationManager;
    bool isTooLate = step->verb == WorkOrderVerb::FindYolk && BreakManager::IsSleepPhase();
    descriptionText->text = isTooLate ? Words::Get("Tip_YolkTomorrow")
                                      : Words::Get(step->descriptionKey, {step->FormatValue(target)});
    progressValueText->text = step->FormatValue(progress) + " / " + step->FormatValue(target);
    progressFill->fillAmount = float(progress) / float(target);
    std::string opens = WhatOpens(*step);
    rewardText->text = !opens.empty()
                           ? Words::Get("WorkOrder_Reward_Unlock", {opens})
                           : Words::Get("WorkOrder_Reward_Cash", {Money::Rounded(step->rewardCents)});
    rewardText->gameObject.SetActive(!opens.empty() || step->rewardCents > 0);

    auto resource = step->Resource();
    const ResourceData* data = resource ? ResourceData::Find(*resource) : nullptr;
    resourceIcon->gameObject.SetActive(data && data->icon);
    if (data) resourceIcon->sprite = data->icon;
}

// From one order to the next

void DailyTaskUI::Celebrate(const WorkOrderStep& step) {
    // Kept by address, so the step must live until ChangeOrders lets go of it. Set before Refresh,
    // which then shows the full target as progress.
    _completed = &step;
    // An earlier change may be stopped halfway through its exit, and would leave this set.
    _leaving = false;
    Refresh();
    SoundFX::Play(completedSound);
    _colouring.Cancel();
    _colouring = StartTween(gameObject, backgroundImage->color, completedColor, completeTweenDuration,
                            [this](Color color) { backgroundImage->color = color; }, {.ease = Ease::OutQuad});
    // Two running at once would let the older one clear the newer step too early.
    _changing.Stop();
    _changing = StartRoutine(ChangeOrders());
}

Routine DailyTaskUI::ChangeOrders() {
    co_await Seconds{completedHoldSeconds};
    _leaving = true;
    Slide(false, 0);
    // Waits for the slide to end, so the words and colour change while the card is hidden.
    co_await Seconds{fadeDuration};
    _leaving = false;
    _completed = nullptr;
    _colouring.Cancel();
    backgroundImage->color = incompleteColor;
    Refresh();
    // Slides in at once; left to LateUpdate, it would wait for showDelay.
    if (ShownStep() && BreakManager::IsWorkHudShown()) Slide(true, 0);
}

void DailyTaskUI::Slide(bool in, float delay) {
    _shown = in;
    // The delay is added so that it doesn't use up the news time: with a delay of 1, the deadline
    // is 5 seconds away.
    if (in) _newsUntil = Time::Now() + double(delay) + NewsSeconds;
    if (in) SoundFX::Play(newOrderSound, 1, 1, delay);
    _slide.Cancel();
    // Starts from the current share, so a card turned round midway doesn't jump.
    _slide = StartTween(gameObject, _share, in ? 1.0f : 0.0f, fadeDuration,
                        [this](float share) { Place(share); }, {.ease = Ease::OutQuad, .delay = delay});
}

void DailyTaskUI::Place(float share) {
    _share = share;
    // At a share of 0.25 the card is still three quarters of hiddenOffset away.
    slideRoot->SetAnchoredPosition(_shownPosition + hiddenOffset * (1 - share));
}
