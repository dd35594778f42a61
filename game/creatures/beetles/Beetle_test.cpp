// Beetles, from the egg to the end, as a crew of two sees them over a bad line
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/physics/Rigidbody.h"
#include "game/creatures/beetles/Beetle.h"
#include "game/creatures/beetles/BeetleSwarmEvent.h"
#include "game/creatures/testing/DugEgg.h"
#include "game/fleet/carts/GolfCart.h"
#include "game/fleet/garage/GarageTerminal.h"
#include "game/notices/testing/Told.h"
#include "game/pickups/GenericPickup.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/player/Player.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/testing/TakePicture.h"

#include <doctest/doctest.h>

#include <deque>

namespace {
// PlaceOf answers Nowhere when a member sees no beetle, so callers get a place in either case.
constexpr Vector3 Nowhere{0, -99, 0}, Floor{0, 0, -16};

// A host, and a guest whose line is slow and loses one message in twenty, both placed facing
// Floor. The crew must be declared first, since the two references are drawn from it as they are
// initialised.
struct Infestation {
    PlayerCrew crew{1};
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.08, .loss = 0.05});

    Infestation() {
        crew.BeginShift();
        host.Stand({-8, 0, -16}, Floor);
        guest.Stand({-8, 0, -17}, Floor);
        crew.Run(0.5);
    }
    // The hunger is set between creation and spawning, so the beetle already has it when it enters
    // the network. The reference is to the host's own beetle and lasts only as long as that
    // object.
    Beetle& Release(Vector3 place, float hunger) {
        return host.Do([&]() -> Beetle& {
            GameObject& made = Instantiate(*Assets::LoadTemplate("Prefabs/Creatures/Beetle"), place, {});
            made.Get<Beetle>()->hunger = hunger;
            NetworkServer::Spawn(made);
            return *made.Get<Beetle>();
        });
    }
    // The number picks the member: 0 is the host, 1 the guest. The second at the end lets the tool
    // arrive over the slow line.
    void Arm(int member) {
        host.Do([&] {
            GameObject& tool = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Pickaxe"), Floor, {});
            NetworkServer::Spawn(tool);
            host.Body(member)->gameObject.Get<NetworkItemSync>()->ServerGiveItem(tool.Get<HeldItem>());
        });
        crew.Run(1);
    }
    // Each member looks into its own world, so the guest's answer may lag behind the host's. With
    // several beetles about, it gives the place of whichever one Find returns.
    static Vector3 PlaceOf(PlayingMember& member) {
        return member.Do([] {
            auto* beetle = GameObject::Find<Beetle>();
            return beetle ? beetle->transform.Position() : Nowhere;
        });
    }
    static size_t Pickups(PlayingMember& member) {
        return member.Do([] { return GameObject::FindAll<ResourcePickup>().size(); });
    }
    static size_t Beetles(PlayingMember& member) {
        return member.Do([] { return GameObject::FindAll<Beetle>().size(); });
    }
    void TakeItsPicture(PlayingMember& member, const char* name, Vector3 from = {0.7f, 0.55f, 0.8f}) {
        TakePicture(crew, member, name, PlaceOf(member) + from, PlaceOf(member) + Vector3(0, 0.12f, 0));
    }
};
}

TEST_CASE("hungry beetles eat what is lying around, each its own piece, until they have had enough") {
    Infestation scene;
    scene.host.Do([] {
        const GameObject* crystal = Assets::LoadTemplate("Prefabs/Pickups/Crystal");
        for (int i = 0; i < 4; ++i)
            GenericPickup::ServerSpawn(crystal, Floor + Vector3(float(i) - 1.5f, 0.3f, 0), {}, {}, 0);
    });
    scene.crew.Run(3);
    // The guest must first have all four, or seeing none at the end would prove nothing.
    REQUIRE(scene.Pickups(scene.guest) == 4);
    Beetle& first = scene.Release(Floor + Vector3(-4, 0, 0), 0.95f);
    Beetle& second = scene.Release(Floor + Vector3(4, 0, 0), 0.95f);
    scene.crew.RunUntil([&] { return first.State() == Beetle::BeetleState::Eating; }, 20);
    scene.TakeItsPicture(scene.host, "beetle-eats");
    scene.crew.RunUntil([&] { return scene.Pickups(scene.host) == 0; }, 40);
    scene.crew.Run(1);
    CHECK(scene.Pickups(scene.guest) == 0);
    // They began with 0.95 each, 1.9 together, so eating must have taken off more than 0.5 between
    // them.
    CHECK(first.hunger + second.hunger < 1.4f);
    CHECK(Distance(scene.PlaceOf(scene.guest), scene.PlaceOf(scene.host)) < 1);
}

