#include "game/facility/Lever.h"

#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

static constexpr Vector3 Place{0, 1.3f, -14};
static Lever& OurLever() { // the facility has others
    for (Lever* lever : GameObject::FindAll<Lever>())
        if (Distance(lever->transform.Position(), Place) < 0.1f) return *lever;
    throw std::runtime_error("the lever is missing");
}

TEST_CASE("a lever that two pull at once moves once, everywhere") {
    PlayerCrew crew(1);
    PlayingMember& guest = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    crew.Host().Do([] {
        NetworkServer::Spawn(Instantiate(*Assets::LoadTemplate("Prefabs/Machines/Lever"), Place, {}));
    });
    crew.Run(0.5);
    int pulled[2] = {};
    for (size_t i : {0, 1}) {
        crew[i].Do([&] { OurLever().OnPulled.AddStatic(&pulled[i], [&pulled, i] { ++pulled[i]; }); });
        crew[i].Stand({i ? 0.4f : -0.4f, 0, -12.8f}, {0, 1.33f, -13.8f});
    }
    crew.Run(0.5);
    for (size_t i : {0, 1}) crew[i].Tap(Key::E);
    crew.Run(1); // it can be pulled again by then, over the worst line
    CHECK(pulled[0] == 1);
    CHECK(pulled[1] == 1);
    crew.RunUntil([&] { return crew[1].Do([] { return !OurLever().IsCoolingDown(); }); }, 2);
    crew[1].Tap(Key::E);
    crew.Run(0.6);
    CHECK(pulled[0] == 2);
}
