/*
 * Keeps one panel in step with whichever registered objective is running. Change notices go
 * through Refresh, which rewrites the texts and the verdict, while LateUpdate only moves the
 * countdown and the visibility along. Both call Follow first, because it sets _current and the
 * hold time that ShowOrHide reads. _shownVerdict remembers what was last displayed; while it is
 * empty, a verdict is taken over without sound or tween.
 */
#include "game/events/objectives/EventObjectiveUI.h"

#include "engine/math/Scalar.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "game/daycycle/DayClock.h"
#include "game/words/LocalizedText.h"

COMPONENT_CLASS(EventObjectiveUI) {
    FIELDS(progress, verdictHoldSeconds, verdictTweenDuration, titleText, descriptionText, verdictText,
           progressValueText, countdownText, progressFill, backgroundImage, urgentSeconds, urgentFlashHz,
           urgentColor, runningColor, passedColor, failedColor, openSound, passSound, failSound);
}

void EventObjectiveUI::OnEnable() {
    EventObjectives::Changed().Add(this, [this] { Refresh(); });
    Refresh();
}

void EventObjectiveUI::OnDisable() { EventObjectives::Changed().Remove(this); }

void EventObjectiveUI::Refresh() {
    Follow();
    if (const IEventObjective* objective = _current.Get()) {
        // Once a GoalEvent has stopped, its target is back to zero. Skipping Fill then leaves the
        // last figures beside the verdict, where it would otherwise write "0 / —".
        if (objective->IsRunning() || objective->TargetKnown()) Fill(*objective);
        ShowVerdict(*objective);
    }
    ShowOrHide();
}

// The end of the hold time raises no change notice, so visibility has to be checked here too.
void EventObjectiveUI::LateUpdate() {
    Follow();
    if (_current && _current->IsRunning()) UpdateCountdown(*_current);
    ShowOrHide();
}

// Which event it shows

void EventObjectiveUI::Follow() {
    // If several events run at once, the first in the list wins. If none runs, _current stays, so
    // that its outcome can still be shown.
    for (IEventObjective* objective : EventObjectives::All()) {
        if (!objective->IsRunning()) continue;
        if (_current != objective) {
            _current = objective;
            _shownVerdict.reset();
        }
        _sawRunning = true;
        return;
    }
    // The exchange lets the hold start just once, on the first look that finds nothing running.
    // Later calls don't extend it: seen at second 100 with a hold of 6, the panel stays until 106.
    if (std::exchange(_sawRunning, false)) _holdUntil = Time::Now() + verdictHoldSeconds;
}

void EventObjectiveUI::ShowOrHide() {
    bool shown = _current && (_current->IsRunning() || Time::Now() < _holdUntil);
    // Forgetting the verdict on hiding matters when the same event runs again, since Follow resets
    // it only for a different one.
    if (Show(shown)) shown ? SoundFX::Play(openSound) : _shownVerdict.reset();
}

// What it says

void EventObjectiveUI::Fill(const IEventObjective& objective) {
    std::vector<FormatArgument> arguments = objective.DescriptionExtraArgs();
    // The deadline goes in front, so the event's own arguments start at the second place.
    arguments.insert(arguments.begin(), objective.TargetKnown()
                                            ? DayClock::FormatTime(float(objective.DeadlineMinutes()))
                                            : std::string("—"));
    titleText->SetKey(objective.TitleKey());
    descriptionText->SetKey(objective.DescriptionKey(), std::move(arguments));
    progress->SetActive(objective.ShowsProgress());
    progressFill->fillAmount = objective.Progress01();
    progressValueText->text = objective.ProgressText();
    UpdateCountdown(objective);
}

void EventObjectiveUI::UpdateCountdown(const IEventObjective& objective) {
    float left = Max(0, objective.SecondsRemaining());
    // Rounding up keeps 0:00 for when no time is left: 0.3 s shows as 0:01, and 59.2 s as 1:00.
    int seconds = CeilToInt(left);
    countdownText->text = fmt::format("{}:{:02}", seconds / 60, seconds % 60);
    bool urgent = objective.IsRunning() && left > 0 && left <= urgentSeconds;
    // At 2 Hz, the urgent colour shows for the first 0.25 s of each half second.
    bool flashes = urgent && Repeat(float(Time::Unscaled()) * urgentFlashHz, 1) < 0.5f;
    countdownText->color = flashes ? urgentColor : Color{1, 1, 1, 1};
}

// A verdict that was there before the panel looked isn't news.
void EventObjectiveUI::ShowVerdict(const IEventObjective& objective) {
    EventObjectiveVerdict verdict = objective.Outcome();
    // An empty _shownVerdict equals no verdict, not even None, so the first call always gets past
    // this line.
    if (_shownVerdict == verdict) return;
    bool isNews = _shownVerdict.has_value();
    _shownVerdict = verdict;
    bool passed = verdict == EventObjectiveVerdict::Passed, failed = verdict == EventObjectiveVerdict::Failed;
    verdictText->SetKey(passed ? objective.PassedKey() : failed ? objective.FailedKey() : "");
    verdictText->gameObject.SetActive(passed || failed);
    if (isNews && passed) SoundFX::Play(passSound);
    if (isNews && failed) SoundFX::Play(failSound);
    // Only a pass or failure that happens while the panel is watching fades in. A first look, or a
    // return to None, sets the colour at once.
    Tint(passed ? passedColor : failed ? failedColor : runningColor, !isNews || (!passed && !failed));
}

void EventObjectiveUI::Tint(Color color, bool atOnce) {
    // A tween still under way would overwrite the new colour.
    _tint.Cancel();
    if (atOnce)
        backgroundImage->color = color;
    else
        _tint = StartTween(gameObject, Color(backgroundImage->color), color, verdictTweenDuration,
                           [this](Color now) { backgroundImage->color = now; }, {.ease = Ease::OutBack});
}
