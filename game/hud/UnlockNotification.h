// Names what a finished work order has unlocked, one thing after another.
#pragma once

#include "engine/objects/Routine.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"

#include <deque>

class DailyTaskManager;

class UnlockNotification : public Component {
    COMPONENT(UnlockNotification, Component);

public:
    Ref<CanvasGroup> group;
    Ref<RectTransform> banner;
    Ref<UiText> nameText;
    Ref<UiImage> flash; // its border pulses while a name is shown
    Vector2 slideFrom{0, -18};
    float inSeconds = 0.25f, holdSeconds = 3.5f, outSeconds = 0.35f, gapSeconds = 0.3f, flashHz = 1.5f;

protected:
    void Awake() override;
    void LateUpdate() override;

private:
    Routine ShowAll();
    Routine Move(Vector2 from, Vector2 to, float fromAlpha, float toAlpha, float seconds);

    Ref<DailyTaskManager> _manager;
    std::deque<std::string> _queue; // keys of names
    Vector2 _restPosition;
    float _shownFor = 0;
    RoutineHandle _showing;
};
