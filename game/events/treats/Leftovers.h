// Objects that events put out for the crew, and remove when they are over, or only at nightfall if the bell ended the
// event
#pragma once

#include "engine/objects/GameObject.h"
#include "game/daycycle/BreakManager.h"

#include <string>
#include <vector>

// The bell has rung, and the crew is on its way to bed.
inline bool StaysUntilNightfall() { return BreakManager::IsSleepPhase() && !BreakManager::GasTriggered(); }

class Leftovers {
public:
    void Add(GameObject& object);          // it is never saved
    bool Remove(const GameObject& object); // false if it isn't one of them
    int ForgetDestroyed();                 // returns how many are gone
    bool Empty() const { return _objects.empty(); }
    // Even from hands, pockets and heads. Returns how many there were.
    int ServerDestroyAll();

private:
    std::vector<Ref<GameObject>> _objects;
};
