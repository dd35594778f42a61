#include "game/menus/PanelMenu.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Tween.h"

COMPONENT_CLASS(PanelMenu) { PRIVATE_FIELDS(fadeDuration, ease); }

void PanelMenu::Show(const Ref<CanvasGroup>& panel) {
    if (!panel || panel == _current) return;
    if (_current) Fade(*_current, false);
    Fade(*panel, true);
    _current = panel;
    OnPanelShown(*panel, false);
}

void PanelMenu::SnapTo(const Ref<CanvasGroup>& panel) {
    for (CanvasGroup* each : AllPanels()) {
        bool isShown = panel == each;
        CancelTweens(each->gameObject);
        each->alpha = isShown;
        each->interactable = each->blocksRaycasts = isShown;
        each->gameObject.SetActive(isShown);
    }
    _current = panel;
    OnPanelShown(*panel, true);
}

void PanelMenu::Fade(CanvasGroup& element, bool show) const {
    GameObject& object = element.gameObject;
    CancelTweens(object);
    object.SetActive(true);
    element.interactable = element.blocksRaycasts = show;
    StartTween(object, show ? 0.0f : element.alpha, show ? 1.0f : 0.0f, _fadeDuration,
               [&element](float alpha) { element.alpha = alpha; },
               {.ease = _ease, .realTime = true, .done = [&object, show] { object.SetActive(show); }});
}
