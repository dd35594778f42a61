// What lies about but is not taken by hand, or stands there and can't be used yet. Who tries is told why.
#pragma once

class PlayerItemHolder;

class INotForHands {
public:
    virtual ~INotForHands() = default;
    // As the key of a tip; none where they hold what is needed.
    virtual const char* WhyNot(const PlayerItemHolder& hands) const = 0;
};
