// Rolling towers. With EGGSHIFT_PICTURES=FOLDER, pictures are saved there.
#include "game/scaffold/PushableScaffold.h"

#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/character/Mover.h"
#include "engine/ui/canvas/UiText.h"
#include "game/notices/testing/Told.h"
#include "game/pickups/GenericPickup.h"
#include "game/pickups/ResourcePickup.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/TakePicture.h"
#include "game/save/SavePart.h"
#include "game/scaffold/ScaffoldDeploy.h"

#include <doctest/doctest.h>

namespace {
PushableScaffold& Tower(PlayingMember& member, const char* id) {
    return member.Do([&]() -> PushableScaffold& {
        return **std::ranges::find(PushableScaffold::All(), id, &PushableScaffold::ScaffoldId);
    });
}
ScaffoldDeploy& Deploy(PlayingMember& member, const char* id) {
    return *Tower(member, id).gameObject.Get<ScaffoldDeploy>();
}
bool IsReady(PlayingMember& member) {
    return member.Do([&] { return Tower(member, "tower_a").IsReady(); });
}

}

TEST_CASE("towers roll out, are pushed around the egg with everything on them, and return home") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &worker = crew[1];
    auto& first = Tower(host, "tower_a");
    auto& second = Tower(host, "tower_b");
    crew.Run(0.5);
    TakePicture(crew, host, "towers-stowed", {2, 4, 11}, {8, 0, 7});
    TakePicture(crew, host, "tower-terminal", {13.6f, 1.9f, 14.4f}, {10.5f, 0.9f, 10.5f});
    CHECK_FALSE(IsReady(host));
    auto grasp = [&](const Transform& deck) {
        worker.Stand(deck.ToWorldPoint({-2, 0.05f, 7.2f}), deck.ToWorldPoint({-1.42f, 1.05f, 7.2f}));
        crew.Run(0.8);
        worker.Tap(Key::E);
        crew.Run(0.8);
    };
    grasp(Tower(worker, "tower_a").Body().transform);
    CHECK(IsTold(worker, "Tip_TowerLocked"));
    CHECK(worker.Do([] {
        return GameObject::Find<TipPanel>()->label->gameObject.Get<UiText>()->text->ends_with(": 14.");
    }));

    // Players who join in the meantime see it on its way.
    host.Do([&] { Deploy(host, "tower_a").ServerOpen(), Deploy(host, "tower_b").ServerOpen(); });
    crew.Run(2.5);
    PlayingMember& late = crew.Join();
    crew.RunUntil([&] { return late.InWorld(); }, 30);
    crew.Run(0.3);
    CHECK(Distance(Tower(late, "tower_a").Body().transform.Position(), first.Body().transform.Position()) <
          0.1f);
    crew.RunUntil([&] { return IsReady(host) && IsReady(worker); }, 8);
    CHECK(Distance(first.Body().transform.Position(), {0, -1.5f, 0}) < 0.01f);
    TakePicture(crew, host, "tower-near", {2.5f, 1, 10.5f}, {5, 2, 5});

    // A crate and a crystal are on the lower deck, with a friend next to them.
    auto onDeck = [&](PushableScaffold& tower) {
        return tower.Body().transform.ToWorldPoint({0.6f, 3.3f, 7.9f});
    };
    Ref<Rigidbody> crate = host.Do([&]() -> Ref<Rigidbody> {
        GameObject& object = GameObject::Create("crate");
        object.transform.SetPosition(onDeck(first));
        object.Add<BoxCollider>().SetBox({}, {0.3f, 0.3f, 0.3f});
        return object.Add<Rigidbody>();
    });
    host.Do([&] {
        GenericPickup::ServerSpawn(Assets::LoadTemplate("Prefabs/Pickups/Crystal"),
                                   onDeck(first) + Vector3{0, 0, -0.5f}, {}, {}, 4);
    });
    auto crystal = [&](PlayingMember& member) { // relative to the tower
        return member.Do([&] {
            const auto* pickup = GameObject::Find<ResourcePickup>();
            const auto* tower = pickup ? pickup->gameObject.GetInParents<PushableScaffold>() : nullptr;
            return tower ? pickup->transform.LocalPosition() : Vector3();
        });
    };
    crew.RunUntil([&] { return crystal(worker) != Vector3(); }, 8);
    host.Stand(first.Body().transform.ToWorldPoint({-0.5f, 3.1f, 7.9f}), {0, 2, 0});
    crew.Run(0.5);

    PushableScaffold& own = Tower(worker, "tower_a");
    auto push = [&](float way, double seconds) {
        if (way != 0) worker.Hold(way > 0 ? Key::W : Key::S);
        crew.Run(seconds);
        worker.Release(Key::W), worker.Release(Key::S);
    };
    worker.Do([&] { own.UpdateStation(*worker.Body(), {.move = {0, 1}}, 0.02f); });
    crew.Run(0.5);
    CHECK(first.SyncedAngle() == 0); // nobody is holding it
    const Transform& deck = own.Body().transform;
    grasp(deck);
    CHECK(worker.Body()->CurrentStation() == &own);
    push(1, 3);
    TakePicture(crew, host, "tower-pushed", first.Body().transform.ToWorldPoint({-4, 2.2f, 10.5f}),
                first.Body().transform.ToWorldPoint({-0.8f, 1.4f, 7.2f}));
    push(0, 0.7);
    float angle = first.SyncedAngle();
    CHECK(angle > 20);
    CHECK(Angle(own.Body().transform.Rotation(), first.Body().transform.Rotation()) < 0.5f);
    CHECK(Distance(crate->transform.Position(), onDeck(first)) < 0.5f);
    CHECK(Distance(host.Body()->WorldPosition(), first.Body().transform.ToWorldPoint({-0.5f, 3, 7.9f})) <
          0.5f);

    CHECK(crystal(host).y == doctest::Approx(3.1f).epsilon(0.1));
    CHECK(crystal(worker) == crystal(host));
    CHECK(crystal(late) == crystal(host));

    // It runs into the other one, and takes it along.
    push(1, 8);
    CHECK(second.SyncedAngle() > 1);
    CHECK(second.SyncedAngle() < first.SyncedAngle());
    // An obstacle stops both.
    host.Do([&] {
        GameObject& pole = GameObject::Create("pole");
        pole.transform.SetPosition(second.Body().transform.ToWorldPoint({1.7f, 1, 7.9f}));
        pole.Add<BoxCollider>().SetBox({}, {0.1f, 3, 0.1f});
    });
    push(1, 3);
    float stopped = second.SyncedAngle();
    push(1, 1);
    CHECK(second.SyncedAngle() == stopped);

    // A saved world has them where they were.
    float before = first.SyncedAngle();
    std::string saved = host.Do([] { return SavePart::Of(SaveMember::pushableScaffolds)->Capture()(); });
    push(-1, 1);
    push(0, 0.3);
    CHECK(first.SyncedAngle() < before - 5);
    host.Do([&] {
        Json json = Json::Parse(saved);
        first.StartRoutine(SavePart::Of(SaveMember::pushableScaffolds)->Restore(&json, [](float) {}));
    });
    CHECK(first.SyncedAngle() == before);

    CHECK(host.Do([&] { return Deploy(host, "tower_a").ServerClose(); }));
    crew.Run(1);
    CHECK(worker.Body()->CurrentStation() == nullptr);
    crew.Run(6);
    CHECK(Distance(own.Body().transform.Position(), {4.2f, -1.5f, 4.2f}) < 0.01f);
    CHECK(Angle(own.Body().transform.Rotation(), Quaternion::Euler(0, 45, 0)) < 0.5f);
}

