#include "game/menus/MenuPanelNavigation.h"

#include "engine/objects/GameObject.h"
#include "engine/ui/controls/Dropdown.h"
#include "engine/ui/events/InputModule.h"

COMPONENT_CLASS(MenuPanelNavigation) { FIELDS(firstIn, firstNamed, backButton); }

Selectable* MenuPanelNavigation::First() const {
    const GameObject& list = firstIn ? *firstIn : gameObject;
    for (Selectable* control : list.GetAllInChildren<Selectable>())
        if (control->IsUsable() && control->navigation != Selectable::Nowhere &&
            (firstNamed.empty() || control->gameObject.name == firstNamed))
            return control;
    return nullptr;
}

Selectable* MenuPanelNavigation::TakeUnusedFirst() {
    for (auto* panel : GameObject::FindAll<MenuPanelNavigation>())
        if (!std::exchange(panel->_firstUsed, true))
            if (Selectable* first = panel->First()) return first;
    return nullptr;
}

void MenuPanelNavigation::SpendFirsts() {
    for (auto* panel : GameObject::FindAll<MenuPanelNavigation>()) panel->_firstUsed = true;
}

void MenuPanelNavigation::Update() {
    if (std::exchange(_selects, false))
        if (Selectable* first = First()) first->Select();

    EventSystem* events = EventSystem::Current();
    const InputModule* module = events ? events->Module() : nullptr;
    if (!module || !events->Navigates() || !module->cancel->WasPressed() || !backButton || _isListOpen)
        return;
    const InputControl* control = module->cancel->ActiveControl();
    if (control && control->device.layout.Is("Gamepad")) backButton->ShatterNow();
}

void MenuPanelNavigation::LateUpdate() { _isListOpen = Dropdown::FindOpen(); }
