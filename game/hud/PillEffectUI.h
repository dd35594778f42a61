// A card that slides in while a swallowed pill works: what it does, and for how much longer.
#pragma once

#include "engine/objects/Component.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/audio/SoundFX.h"
#include "game/player/pills/PillEffect.h"
#include "game/words/LocalizedText.h"

#include <optional>

class PillEffectUI : public Component {
    COMPONENT(PillEffectUI, Component);

public:
    Ref<CanvasGroup> canvasGroup;
    Ref<RectTransform> slideRoot;
    Vector2 hiddenOffset{-500, 0};
    float fadeDuration = 0.4f;
    Ref<LocalizedText> nameText, descriptionText;
    Ref<UiText> durationText;
    Sound appearSound;

protected:
    void Awake() override;
    void LateUpdate() override;

private:
    void Describe(PillEffect effect);
    void Slide(bool in);
    void Place(float share);

    Vector2 _shownPosition;
    float _share = 0; // of the way in
    bool _isShown = false;
    std::optional<PillEffect> _described;
    int _seconds = -1;
};
