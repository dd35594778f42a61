// What players aim at to insert their badge into a reader, or to remove it.
#pragma once

#include "game/player/Interactable.h"

class BadgeReader;

class BadgeReaderInteractable : public Interactable {
    COMPONENT(BadgeReaderInteractable, Interactable);

public:
    std::string PromptKey() const override;
    bool CanInteract(PlayerItemHolder& holder) override;
    Tips::Tip WhyNot(const PlayerItemHolder& holder) const override;
    void Interact(PlayerItemHolder& holder) override;

protected:
    void Awake() override;

private:
    Ref<BadgeReader> reader; // null: the one on the same object
    std::string badgeInTip;  // if set, shown instead of returning the badge, which stays in
};
