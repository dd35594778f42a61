// What a robot couldn't get to: it leaves that alone for a while, and after some tries all robots do so for good.
#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/objects/Object.h"

class Component;

class TargetMemory {
public:
    bool IsShelved(const Component& target) const;
    void Shelve(const Component& target, float seconds);
    bool GivesUp(const Component& target, int maxStalls); // counts another stall; true for the last one allowed

private:
    struct Tries {
        double retryAt = 0;
        int stalls = 0;
    };
    OrderedMap<Ref<const Component>, Tries> _tries;
};