TEST_CASE("a beetle whose food is taken away moves on") {
    Infestation scene;
    scene.host.Do([] {
        const GameObject* crystal = Assets::LoadTemplate("Prefabs/Pickups/Crystal");
        GenericPickup::ServerSpawn(crystal, Floor + Vector3(0, 0.3f, 0), {}, {}, 0);
    });
    scene.crew.Run(3);
    Beetle& beetle = scene.Release(Floor + Vector3(-3, 0, 0), 0.5f);
    // The food has to go while the beetle is on its way to it.
    scene.crew.RunUntil([&] { return beetle.State() == Beetle::BeetleState::Hunting; }, 5);
    scene.host.Do([] {
        auto& pieces = *ResourcePickupManager::Instance();
        CHECK(pieces.Collect(pieces.ServerFindNearest(Floor, 1)->Id));
    });
    scene.crew.Run(4); // it reaches the place where the food was
    Vector3 there = scene.PlaceOf(scene.host);
    float farthest = 0;
    // Measured every second and not just at the end, because a wandering beetle may come back to
    // the same place.
    for (int second = 0; second < 15; ++second) {
        scene.crew.Run(1);
        farthest = Max(farthest, Distance(scene.PlaceOf(scene.host), there));
    }
    CHECK(farthest > 2);
}

TEST_CASE("a struck beetle runs off, and the fifth blow squashes it for everybody") {
    Infestation scene;
    Beetle& beetle = scene.Release(Floor, 0);
    scene.Arm(1);
    scene.TakeItsPicture(scene.host, "beetle");
    scene.TakeItsPicture(scene.host, "beetle-above", {0.01f, 1.1f, -0.1f});
    // Reports a blow from the guest directly, at the place where the guest sees the beetle,
    // without aiming or swinging.
    auto strike = [&] {
        scene.guest.Do([&] {
            GameObject::Find<Beetle>()->OnToolStrike(scene.PlaceOf(scene.guest), SwingToolKind::Pickaxe);
        });
    };
    scene.guest.Stand({-30, 0, 5}, Floor);
    scene.crew.Run(3);
    strike(); // from too far away
    scene.crew.Run(0.5);
    CHECK(beetle.State() != Beetle::BeetleState::Fleeing);

    scene.guest.Stand(scene.PlaceOf(scene.guest) + Vector3(-3.5f, 0, 0), scene.PlaceOf(scene.guest));
    scene.guest.Click();
    scene.crew.Run(1);
    CHECK(LastTip(scene.guest) == "Info_OutOfReach");

    // With real swings, until one lands
    for (int i = 0; i < 12 && beetle.State() != Beetle::BeetleState::Fleeing; ++i) {
        // The beetle moves on between swings, so the guest is put beside it anew each time, and
        // then follows it with the eyes for 40 frames while the swing runs.
        scene.guest.Stand(scene.PlaceOf(scene.guest) + Vector3(-0.8f, 0, 0), scene.PlaceOf(scene.guest));
        scene.guest.Click();
        for (int frame = 0; frame < 40; ++frame) {
            scene.guest.LookAt(scene.PlaceOf(scene.guest) + Vector3(0, 0.15f, 0));
            scene.crew.Frame();
        }
    }
    CHECK(beetle.State() == Beetle::BeetleState::Fleeing);
    Vector3 before = scene.PlaceOf(scene.host);
    scene.crew.Run(1.5);
    CHECK(Distance(before, scene.PlaceOf(scene.host)) > 1.5f);

    // The swing that landed was the first blow; these four make five. The guest steps close again
    // before each one, as a strike from afar had no effect above.
    for (int i = 0; i < 4; ++i) {
        scene.guest.Stand(scene.PlaceOf(scene.guest) + Vector3(-1, 0, 0), scene.PlaceOf(scene.guest));
        scene.crew.Run(0.2);
        strike();
    }
    scene.crew.Run(0.5);
    REQUIRE(beetle.IsDead());
    CHECK(scene.guest.Do([] { return GameObject::Find<Beetle>()->IsDead(); }));
    scene.TakeItsPicture(scene.guest, "beetle-squashed");
    // The dead beetle still lies in the guest's world up to here; after this wait it must be gone.
    scene.crew.Run(4.5);
    CHECK(scene.Beetles(scene.guest) == 0);
}

