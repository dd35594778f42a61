// What a player sees in bed while the others are still up: a dream full of eggs to crack, who is asleep, and how long
// it can last. Each egg makes the shift worth more.
#pragma once

#include "engine/input/ActionSet.h"
#include "engine/objects/Routine.h"
#include "engine/objects/Tween.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiText.h"

class DreamEgg;

class DreamUI : public Component {
    COMPONENT(DreamUI, Component);

public:
    Ref<CanvasGroup> content, preface;
    Ref<UiText> prefaceText, hintText, sleepersText, gasText, multiplierText, boardText;
    Ref<RectTransform> eggField;
    Ref<GameObject> eggTemplate;
    int maxEggs = 3;

protected:
    void Awake() override;
    void Update() override;
    void OnDisable() override;

private:
    static bool ShouldDream();
    void Begin();
    void End();
    Routine FallAsleep();
    Routine Type(std::string text);
    Routine WakeUp(bool linger);
    Routine Fade(CanvasGroup& group, float alpha);
    void Tick();
    void ShowTexts();
    void SelectEgg() const;
    void SpawnEgg();
    Vector2 ClearSpot(float separation);

    bool _dreaming = false, _ready = false, _coversChill = false;
    int _shownEggs = -1;
    double _nextEggAt = 0; // real time
    std::vector<Ref<DreamEgg>> _eggs;
    ActionSet _controls{"Input/Interface"}; // for the names of its controls
    RoutineHandle _sequence;
};
