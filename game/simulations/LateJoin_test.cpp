#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/objects/GameObject.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/creatures/testing/DugEgg.h"
#include "game/facility/Door.h"
#include "game/notices/LoadingScreen.h"
#include "game/player/testing/PlayerCrew.h"

#include <doctest/doctest.h>

// Guests load the facility from their own files. Whatever moves in it must follow from what the host sends them.
TEST_CASE("late joiners find all doors, towers and their parts where the others see them") {
    PlayerCrew crew(1);
    crew.Host().Do([] {
        for (Door* door : GameObject::FindAll<Door>()) door->ServerOpen();
    });
    crew.Run(12); // the towers slide out slowly
    PlayingMember& guest = crew.Join();
    crew.RunUntil([&] { return guest.InWorld(); }, 60);
    crew.Run(1);

    // Identified by their paths. Some also have brief extra objects, such as sparks. Screens only lay themselves out
    // when somebody looks.
    struct Place {
        Vector3 position;
        Quaternion rotation;
    };
    auto parts = [](PlayingMember& member) {
        return member.Do([] {
            std::map<std::string, Place> parts;
            auto add = [&](auto& self, const Transform& part, const std::string& way) -> void {
                parts[way] = {part.Position(), part.Rotation()};
                for (const Transform* child : part.Children())
                    if (!child->gameObject.Get<RectTransform>())
                        self(self, *child, way + "/" + child->gameObject.name);
            };
            for (const auto& [id, identity] : NetworkClient::Spawned())
                if (!identity->IsLoose())
                    add(add, identity->transform, fmt::format("{} {}", id, identity->gameObject.name));
            return parts;
        });
    };
    auto seen = parts(guest), actual = parts(crew.Host());
    size_t compared = 0;
    for (const auto& [way, place] : seen) {
        auto found = actual.find(way);
        if (found == actual.end()) continue;
        INFO(way);
        CHECK(Distance(place.position, found->second.position) < 0.02f);
        CHECK(Angle(place.rotation, found->second.rotation) < 1);
        ++compared;
    }
    CHECK(compared > 2000);
}

// Each step of a join that takes a frame of its own costs a seventh of a second here.
TEST_CASE("players who join a busy shift on a slow machine can soon play") {
    DugEgg shift;
    shift.crew.frameSeconds = 1 / 7.0;
    PlayingMember& guest = shift.crew.Join({.delay = 0.04});
    auto canPlay = [&] { return !guest.Do([] { return LoadingScreen::Current().IsVisible(); }); };
    CHECK_FALSE(canPlay());
    shift.crew.RunUntil(canPlay, 4);
    CHECK(guest.InWorld());
}