// Runs to where the beetle was a moment ago, and strikes close to it soon after it comes within reach. Returns the
// seconds until it is dead.
static double Squash(PlayerCrew& crew, const Beetle& beetle) {
    constexpr double EyesTake = 0.4, HandsTake = 0.3, Hopeless = 90;
    constexpr float Reach = 2.6f, Near = 1, Astray = 0.35f;
    PlayingMember& host = crew.Host();
    std::deque<Vector3> seen;
    double begin = crew.Now(), inReachSince = begin;
    while (crew.Now() < begin + Hopeless && !beetle.IsDead()) {
        seen.push_back(Infestation::PlaceOf(host));
        // Keeps just enough places for the front to be EyesTake old: at 0.02 s a frame that is 21
        // entries, the oldest 20 frames or 0.4 s back.
        if (double(seen.size()) > EyesTake / crew.frameSeconds + 1) seen.pop_front();
        Vector3 feet = host.Body()->WorldPosition(), way = (seen.front() - feet).Flat();
        float distance = way.Length();
        // Aims 0.35 m to the side of the beetle, at right angles to the way there.
        host.LookAt(seen.front() + Vector3(way.z, 0, -way.x).Normalized() * Astray);
        for (Key key : {Key::W, Key::LeftShift}) host.Hold(key, distance > Near);
        // The clock restarts while out of reach and after each click, so a blow comes 0.3 s after
        // getting near, and then no more often than that.
        if (distance > Reach) inReachSince = crew.Now();
        if (crew.Now() > inReachSince + HandsTake) host.Click(), inReachSince = crew.Now();
        crew.Frame();
    }
    // The same host plays the next round, and would otherwise start it running.
    for (Key key : {Key::W, Key::LeftShift}) host.Release(key);
    return crew.Now() - begin;
}

TEST_CASE("a player alone squashes a beetle before losing patience") {
    for (double frame : {0.02, 1 / 15.0}) {
        CAPTURE(frame);
        Infestation scene;
        scene.crew.frameSeconds = frame;
        scene.Arm(0);
        for (auto [from, place] : {std::pair{Vector3(-4, 0, -16), Floor},
                                   {Vector3(15, 0, -12), Vector3(15, 0, -8)},
                                   {Vector3(-15, 0, 4), Vector3(-15, 0, 8)}}) {
            scene.host.Stand(from, place);
            double seconds = Squash(scene.crew, scene.Release(place, 0));
            CHECK(seconds < 20);
            // Squash finds its target through PlaceOf, so no earlier beetle, dead or alive, may be
            // left.
            scene.host.Do(&Beetle::ServerDespawnAll);
            scene.crew.Run(0.5);
        }
    }
}

