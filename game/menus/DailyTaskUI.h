// The card of the crew's current work order: what to do, how far along it is, and what it brings. A finished one
// stays for a moment, then the next slides in.
#pragma once

#include "engine/objects/Routine.h"
#include "engine/objects/Tween.h"
#include "engine/ui/canvas/UiImage.h"
#include "engine/ui/canvas/UiText.h"
#include "game/audio/SoundFX.h"

class CanvasGroup;
class DailyTaskManager;
struct WorkOrderStep;

class DailyTaskUI : public Component {
    COMPONENT(DailyTaskUI, Component);

public:
    Ref<CanvasGroup> canvasGroup;
    Ref<RectTransform> slideRoot;
    Ref<UiText> descriptionText, rewardText, progressValueText;
    Ref<UiImage> resourceIcon, progressFill, backgroundImage;
    Color incompleteColor, completedColor;
    Vector2 hiddenOffset{-500, 0};
    float fadeDuration = 0.4f, showDelay = 1, completeTweenDuration = 0.6f, completedHoldSeconds = 3;
    Sound completedSound, newOrderSound;

    static bool IsShowing(const WorkOrderStep& step);

protected:
    void Awake() override;
    void LateUpdate() override;

private:
    void Bind(DailyTaskManager& manager);
    const WorkOrderStep* ShownStep() const;
    std::string WhatOpens(const WorkOrderStep& step) const;
    void Refresh();
    void Celebrate(const WorkOrderStep& step);
    Routine ChangeOrders();
    void Slide(bool in, float delay);
    void Place(float share);

    Ref<DailyTaskManager> _manager;
    const WorkOrderStep* _completed = nullptr; // stays on the card
    RoutineHandle _changing;
    bool _shown = false, _leaving = false;
    int _progress = 0;
    double _newsUntil = 0; // for players at a computer
    float _share = 0;      // how far it has slid in
    Vector2 _shownPosition;
    Tween _slide, _colouring;
};
