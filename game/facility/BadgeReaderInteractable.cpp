#include "game/facility/BadgeReaderInteractable.h"

#include "engine/objects/GameObject.h"
#include "game/facility/BadgeReader.h"

COMPONENT_CLASS(BadgeReaderInteractable) {}

void BadgeReaderInteractable::Awake() {
    Interactable::Awake();
    reader = gameObject.Get<BadgeReader>();
}

bool BadgeReaderInteractable::CanInteract(PlayerItemHolder& holder) {
    return reader && reader->CanInteract(holder);
}

void BadgeReaderInteractable::Interact(PlayerItemHolder& holder) {
    if (reader) reader->Interact(holder);
}
