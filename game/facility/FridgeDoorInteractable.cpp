#include "game/facility/FridgeDoorInteractable.h"

#include "engine/objects/GameObject.h"
#include "game/facility/FridgeDoor.h"

COMPONENT_CLASS(FridgeDoorInteractable) {}

void FridgeDoorInteractable::Awake() {
    Interactable::Awake();
    _door = gameObject.Get<FridgeDoor>();
}

std::string FridgeDoorInteractable::PromptKey() const {
    return _door && _door->IsOpen() ? "Prompt_Close" : "Prompt_Open";
}

bool FridgeDoorInteractable::CanInteract(PlayerItemHolder&) { return bool(_door); }

void FridgeDoorInteractable::Interact(PlayerItemHolder&) {
    if (_door) _door->RequestToggle();
}
