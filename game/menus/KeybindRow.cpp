#include "game/menus/KeybindRow.h"

COMPONENT_CLASS(KeybindRow) { FIELDS(actionLabel, bindingLabel, rebindButton, conflictColor); }

void KeybindRow::SetBinding(const std::string& text, bool interactable) {
    bindingLabel->text = text;
    rebindButton->SetInteractable(interactable);
}

void KeybindRow::SetConflict(bool conflict) { bindingLabel->color = conflict ? conflictColor : Color(); }
