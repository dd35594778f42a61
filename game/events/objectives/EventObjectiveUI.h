// The panel that shows what an event asks of the crew, how far they have got, and how much time is left. It slides in
// while such an event is running, and keeps its outcome for a moment.
#pragma once

#include "game/audio/SoundFX.h"
#include "game/events/EventObjective.h"
#include "game/hud/SlidingPanel.h"

class LocalizedText;
class UiImage;
class UiText;

class EventObjectiveUI : public SlidingPanel {
    COMPONENT(EventObjectiveUI, SlidingPanel);

protected:
    void OnEnable() override;
    void OnDisable() override;
    void LateUpdate() override;

private:
    void Refresh();
    void Follow();
    void Fill(const IEventObjective& objective);
    void UpdateCountdown(const IEventObjective& objective);
    void ShowVerdict(const IEventObjective& objective);
    void Tint(Color color, bool atOnce);
    void ShowOrHide();

    // Set by the template
    Ref<GameObject> progress; // the bar, beside its figure
    float verdictHoldSeconds = 6, verdictTweenDuration = 0.5f;
    Ref<LocalizedText> titleText, descriptionText, verdictText;
    Ref<UiText> progressValueText, countdownText;
    Ref<UiImage> progressFill, backgroundImage;
    float urgentSeconds = 60, urgentFlashHz = 2;
    Color urgentColor{1, 0.25f, 0.25f, 1};
    Color runningColor{0.36f, 0.3f, 0.2f, 1}, passedColor{0.25f, 0.55f, 0.3f, 1},
        failedColor{0.55f, 0.22f, 0.22f, 1};
    Sound openSound, passSound, failSound;

    Ref<IEventObjective> _current; // the last one that was running
    bool _sawRunning = false;
    double _holdUntil = 0;
    std::optional<EventObjectiveVerdict> _shownVerdict;
    Tween _tint;
};
