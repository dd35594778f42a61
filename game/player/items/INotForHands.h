// Something that lies around but can't be taken by hand, or that can't be used yet. Players who try are told why.
#pragma once

#include "game/notices/Tips.h"

class PlayerItemHolder;

class INotForHands {
public:
    virtual ~INotForHands() = default;
    // No key if the player is holding what is needed.
    virtual Tips::Tip WhyNot(const PlayerItemHolder& hands) const = 0;
};
