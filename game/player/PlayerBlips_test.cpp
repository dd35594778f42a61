#include "game/player/PlayerBlips.h"

#include "engine/objects/GameObject.h"
#include "engine/render/Renderer.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

TEST_CASE("the egg's model shows who is near the egg, each in a colour that doesn't change") {
    PlayerCrew crew(2);
    PlayingMember &near = crew.Host(), &other = crew[1];
    struct Blip {
        Vector3 place; // around the real egg
        Color color;
    };
    auto blips = [&] {
        crew.Run(0.5);
        return near.Do([] {
            const PlayerBlips& model = *GameObject::Find<PlayerBlips>();
            std::vector<Blip> shown;
            for (Renderer* blip : model.gameObject.GetAllInChildren<Renderer>())
                shown.push_back({model.egg->transform.ToWorldPoint(blip->transform.LocalPosition()),
                                 blip->Overrides().GetColor("_EmissionColor")});
            return shown;
        });
    };
    near.Stand({-30, 0, 5}, {0, 1, 0}), other.Stand({-30, 0, 7}, {0, 1, 0});
    CHECK(blips().empty());
    other.Stand({5, -1.5f, -8}, {0, 1, 0});
    auto one = blips();
    REQUIRE(one.size() == 1);
    CHECK(Distance(one[0].place, {5, 0, -8}) < 0.1f);
    near.Stand({-5, -1.5f, -8}, {0, 1, 0});
    auto both = blips();
    REQUIRE(both.size() == 2);
    CHECK(both[1].color == one[0].color);
    CHECK(both[0].color != one[0].color);
}
