#include "game/flight/FlightVolume.h"

#include "engine/objects/GameObject.h"
#include "game/daycycle/EggClawIntro.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

TEST_CASE("drones reach things at a wall, but not things behind it") {
    PlayerCrew crew(1);
    crew.BeginShift();
    crew.RunUntil([&] { return crew.Host().Do([] { return FlightVolume::Instance()->IsReady(); }); }, 30);
    struct Place {
        std::string name;
        Vector3 at;
        bool isInReach;
    };
    for (auto [name, at, isInReach] : {Place{"in the pit, at its edge", {-11.6f, -0.3f, 6}, true},
                                       {"on the floor, at the railing", {-14, 1.2f, 6}, true},
                                       {"at the office's wall, outside", {17.7f, 1.2f, 5}, true},
                                       {"at the office's wall, inside", {18.9f, 1.2f, 6}, false},
                                       {"in the lab", {0, 1.2f, 24}, false},
                                       {"in the quarters", {0, 1.2f, -22}, false}}) {
        CAPTURE(name);
        Vector3 hall(12, 2.5f, 4);
        CHECK(crew.Host().Do([&] { return FlightVolume::Instance()->CanReach(hall, at); }) == isInReach);
    }
}

TEST_CASE("drones don't wait until a party's hat has been delivered") {
    PlayerCrew crew(1);
    crew.AwaitWorlds();
    crew.Host().Do([] { GameObject::Find<EggClawIntro>()->PlayHatDelivery(); });
    crew.Run(0.1);
    crew.RunUntil([&] { return crew.Host().Do([] { return FlightVolume::Instance()->IsReady(); }); }, 10);
}