TEST_CASE("a blow hits the beetle that ran past under the crosshair when the swing began") {
    constexpr double EyesTake = 0.15;
    Infestation scene;
    scene.Arm(0);
    PlayingMember& host = scene.host;
    for (float away : {1.2f, 1.6f, 2.0f}) {
        CAPTURE(away);
        Beetle& beetle = scene.Release(Floor + Vector3(-2, 0, 0), 0);
        host.Stand(Floor - Vector3(0, 0, away), Floor);
        host.Do([&] {
            // Four blows beforehand leave it one short of death. They come from its -x side, to
            // drive it towards +x, past the host.
            for (int blow = 0; blow < 4; ++blow)
                beetle.Startle(beetle.transform.Position() - Vector3(1, 0, 0), nullptr);
        });
        std::deque<Vector3> seen;
        scene.crew.RunUntil(
            [&] {
                seen.push_back(Infestation::PlaceOf(host));
                if (double(seen.size()) > EyesTake / scene.crew.frameSeconds + 1) seen.pop_front();
                host.LookAt(seen.front() + Vector3(0, 0.25f, 0));
                // Stops when the beetle, as seen 0.15 s late, is 0.3 m short of the middle; the
                // real one is already further on.
                return seen.front().x > Floor.x - 0.3f;
            },
            4);
        // From here on the view stays still while the beetle runs on, so the hit has to count from
        // the start of the swing.
        host.Click();
        scene.crew.Run(0.5);
        CHECK(beetle.IsDead());
        host.Do(&Beetle::ServerDespawnAll);
        scene.crew.Run(0.3);
    }
}

TEST_CASE("a cart squashes beetles, unless it is only rolling") {
    Infestation scene;
    const Vector3 hall{0, -1.5f, -9}, east{1, 0, 0};
    scene.host.Do([] {
        for (auto* terminal : GameObject::FindAll<GarageTerminal>()) terminal->ServerForceUnlock();
    });
    auto runOver = [&](float speed) {
        scene.host.Do(&Beetle::ServerDespawnAll);
        GolfCart& cart = *scene.host.Do([] { return GolfCart::Find("cart_1"); });
        // Turning its +z to the west points the front east, to where the beetle is put.
        scene.host.Do(
            [&] { cart.ServerTeleportTo(hall, Quaternion::LookRotation(-east)); }); // its front is at -z
        scene.crew.Run(0.5);
        Beetle& beetle = scene.Release(hall + east * 2.2f, 0);
        for (int i = 0; i < 60 && !beetle.IsDead(); ++i) {
            // Set again each frame, so that friction or a bump cannot change the speed under test
            // for long.
            scene.host.Do([&] { cart.Body()->SetVelocity(east * speed); });
            scene.crew.Frame();
        }
        return beetle.IsDead();
    };
    CHECK_FALSE(runOver(0.5f));
    CHECK(runOver(5));
}

TEST_CASE("beetles come out of exposed flesh, climb down to the floor, and leave at night") {
    DugEgg egg;
    PlayingMember &host = egg.host, &guest = egg.guest;
    auto count = [](PlayingMember& member) {
        return member.Do([] { return GameObject::FindAll<Beetle>().size(); });
    };
    auto& swarm = egg.Begin<BeetleSwarmEvent>();
    egg.crew.RunUntil([&] { return count(guest) > 0; }, 10);
    for (int i = 0; i < 9; ++i) {
        // The camera stands 2.2 m off, 45 degrees round from the outward direction and somewhat
        // above.
        Vector3 place = Infestation::PlaceOf(guest), outward = place - DugEgg::Middle;
        TakePicture(egg.crew, guest, fmt::format("beetle-climbs-{}", i),
                    place + Vector3(outward.x - outward.z, 0.6f, outward.z + outward.x).Normalized() * 2.2f,
                    place);
        egg.crew.Run(i < 3 ? 0.2 : 1);
    }
    egg.crew.RunUntil([&] { return !swarm.IsRunning(); }, 30);
    CHECK(count(host) >= 3);
    CHECK(count(guest) == count(host));
    egg.crew.RunUntil(
        [&] {
            // all_of also holds for an empty list; the count of at least three, checked just
            // before, keeps this from starting out that way.
            return host.Do([] {
                return std::ranges::all_of(GameObject::FindAll<Beetle>(), [](const Beetle* each) {
                    return !each->IsArriving() && each->HasPath() && each->transform.Position().y < 0.1f;
                });
            });
        },
        40);
    host.Do(&Beetle::ServerDespawnAll);
    egg.crew.Run(0.5);
    CHECK(count(guest) == 0);
}
