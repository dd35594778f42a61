// Why nothing happens when somebody reaches for a thing.
#include "engine/objects/GameObject.h"
#include "game/player/Player.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/tools/Pickaxe.h"

#include <doctest/doctest.h>

TEST_CASE("whoever reads the log learns why a thing could not be taken, once") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    crew.AwaitWorlds();
    uint32_t id = host.Do([] {
        Pickaxe* pickaxe = GameObject::Find<Pickaxe>();
        pickaxe->PickupLocked = true;
        return pickaxe->NetId();
    });
    crew.Run(1);
    host.log.clear();
    for (int i = 0; i < 3; ++i) {
        guest.Do([&] {
            for (Pickaxe* pickaxe : GameObject::FindAll<Pickaxe>())
                if (pickaxe->NetId() == id)
                    guest.Body()->gameObject.Get<NetworkItemSync>()->RequestPickUp(*pickaxe);
        });
        crew.Run(1);
    }
    CHECK(host.log.size() == 1);
}
