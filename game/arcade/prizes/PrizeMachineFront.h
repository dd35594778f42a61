// What players take for a machine that takes bets. It takes their badge too, but gives it back only at its reader: who
// misses a button keeps playing.
#pragma once

#include "game/player/Interactable.h"

class BadgeReader;

class PrizeMachineFront : public Interactable {
    COMPONENT(PrizeMachineFront, Interactable);

public:
    bool CanInteract(PlayerItemHolder& holder) override;
    const char* WhyNot(const PlayerItemHolder& holder) const override;
    void Interact(PlayerItemHolder& holder) override;

private:
    Ref<BadgeReader> reader;
};
