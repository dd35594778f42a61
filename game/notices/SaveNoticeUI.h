// A sign that slides in for a moment when the night's save has reached the host's disk.
#pragma once

#include "engine/objects/Routine.h"
#include "engine/objects/Singleton.h"
#include "engine/objects/Tween.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/audio/SoundFX.h"

class SaveNoticeUI : public Component, public Singleton<SaveNoticeUI> {
    COMPONENT(SaveNoticeUI, Component);

public:
    Ref<CanvasGroup> canvasGroup;
    Ref<RectTransform> slideRoot;
    Vector2 hiddenOffset{-500, 0};
    float slideDuration = 0.4f, holdSeconds = 3;
    Sound showSound;

    static void Show();

protected:
    void Awake() override;

private:
    Routine ShowForAWhile();
    void Slide(float share);
    void Place(float share);

    Vector2 _shownPosition;
    float _share = 0; // of the way in
    RoutineHandle _showing;
};
