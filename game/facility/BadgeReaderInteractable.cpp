#include "game/facility/BadgeReaderInteractable.h"

#include "engine/objects/GameObject.h"
#include "game/facility/BadgeReader.h"
#include "game/player/items/PlayerItemHolder.h"

COMPONENT_CLASS(BadgeReaderInteractable) { FIELDS(reader, badgeInTip); }

void BadgeReaderInteractable::Awake() {
    Interactable::Awake();
    if (!reader) reader = gameObject.Get<BadgeReader>();
}

std::string BadgeReaderInteractable::PromptKey() const {
    return reader && reader->HasBadge() ? "Prompt_TakeBadge" : "Prompt_BadgeIn";
}

bool BadgeReaderInteractable::CanInteract(PlayerItemHolder& holder) {
    if (reader && reader->HasBadge() && !badgeInTip.empty()) return false;
    // Players chasing something mean that, and would be held back by their badge's cord.
    return reader && reader->CanInteract(holder) && (reader->HasBadge() || !holder.Aim().IsHunting());
}

Tips::Tip BadgeReaderInteractable::WhyNot(const PlayerItemHolder& holder) const {
    if (reader && reader->HasBadge() && !badgeInTip.empty()) return {badgeInTip};
    return reader ? reader->WhyNot(holder) : Tips::Tip{};
}

void BadgeReaderInteractable::Interact(PlayerItemHolder& holder) {
    if (reader) reader->Interact(holder);
}
