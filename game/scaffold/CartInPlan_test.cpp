// A piece that is bolted together after a cart has stopped inside it.
#include "engine/objects/GameObject.h"
#include "game/facility/testing/Doors.h"
#include "game/fleet/carts/GolfCart.h"
#include "game/fleet/garage/GarageTerminal.h"
#include "game/player/Player.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/scaffold/ScaffoldManager.h"
#include "game/scaffold/ScaffoldSync.h"

#include <doctest/doctest.h>

TEST_CASE("a pole that is finished around a cart doesn't trap it") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &driver = crew[1];
    host.Do(&TakeDoorsOut);
    host.BeginShift();
    crew.Run(1);
    host.Do([] {
        for (GarageTerminal* terminal : GameObject::FindAll<GarageTerminal>())
            if (terminal->TerminalId() == "cart_1") terminal->ServerForceUnlock();
        CHECK(GameObject::Find<ScaffoldSync>()->ServerPlace(PieceType::Pole, {11, 0, 7}, 0));
        GolfCart::Find("cart_1")->ServerTeleportTo(
            ScaffoldManager::Instance()->Grid().CellToWorld({11, 0, 7}), {});
    });
    crew.Run(2);
    host.Do([] { GameObject::Find<ScaffoldSync>()->RequestPlaceBolt(0, 0, 1); });
    crew.Run(2);
    auto place = [&] { return host.Do([] { return GolfCart::Find("cart_1")->transform.Position(); }); };
    Vector3 before = place();
    const Transform& seat = *driver.Do([]() -> const Transform* {
        return GolfCart::Find("cart_1")->transform.FindChild("Model")->FindChild("DriverSeat");
    });
    driver.Stand(seat.ToWorldPoint({seat.LocalPosition().x < 0 ? -0.9f : 0.9f, -0.82f, 0.1f}),
                 seat.ToWorldPoint({0, 0.2f, 0}));
    crew.Run(0.6);
    driver.Tap(Key::E);
    crew.Run(0.8);
    REQUIRE(driver.Body()->CurrentStation());
    driver.Hold(Key::W);
    crew.Run(3);
    CHECK(Distance(before, place()) > 1);
}
