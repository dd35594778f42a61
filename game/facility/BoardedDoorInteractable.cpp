#include "game/facility/BoardedDoorInteractable.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/facility/BoardedDoor.h"
#include "game/facility/SwingDoor.h"

COMPONENT_CLASS(BoardedDoorInteractable) { FIELDS(boardedDoor); }

void BoardedDoorInteractable::Awake() {
    Interactable::Awake();
    if (!boardedDoor) LogError("[BoardedDoorInteractable] '{}' has no 'boardedDoor'", gameObject.name);
}

std::string BoardedDoorInteractable::PromptKey() const {
    SwingDoor* door = boardedDoor ? boardedDoor->Door() : nullptr;
    return door && door->IsOpen() ? "Prompt_Close" : "Prompt_Open";
}

bool BoardedDoorInteractable::CanInteract(PlayerItemHolder&) {
    return boardedDoor && boardedDoor->IsCleared();
}

void BoardedDoorInteractable::Interact(PlayerItemHolder&) {
    if (boardedDoor) boardedDoor->RequestToggle();
}
