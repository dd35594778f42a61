#include "game/hud/UnlockNotification.h"

#include "engine/objects/Time.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/notices/TipPanel.h"
#include "game/words/LocalizationManager.h"

#include <algorithm>

COMPONENT_CLASS(UnlockNotification) {
    FIELDS(group, banner, nameText, flash, slideFrom, inSeconds, holdSeconds, outSeconds, gapSeconds,
           flashHz);
}

void UnlockNotification::Awake() {
    _restPosition = banner->AnchoredPosition();
    group->alpha = 0;
}

void UnlockNotification::LateUpdate() {
    _shownFor += Time::UnscaledDelta();
    if (_showing.IsRunning()) flash->borderColor.a = 0.5f - 0.5f * Cos(2 * Pi * flashHz * _shownFor);
    if (_manager || !DailyTaskManager::Instance()) return;
    _manager = DailyTaskManager::Instance();
    auto announce = [this](const WorkOrderStep& step) {
        bool isQueued = std::find(_queue.begin(), _queue.end(), step.unlockNameKey) != _queue.end();
        if (!step.HasUnlocks() || step.unlockNameKey.empty() || isQueued) return;
        _queue.push_back(step.unlockNameKey);
        if (!_showing.IsRunning()) _showing = StartRoutine(ShowAll());
    };
    _manager->OnStepCompleted.Add(this, announce);
    _manager->OnHardshipUnlock.Add(this, announce);
}

// At a computer, it would cover the top of the screen.
static bool CanRead() { return TipPanel::CanRead() && !TipPanel::IsAtScreen(); }

Routine UnlockNotification::ShowAll() {
    while (!_queue.empty()) {
        co_await Until{&CanRead};
        nameText->text = LocalizationManager::Get(_queue.front());
        _shownFor = 0;
        co_await Move(_restPosition + slideFrom, _restPosition, 0, 1, inSeconds);
        // Players who sit down or open a menu before they have read it see it again.
        double end = Time::Unscaled() + double(holdSeconds);
        co_await Until{[end] { return Time::Unscaled() >= end || !CanRead(); }};
        if (Time::Unscaled() >= end) _queue.pop_front();
        co_await Move(_restPosition, _restPosition - slideFrom * 0.5f, 1, 0, outSeconds);
        co_await RealSeconds{gapSeconds};
    }
}

Routine UnlockNotification::Move(Vector2 from, Vector2 to, float fromAlpha, float toAlpha, float seconds) {
    for (float time = 0; time < seconds;) {
        co_await NextFrame{};
        time += Time::UnscaledDelta();
        float left = 1 - Clamp01(time / seconds), share = 1 - left * left * left;
        banner->SetAnchoredPosition(from + (to - from) * share);
        group->alpha = Lerp(fromAlpha, toAlpha, share);
    }
}
