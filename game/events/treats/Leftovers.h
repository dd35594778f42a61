// What events put out for the crew, and take back when it is over: at nightfall, when the bell has ended the event.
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
    bool Remove(const GameObject& object); // false when it isn't one of them
    int ForgetDestroyed();                 // how many are gone
    bool Empty() const { return _objects.empty(); }
    // Out of hands and pockets, and off heads too. How many there were.
    int ServerDestroyAll();

private:
    std::vector<Ref<GameObject>> _objects;
};
