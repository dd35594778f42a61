// Players point at things. With EGGSHIFT_PICTURES=FOLDER, pictures are saved there.
#include "game/menus/PingSystem.h"

#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiText.h"
#include "game/notices/HudWaypoints.h"
#include "game/player/Player.h"
#include "game/player/testing/TakePicture.h"
#include "game/tools/Pickaxe.h"

#include <doctest/doctest.h>

TEST_CASE("what one player points at, everyone sees for a while") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    host.BeginShift();
    crew.Run(1);
    uint32_t id = guest.Do([] { return Player::Local()->NetId(); });
    auto shown = [&](PlayingMember& member) -> std::string {
        return member.Do([&]() -> std::string {
            if (!HudWaypoints::IsShowing(fmt::format("ping:{}", id))) return "nothing";
            for (UiText* label : GameObject::Find<HudWaypoints>()->gameObject.GetAllInChildren<UiText>(true))
                if (label->transform.Parent()->Parent()->gameObject.name == "PingMarker") return *label->text;
            return "out of view";
        });
    };
    auto point = [&] {
        guest.Click("middleButton");
        crew.Run(0.3);
    };

    Vector3 egg(0, 5, 0), pick = guest.Do([] { return GameObject::Find<Pickaxe>()->transform.Position(); });
    for (PlayingMember* member : {&host, &guest})
        member->Stand({member == &host ? -1.0f : 1.0f, 0, -16}, egg);
    crew.Run(0.6);
    point();
    CHECK(shown(host) == "");
    CHECK(shown(guest) == "");

    guest.Stand(pick + Vector3(0, 0, -1.2f), pick);
    host.LookAt(pick);
    crew.Run(0.6);
    point();
    CHECK(shown(guest) == "Pickaxe");
    CHECK(shown(host) == "Pickaxe");
    TakePicture(crew, host, "ping");
    crew.Run(6);
    CHECK(shown(host) == "nothing");

    // A client that reports things that don't exist.
    auto send = [&](Vector3 place, int kind, int resource) {
        guest.Do([&] {
            auto* pings = Player::Local()->gameObject.Get<PingSystem>();
            pings->Send<&PingSystem::CmdPing>(place, PingKind(kind), 0u, ResourceType(resource));
        });
        crew.Run(1);
    };
    send({0, 1, 0}, 7, 0);
    send({0, 1, 0}, 1, 99);
    send({std::numeric_limits<float>::quiet_NaN(), 0, 0}, 0, 0);
    CHECK(shown(host) == "nothing");
    send({0, 1, 0}, 0, 0);
    CHECK(shown(host) != "nothing");
}