TEST_CASE("over a bad connection riders are seen where they are, and a dead one stops pushing") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    host.Do([&] { Deploy(host, "tower_a").ServerOpen(); });
    PlayingMember& worker = crew.Join({.delay = 0.15, .loss = 0.05});
    PlayingMember& rider = crew.Join({.delay = 0.15, .loss = 0.05});
    crew.RunUntil([&] { return worker.InWorld() && rider.InWorld() && IsReady(worker); }, 60);
    PushableScaffold& tower = Tower(host, "tower_a");
    constexpr Vector3 place{-0.5f, 3.05f, 7.9f};
    rider.Stand(tower.Body().transform.ToWorldPoint(place), {0, 2, 0});
    Vector3 handle = worker.Do([&] { return Tower(worker, "tower_a").SeatPoint()->Position(); });
    worker.Stand(handle, {0, 2, 0});
    crew.Run(0.6);
    worker.Do([&] { Tower(worker, "tower_a").RequestEnter(*worker.Body()); });
    crew.Run(1);
    worker.Hold(Key::W);
    crew.Run(3);
    CHECK(tower.SyncedAngle() > 10);
    Vector3 seen = host.Body(rider.Player()->index)->WorldPosition();
    CHECK(Distance(tower.Body().transform.ToLocalPoint(seen), place) < 0.3f);

    // However few frames the host has, the others see it turn evenly.
    host.slowness = 3;
    worker.transport.Line().loss = rider.transport.Line().loss = 0;
    crew.Run(1.5);
    float least = 1e9f, most = 0;
    for (int i = 0; i < 50; ++i) {
        Quaternion before = Tower(rider, "tower_a").Body().transform.Rotation();
        crew.Frame();
        float step = Angle(before, Tower(rider, "tower_a").Body().transform.Rotation());
        least = Min(least, step), most = Max(most, step);
    }
    CHECK(most < 1.5f * least);
    host.slowness = 1;

    crew.Drop(worker);
    crew.Run(2);
    float angle = tower.SyncedAngle();
    crew.Run(2);
    CHECK(tower.SyncedAngle() == angle);
}
