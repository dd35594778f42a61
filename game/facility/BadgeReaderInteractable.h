// What players aim at to put their badge into a reader, or to take it out.
#pragma once

#include "game/player/Interactable.h"

class BadgeReader;

class BadgeReaderInteractable : public Interactable {
    COMPONENT(BadgeReaderInteractable, Interactable);

public:
    std::string PromptKey() const override;
    bool CanInteract(PlayerItemHolder& holder) override;
    const char* WhyNot(const PlayerItemHolder& holder) const override;
    void Interact(PlayerItemHolder& holder) override;

protected:
    void Awake() override;

private:
    Ref<BadgeReader> reader; // none: the one on the same object
    std::string badgeInTip;  // told instead of giving the badge back, which stays in
};
