// A tour of the facility's devices, used as players would. With EGGSHIFT_PICTURES=FOLDER, pictures are saved there.
#include "engine/animation/Animator.h"
#include "engine/objects/GameObject.h"
#include "game/creatures/FridgeEggStock.h"
#include "game/effects/HoverOutlineTarget.h"
#include "game/facility/AlarmClock.h"
#include "game/facility/BoardedDoor.h"
#include "game/facility/FridgeDoor.h"
#include "game/facility/LabGateway.h"
#include "game/facility/QuartersDoor.h"
#include "game/facility/QuartersRoom.h"
#include "game/facility/Whiteboard.h"
#include "game/facility/WhiteboardSync.h"
#include "game/fleet/garage/GarageTerminal.h"
#include "game/player/Interactable.h"
#include "game/player/InteractionStation.h"
#include "game/player/Player.h"
#include "game/player/testing/TakePicture.h"

#include <doctest/doctest.h>

namespace {
// From one point in front of the object towards another, both in its own space.
void TakePicture(PlayerCrew& crew, const Transform& object, Vector3 from, Vector3 to,
                 const std::string& name) {
    TakePicture(crew, crew.Host(), name, object.ToWorldPoint(from), object.ToWorldPoint(to));
}
}

TEST_CASE("each device works") {
    PlayerCrew crew(1);
    PlayingMember& me = crew.Host();
    crew.Run(1);
    auto find = [&]<class T>(T*) -> T& { return me.Do([]() -> T& { return *GameObject::Find<T>(); }); };

    // The room's door, from inside.
    Transform& door = me.Do([]() -> Transform& { return QuartersRoom::Get(0)->Door()->transform; });
    TakePicture(crew, door, {0.4f, 1.6f, 2.6f}, {0.4f, 1.4f, 0}, "quarters-inside");
    auto [feet, face] = me.Do([&] {
        return std::pair(door.ToWorldPoint({1.05f, 0, 1.05f}), door.ToWorldPoint({1.05f, 1.17f, 0.27f}));
    });
    me.Stand(feet, face);
    crew.Run(0.4);
    me.Tap(Key::E);
    crew.Run(0.3);
    TakePicture(crew, door, {-0.5f, 1.7f, 1.7f}, {1.0f, 1.2f, 0.5f}, "badge-flies");
    crew.Run(1.4);
    TakePicture(crew, door, {1.3f, 1.5f, 0.7f}, {1.05f, 1.2f, 0.27f}, "badge-in");
    me.Stand(me.Do([&] { return door.ToWorldPoint({0.2f, 0, 3.4f}); }), face);
    crew.Run(0.5);
    TakePicture(crew, door, {-1.9f, 1.8f, 2.4f}, {0.8f, 1.1f, 1.4f}, "badge-cord");
    CHECK(me.Do([] { return QuartersRoom::Get(0)->Door()->IsOpen(); }));

    // The fridge.
    FridgeDoor& fridge = find((FridgeDoor*)nullptr);
    me.Do([] { GameObject::Find<FridgeEggStock>()->ServerRestock(); });
    auto [before, handle] = me.Do([&] {
        return std::pair(fridge.transform.ToWorldPoint({0.45f, 0, 1.6f}),
                         fridge.transform.ToWorldPoint({0.8f, 1.1f, 0.1f}));
    });
    me.Stand({before.x, 0, before.z}, handle);
    crew.Run(0.5);
    me.Tap(Key::E);
    crew.Run(1.5);
    CHECK(fridge.IsOpen());
    TakePicture(crew, *fridge.transform.Parent(), {0.7f, 1.5f, 2.3f}, {0, 1, 0.3f}, "fridge");

    // Boards, a terminal, a drawing, the clock.
    BoardedDoor& boards = find((BoardedDoor*)nullptr);
    me.Do([&] {
        for (int i = 0; i < 2; ++i) boards.RequestHitNail(1);
        for (int i = 0; i < 3; ++i) boards.RequestHitNail(2);
    });
    crew.Run(0.15);
    TakePicture(crew, boards.transform, {0.8f, 1.5f, 2.4f}, {0, 1.1f, 0}, "boards");
    TakePicture(crew, find((GarageTerminal*)nullptr).transform, {-0.3f, 1.6f, 1.1f}, {0, 1.25f, 0.2f},
                "terminal");
    TakePicture(crew, find((WhiteboardSync*)nullptr).transform, {0.3f, 0.1f, 1.9f}, {0, 0, 0}, "whiteboard");
    TakePicture(crew, find((AlarmClock*)nullptr).transform, {1, -0.6f, 5}, {0, 0, 0}, "clock");

    // The lab's gate.
    LabGateway& gate = find((LabGateway*)nullptr);
    CHECK(me.Do([] { return LabGateway::ServerOpenAll(); }));
    CHECK_FALSE(me.Do([] { return LabGateway::ServerOpenAll(); }));
    crew.Run(5.5);
    TakePicture(crew, gate.transform, {-3, 1.7f, -9}, {0, 2.4f, 0}, "gateway-alarm");
    crew.Run(5);
    CHECK(me.Do([&] { return gate.transform.FindChild("LeftLeaf")->LocalPosition().x; }) < -2.3f);
    TakePicture(crew, gate.transform, {-3, 1.7f, -9}, {0, 2.4f, 0}, "gateway-open");
}

TEST_CASE("no device hides another on the same object") { // players only reach the first one
    PlayerCrew crew(1);
    crew.Host().Do([] {
        for (const Interactable* each : GameObject::FindAll<Interactable>(true)) {
            CAPTURE(each->gameObject.name);
            CHECK(each->gameObject.Get<Interactable>() == each);
        }
    });
}

TEST_CASE("every seat has an outline, and an exit outside whoever has taken it") {
    PlayerCrew crew(1);
    crew.Host().Do([] {
        for (const InteractionStation* each : GameObject::FindAll<InteractionStation>()) {
            CAPTURE(each->gameObject.name);
            CHECK_FALSE(each->gameObject.GetInChildren<HoverOutlineTarget>(true)->renderers.empty());
            if (each->ExitPoint()) // where those end up who were too late
                CHECK(Distance(each->ExitPoint()->Position(), each->SeatPoint()->Position()) > 0.6f);
        }
    });
}

TEST_CASE("friends see a player's hand on the device, and two who close it at once don't open it again") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    crew.Run(1);
    auto handle = [](PlayingMember& member) {
        return member.Do([] {
            auto* door = GameObject::Find<FridgeDoor>();
            return door->gameObject.Get<Interactable>()->HandTarget()->Position();
        });
    };
    Vector3 place = handle(guest);
    guest.Stand({place.x, 0, place.z - 0.9f}, place);
    host.Stand({place.x - 0.7f, 0, place.z - 0.9f}, place);
    crew.Run(1);
    auto away = [&] {
        return host.Do([&] {
            const Animator* body = host.Body(1)->gameObject.GetInChildren<Animator>();
            return Distance(body->Bone(HumanBone::RightHand)->Position(), place);
        });
    };
    float atRest = away(), nearest = atRest;
    guest.Tap(Key::E);
    for (int i = 0; i < 40; ++i) crew.Run(0.02), nearest = Min(nearest, away());
    CHECK(nearest < atRest / 2);

    crew.Run(1);
    for (PlayingMember* member : {&host, &guest}) member->LookAt(handle(*member));
    crew.Run(0.5);
    guest.Tap(Key::E), host.Tap(Key::E);
    crew.Run(1);
    CHECK_FALSE(host.Do([] { return GameObject::Find<FridgeDoor>()->IsOpen(); }));
}
