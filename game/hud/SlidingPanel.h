// The base of panels that slide in from the screen's edge while there is something to say. They take no input.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Tween.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/layout/RectTransform.h"

class SlidingPanel : public Component {
    COMPONENT(SlidingPanel, Component);

protected:
    void Awake() override;
    bool HasShown() const { return _shown.has_value(); } // or hidden: Show has been called
    // The first call takes effect at once. True if the panel starts to slide.
    bool Show(bool shown);

private:
    void Place(float share);

    // Set by the template.
    Ref<CanvasGroup> canvasGroup;
    Ref<RectTransform> slideRoot;
    Vector2 hiddenOffset{500, 0};
    float fadeDuration = 0.4f;

    std::optional<bool> _shown;
    float _share = 0; // of the way in
    Vector2 _shownPosition;
    Tween _slide;
};
