#include "game/facility/FridgeDoorInteractable.h"

#include "engine/objects/GameObject.h"
#include "game/facility/FridgeDoor.h"

COMPONENT_CLASS(FridgeDoorInteractable) { type.Requires<FridgeDoor>(); }

std::string FridgeDoorInteractable::PromptKey() const {
    return gameObject.Get<FridgeDoor>()->IsOpen() ? "Prompt_Close" : "Prompt_Open";
}

void FridgeDoorInteractable::Interact(PlayerItemHolder&) { gameObject.Get<FridgeDoor>()->RequestToggle(); }
