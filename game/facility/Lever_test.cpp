#include "game/facility/Lever.h"

#include "engine/objects/GameObject.h"
#include "game/arcade/prizes/PrizeWheel.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

static Lever& OurLever() { return *GameObject::Find<PrizeWheel>()->gameObject.GetInChildren<Lever>(); }

TEST_CASE("a lever that two players pull at once moves once, everywhere") {
    PlayerCrew crew(1);
    PlayingMember& guest = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    int pulled[2] = {};
    for (size_t i : {0, 1}) {
        auto [before, handle] = crew[i].Do([&] {
            Lever& lever = OurLever();
            lever.ExtraCanInteract = nullptr; // the wheel would need a badge and a bet
            lever.OnPulled.AddStatic(&pulled[i], [&pulled, i] { ++pulled[i]; });
            return std::pair(lever.transform.ToWorldPoint({i ? 0.4f : -0.4f, 0, 1.2f}),
                             lever.transform.ToWorldPoint({0, 0.03f, 0.2f}));
        });
        crew[i].Stand({before.x, 0, before.z}, handle);
    }
    crew.Run(0.5);
    for (size_t i : {0, 1}) crew[i].Tap(Key::E);
    crew.Run(1); // by then it can be pulled again, even over the worst connection
    CHECK(pulled[0] == 1);
    CHECK(pulled[1] == 1);
    crew.RunUntil([&] { return crew[1].Do([] { return !OurLever().IsCoolingDown(); }); }, 2);
    crew[1].Tap(Key::E);
    crew.Run(0.6);
    CHECK(pulled[0] == 2);
}
