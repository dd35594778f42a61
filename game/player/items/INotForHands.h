// Something that lies around but can't be taken by hand, or that can't be used yet. Players who try are told why.
#pragma once

class PlayerItemHolder;

class INotForHands {
public:
    virtual ~INotForHands() = default;
    // As a tip's key; empty if the player is holding what is needed.
    virtual const char* WhyNot(const PlayerItemHolder& hands) const = 0;
};
