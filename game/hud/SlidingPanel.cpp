#include "game/hud/SlidingPanel.h"

#include "engine/objects/GameObject.h"

COMPONENT_CLASS(SlidingPanel) { FIELDS(canvasGroup, slideRoot, hiddenOffset, fadeDuration); }

void SlidingPanel::Awake() { _shownPosition = slideRoot->AnchoredPosition(); }

bool SlidingPanel::Show(bool shown) {
    if (_shown == shown) return false;
    bool slides = _shown.has_value();
    _shown = shown;
    _slide.Cancel();
    if (slides)
        _slide = StartTween(gameObject, _share, shown ? 1 : 0, fadeDuration,
                            [this](float share) { Place(share); }, {.ease = Ease::OutQuad});
    else
        Place(shown ? 1 : 0);
    return slides;
}

void SlidingPanel::Place(float share) {
    _share = share;
    canvasGroup->alpha = share;
    slideRoot->SetAnchoredPosition(_shownPosition + hiddenOffset * (1 - share));
}
