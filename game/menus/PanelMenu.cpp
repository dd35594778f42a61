#include "game/menus/PanelMenu.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Tween.h"
#include "engine/ui/controls/Dropdown.h"
#include "game/menus/ConsoleWindow.h"
#include "game/notices/LoadingScreen.h"

COMPONENT_CLASS(PanelMenu) { PRIVATE_FIELDS(fadeDuration, ease); }

void PanelMenu::Awake() {
    _input.emplace();
    _input->Menu.Enable();
}

// By the next frame, the list or console could be closed before anyone has checked.
void PanelMenu::LateUpdate() {
    _isConsoleOpen = ConsoleWindow::IsOpen();
    _openList = _current && _current->gameObject.IsActive() ? Dropdown::FindOpen() : nullptr;
}

const InputControl* PanelMenu::PressedPause() {
    const InputAction& pause = _input->Menu.Pause;
    if (!pause.WasPressed() || _isConsoleOpen || LoadingScreen::Current().IsVisible()) return nullptr;
    const InputControl* pressed = pause.ActiveControl();
    if (pressed->key != Key::Escape || !_openList) return pressed;
    _openList->Close();
    return nullptr;
}

bool PanelMenu::GoBack() {
    CanvasGroup* first = AllPanels().front();
    if (_current == first) return false;
    Show(first);
    return true;
}

void PanelMenu::Show(const Ref<CanvasGroup>& panel) {
    if (!panel || panel == _current) return;
    if (_current) Fade(*_current, false);
    panel->gameObject.SetActive(false); // this makes its buttons whole again, even if it hasn't faded out yet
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
