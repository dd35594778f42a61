#include "game/events/treats/Leftovers.h"

#include "game/player/items/HatItem.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/PlayerHatWearer.h"

#include <algorithm>

void Leftovers::Add(GameObject& object) {
    _objects.push_back(object);
    if (HeldItem* item = object.Get<HeldItem>()) item->ServerExemptFromSave();
}

bool Leftovers::Remove(const GameObject& object) {
    return std::erase_if(_objects, [&](const Ref<GameObject>& each) { return each == &object; }) > 0;
}

int Leftovers::ForgetDestroyed() {
    return int(std::erase_if(_objects, [](const Ref<GameObject>& each) { return !each; }));
}

int Leftovers::ServerDestroyAll() {
    int count = 0;
    for (const Ref<GameObject>& object : std::exchange(_objects, {})) {
        if (!object) continue;
        ++count;
        const HatItem* hat = object->Get<HatItem>();
        if (PlayerHatWearer* wearer = hat ? PlayerHatWearer::ServerWearerOf(*hat) : nullptr) {
            wearer->ServerDestroyWornHat();
            continue;
        }
        if (HeldItem* item = object->Get<HeldItem>()) item->ServerTakeFromHolder();
        Destroy(*object);
    }
    return count;
}
