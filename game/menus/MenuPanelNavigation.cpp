#include "game/menus/MenuPanelNavigation.h"

#include "engine/objects/GameObject.h"
#include "engine/ui/events/InputModule.h"

COMPONENT_CLASS(MenuPanelNavigation) { FIELDS(firstIn, firstNamed, backButton); }

Selectable* MenuPanelNavigation::First() const {
    const GameObject& list = firstIn ? *firstIn : gameObject;
    for (Selectable* control : list.GetAllInChildren<Selectable>())
        if (control->Interactable() && control->navigation != Selectable::Nowhere &&
            (firstNamed.empty() || control->gameObject.name == firstNamed))
            return control;
    return nullptr;
}

void MenuPanelNavigation::Update() {
    if (std::exchange(_selects, false))
        if (Selectable* first = First()) first->Select();

    EventSystem* events = EventSystem::Current();
    const InputModule* module = events ? events->Module() : nullptr;
    if (!module || !module->cancel->WasPressed() || !backButton || !backButton->IsUsable()) return;
    const InputControl* control = module->cancel->ActiveControl();
    if (!control || !control->device.layout.Is("Gamepad")) return;
    SubmitEvent event{control};
    backButton->OnSubmit(event);
}
