// A crew that takes, keeps, throws and snatches the same few things.
#include "engine/math/Random.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/testing/TemporaryFolder.h"
#include "game/facility/ItemRecoveryVolume.h"
#include "game/notices/HudWaypoints.h"
#include "game/notices/testing/Told.h"
#include "game/player/Player.h"
#include "game/player/items/HatItem.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/ItemPickupWaypoint.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerHatWearer.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/items/TestItem.h"
#include "game/player/items/ThrownAttach.h"
#include "game/player/testing/TakePicture.h"
#include "game/save/SaveManager.h"
#include "game/tools/PowerTool.h"

#include <doctest/doctest.h>

namespace {
constexpr Vector3 Spot{0, 0, -14}; // on the way from the lobby's door to the pit

std::vector<uint32_t> SpawnItems(PlayingMember& host, int count,
                                 const char* name = "Prefabs/Tools/ShoringSpike") {
    return host.Do([&] {
        std::vector<uint32_t> ids;
        const GameObject& original = *Assets::LoadTemplate(name);
        for (int i = 0; i < count; ++i) {
            GameObject& item = Instantiate(original, Spot + Vector3{0.4f * float(i), 0.3f, 0}, {});
            NetworkServer::Spawn(item);
            ids.push_back(item.Get<HeldItem>()->NetId());
        }
        return ids;
    });
}

// Each item's holder and place, as one member sees them.
std::string Describe(PlayingMember& member, const std::vector<uint32_t>& ids) {
    return member.Do([&] {
        std::string text;
        for (uint32_t id : ids) {
            NetworkIdentity* identity = NetworkClient::Find(id);
            const HeldItem* item = identity ? identity->gameObject.Get<HeldItem>() : nullptr;
            const PlayerItemHolder* holder = item ? item->holder.Get() : nullptr;
            uint32_t player = holder ? holder->GetPlayer()->NetId() : 0;
            int slot = !holder ? -1 : holder->CurrentItem() == item ? 9 : holder->PocketSlotOf(item);
            bool canBeTaken = !item || holder || item->gameObject.Layer() == Layers::Number("Items");
            if ((holder && slot < 0) || !canBeTaken) text += "LOST ";
            text +=
                fmt::format("{}: {}/{}{} ", id, player, slot, item && item->IsPocketed() ? " hidden" : "");
        }
        return text;
    });
}

// Goes to one of the things, presses a key there, or begins to throw; the next act lets go.
void ActAtRandom(PlayingMember& member, Random& random, const std::vector<uint32_t>& ids) {
    member.Release(Key::Q);
    int what = random.Int(0, 10);
    if (what < 3) {
        uint32_t id = ids[size_t(random.Int(0, int(ids.size())))];
        Vector3 thing = member.Do([&] { return NetworkClient::Find(id)->transform.Position(); });
        member.Stand(thing + Vector3{0, 0, -1.2f}, thing);
    } else if (what < 6) {
        member.Tap(Key::E);
    } else if (what < 8) {
        member.Tap(Key(int(Key::Digit1) + random.Int(0, 3)));
    } else {
        member.Hold(Key::Q);
    }
}
}

TEST_CASE("a player takes a thing from the floor, pockets it, throws it, and the others see it") {
    PlayerCrew crew(2);
    std::vector<uint32_t> ids = SpawnItems(crew.Host(), 1, "Prefabs/Tools/Pickaxe");
    crew.Run(1);
    PlayingMember& member = crew[1];
    auto held = [&](PlayingMember& by) {
        return by.Do([&] {
            const Player* player = NetworkClient::Find(crew[1].Body()->NetId())->gameObject.Get<Player>();
            return player->GetItemHolder()->CurrentItem() != nullptr;
        });
    };
    Vector3 item = member.Do([&] { return NetworkClient::Find(ids[0])->transform.Position(); });
    member.Do([&] { // it is in a heap
        GameObject& heap = GameObject::Create("Heap");
        heap.SetLayer(Layers::Number("Debris"));
        heap.transform.SetPosition(item);
        heap.Add<BoxCollider>().SetBox({}, {0.5f, 0.5f, 0.5f});
    });
    member.Stand(item + Vector3{0, 0, -1.2f}, item);
    crew.Run(0.7);
    TakePicture(crew, member, "hands-aim");
    member.Tap(Key::E);
    crew.Run(0.5);
    member.LookAt({0, 1.5f, 0});
    crew.Host().Stand(item + Vector3{0.6f, 0, 1}, item + Vector3{0, 1.2f, -1.2f});
    crew.Run(0.7);
    TakePicture(crew, member, "hands-held");
    TakePicture(crew, crew.Host(), "hands-held-friend");
    CHECK(held(member));
    CHECK(held(crew.Host()));

    member.Tap(Key::Digit2);
    crew.Run(0.5);
    CHECK(!held(member));
    CHECK(Describe(member, ids) == Describe(crew.Host(), ids));
    member.Tap(Key::Digit1);
    crew.Run(0.5);
    CHECK(held(crew.Host()));

    member.LookAt(item + Vector3{0, 2, 5}); // not at the floor
    member.Hold(Key::Q);
    crew.Run(0.7);
    member.Release(Key::Q);
    crew.Run(4);
    CHECK(!held(member));
    CHECK(!held(crew.Host()));
    Vector3 here = member.Do([&] { return NetworkClient::Find(ids[0])->transform.Position(); });
    Vector3 there = crew.Host().Do([&] { return NetworkClient::Find(ids[0])->transform.Position(); });
    CHECK(Distance(here, item) > 1);
    CHECK(Distance(here, there) < 0.05f);
}

namespace {
// A guest holding a pickaxe.
struct Thrower {
    PlayerCrew crew{2};
    PlayingMember& member = crew[1];
    uint32_t id = 0;

    explicit Thrower(double frameSeconds) {
        crew.AwaitWorlds();
        crew.frameSeconds = frameSeconds;
        id = SpawnItems(crew.Host(), 1, "Prefabs/Tools/Pickaxe")[0];
        crew.Run(1);
        Take();
    }
    void Take() {
        Vector3 place = PlaceSeenBy(member);
        member.Stand({place.x, 0, place.z - 1.2f}, place);
        crew.Run(1);
        member.Tap(Key::E);
        crew.Run(1);
    }
    void Throw(double charging) {
        member.Hold(Key::Q);
        crew.Run(charging);
        member.Release(Key::Q);
    }
    Vector3 PlaceSeenBy(PlayingMember& other) const {
        return other.Do([&] { return NetworkClient::Find(id)->transform.Position(); });
    }
};
}

TEST_CASE("a thrown item flies on, and as far, even if the thrower's machine is slow") {
    Thrower thrower(0.2);
    auto speed = [&](double frameSeconds) {
        thrower.crew.frameSeconds = frameSeconds;
        thrower.member.LookAt(Spot + Vector3{0, 2, 5});
        thrower.Throw(0.4);
        thrower.crew.Run(0.4);
        return thrower.member.Do([&] {
            return NetworkClient::Find(thrower.id)->gameObject.Get<HeldItem>()->LastDropVelocity().Length();
        });
    };
    float slow = speed(0.2);
    thrower.crew.Run(4);
    CHECK(Distance(thrower.PlaceSeenBy(thrower.crew.Host()), Spot) > 4);
    thrower.Take();
    CHECK(speed(0.02) == doctest::Approx(slow).epsilon(0.02));
}

TEST_CASE("things fly off at once when a guest throws them") {
    PlayerCrew crew(1);
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.1});
    crew.AwaitWorlds();
    guest.Stand(Spot, {0, 2, 0});
    for (std::string name : {"Items/Marker", "Items/BoardEraser", "Items/Pill", "Tools/ShoringSpike"}) {
        CAPTURE(name);
        uint32_t id = SpawnItems(host, 1, ("Prefabs/" + name).c_str())[0];
        host.Do([&] {
            host.Body(1)->gameObject.Get<NetworkItemSync>()->ServerGiveItem(
                NetworkServer::Find(id)->gameObject.Get<HeldItem>());
        });
        crew.Run(1);
        guest.Hold(Key::Q);
        crew.Run(0.7);
        guest.Release(Key::Q);
        crew.Frame();
        auto place = [&] { return guest.Do([&] { return NetworkClient::Find(id)->transform.Position(); }); };
        Vector3 before = place();
        crew.Run(0.1);
        CHECK(Distance(place(), before) > 0.3f);
    }
}

TEST_CASE("guests push things with their feet, instead of stepping onto them or kicking them away") {
    PlayerCrew crew(1);
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.1});
    crew.AwaitWorlds();
    auto push = [&](const std::string& name, int slowness) {
        CAPTURE(name);
        CAPTURE(slowness);
        uint32_t id = SpawnItems(host, 1, ("Prefabs/" + name).c_str())[0];
        auto place = [&] { return guest.Do([&] { return NetworkClient::Find(id)->transform.Position(); }); };
        const auto& body = *host.Do([&] { return NetworkServer::Find(id)->gameObject.Get<Rigidbody>(); });
        crew.Run(1);
        Vector3 before = place();
        guest.Stand({before.x, 0, before.z - 1.2f}, before);
        crew.Run(0.6);
        host.slowness = slowness;
        guest.Hold(Key::W);
        float highest = 0, fastest = 0;
        for (int i = 0; i < 50; ++i) {
            crew.Frame();
            highest = Max(highest, guest.Body()->WorldPosition().y);
            fastest = Max(fastest, host.Do([&] { return body.Velocity().Length(); }));
        }
        guest.Release(Key::W);
        host.slowness = 1;
        crew.Run(0.5);
        CHECK(highest < 0.04f);
        CHECK(fastest < 8);
        CHECK(Distance(place(), before) > 0.3f);
        host.Do([&] { Destroy(NetworkServer::Find(id)->gameObject); });
    };
    for (int slowness : {1, 3, 7})
        for (const char* name : {"Items/Egg", "Tools/Toolbox", "Tools/Bucket"}) push(name, slowness);
}

TEST_CASE("a thrown item hits a friend who is standing nearby") {
    Thrower thrower(0.02);
    thrower.crew.Host().Stand(Spot + Vector3{0, 0, -1.5f}, Spot);
    thrower.member.Stand(Spot, Spot + Vector3{0, 1.2f, -1.5f});
    thrower.crew.Run(0.5);
    thrower.Throw(0.8);
    thrower.crew.Run(0.25);
    float flown = Spot.z - thrower.PlaceSeenBy(thrower.member).z;
    CHECK(flown > 0.5f); // it left the thrower
    CHECK(flown < 2);    // otherwise about 3
}

TEST_CASE("players take what they look at, and not what is in front of it or next to it") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.AwaitWorlds();
    uint32_t torch = SpawnItems(host, 1, "Prefabs/Tools/Blowtorch")[0];
    host.Do([&] {
        const GameObject& saw = *Assets::LoadTemplate("Prefabs/Tools/Chainsaw");
        for (float z : {-0.17f, 0.17f})
            NetworkServer::Spawn(
                Instantiate(saw, Spot + Vector3{-0.45f, 0.12f, z}, Quaternion::Euler(0, 90, 0)));
    });
    crew.Run(1.5);
    HeldItem& item = *host.Do([&] { return NetworkClient::Find(torch)->gameObject.Get<HeldItem>(); });
    for (Vector3 from : {Vector3{-0.1f, 0, -1.5f}, Vector3{0.3f, 0, 1.5f}}) {
        host.Stand(Spot + from, item.transform.Position() + Vector3{0, 0.05f, 0});
        crew.Run(0.6);
        TakePicture(crew, host, "torch-between-saws");
        CHECK(host.Do([&] { return host.Body()->GetItemHolder()->Aim().Target().item.Get(); }) == &item);
    }
}

TEST_CASE("a dropped item isn't in the way of the one it was dropped for") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.AwaitWorlds();
    auto hands = [&]() -> PlayerItemHolder& { return *host.Body()->GetItemHolder(); };
    while (host.Do([&] { return hands().CanTakeAnotherItem(); })) {
        SpawnItems(host, 1, "Prefabs/Tools/Pickaxe");
        crew.Run(1);
        host.Stand(Spot + Vector3{0, 0, -1.2f}, Spot);
        crew.Run(0.7);
        host.Tap(Key::E);
        crew.Run(0.7);
    }
    uint32_t wanted = SpawnItems(host, 1, "Prefabs/Tools/Blowtorch")[0];
    crew.Run(1);
    HeldItem* torch = host.Do([&] { return NetworkClient::Find(wanted)->gameObject.Get<HeldItem>(); });
    host.Do([&] { torch->gameObject.Get<Rigidbody>()->SetKinematic(true); }); // can't be knocked away
    host.LookAt(torch->transform.Position());
    crew.Run(0.5);
    host.Tap(Key::Q);
    crew.Run(1.5);
    TakePicture(crew, host, "dropped-before-torch");
    host.Tap(Key::E);
    crew.Run(0.5);
    CHECK(host.Do([&] { return hands().CurrentItem(); }) == torch);
}

TEST_CASE("players who are second to grab a tool don't see it hang from the winner's hips") {
    PlayerCrew crew(1);
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.1});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    for (double hostPockets : {0.06, 0.14})
        for (double guestPockets : {0.16, 0.24}) {
            CAPTURE(hostPockets);
            CAPTURE(guestPockets);
            std::vector<uint32_t> tool = SpawnItems(host, 1, "Prefabs/Tools/Wrench");
            crew.Run(1.5);
            host.Stand(Spot + Vector3{-0.8f, 0, -0.8f}, Spot);
            guest.Stand(Spot + Vector3{0.8f, 0, -0.8f}, Spot);
            crew.Run(0.9);
            // Both take it, and want to hold something else at once.
            struct Step {
                double at;
                PlayingMember* who;
                Key key;
            };
            std::vector<Step> steps{{0, &host, Key::E},
                                    {0.08, &guest, Key::E},
                                    {hostPockets, &host, Key::Digit2},
                                    {guestPockets, &guest, Key::Digit2}};
            for (double start = crew.Now(); crew.Now() < start + 1.5; crew.Frame())
                for (Step& step : steps)
                    if (step.who && crew.Now() >= start + step.at)
                        std::exchange(step.who, nullptr)->Tap(step.key);
            CHECK(Describe(guest, tool) == Describe(host, tool));
            host.Do([&] { Destroy(NetworkServer::Find(tool[0])->gameObject); });
            host.Tap(Key::Digit1), guest.Tap(Key::Digit1);
            crew.Run(0.5);
        }
}

TEST_CASE("players get their own tool back if somebody else was faster, but not if they drop the new one") {
    PlayerCrew crew(1);
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.1});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    std::vector<uint32_t> own = SpawnItems(host, 1, "Prefabs/Tools/Pickaxe");
    crew.Run(1.5);
    host.Do([&] {
        host.Body(1)->gameObject.Get<NetworkItemSync>()->ServerGiveItem(
            NetworkServer::Find(own[0])->gameObject.Get<HeldItem>());
    });
    std::vector<uint32_t> tool = SpawnItems(host, 1, "Prefabs/Tools/Wrench");
    crew.Run(1.5);
    host.Stand(Spot + Vector3{-0.8f, 0, -0.8f}, Spot);
    guest.Stand(Spot + Vector3{0.8f, 0, -0.8f}, Spot);
    crew.Run(0.9);
    host.Tap(Key::E);
    crew.Run(0.06);
    guest.Tap(Key::E);
    crew.Run(0.06);
    CHECK(guest.Do([] { return Player::Local()->GetItemHolder()->CurrentItem()->NetId(); }) == tool[0]);
    crew.Run(1.5);
    const HeldItem* now = guest.Do([] { return Player::Local()->GetItemHolder()->CurrentItem(); });
    REQUIRE(now);
    CHECK(now->NetId() == own[0]);
    CHECK(LastTip(guest) == "Tip_TakenFaster");
    for (const std::vector<uint32_t>& ids : {own, tool}) CHECK(Describe(guest, ids) == Describe(host, ids));

    host.Tap(Key::Q);
    crew.Run(1.5);
    guest.LookAt(guest.Do([&] { return NetworkClient::Find(tool[0])->transform.Position(); }));
    crew.Run(0.9);
    guest.Tap(Key::E);
    crew.Run(0.06);
    CHECK(guest.Do([] { return Player::Local()->GetItemHolder()->CurrentItem()->NetId(); }) == tool[0]);
    guest.Tap(Key::Q);
    crew.Run(1.5);
    CHECK_FALSE(guest.Do([] { return Player::Local()->GetItemHolder()->IsHoldingItem(); }));
    for (const std::vector<uint32_t>& ids : {own, tool}) CHECK(Describe(guest, ids) == Describe(host, ids));
}

TEST_CASE("satchels make room, and everybody sees hats on heads") {
    PlayerCrew crew(2);
    crew.Run(2);
    PlayingMember &host = crew.Host(), &member = crew[1];
    auto spawn = [&](const char* name, Vector3 place) {
        return host.Do([&] {
            GameObject& object = Instantiate(*Assets::LoadTemplate(name), place, {});
            NetworkServer::Spawn(object);
            return object.Get<NetworkIdentity>()->NetId();
        });
    };
    auto use = [&](uint32_t netId) {
        Vector3 place = member.Do([&] { return NetworkClient::Find(netId)->transform.Position(); });
        member.Stand({place.x, 0, place.z - 1}, place + Vector3{0, 0.05f, 0});
        crew.Run(0.7);
        member.Tap(Key::E);
        crew.Run(0.7);
    };
    auto slots = [&](PlayingMember& by) {
        return by.Do([&] { return by.Body(1)->GetItemHolder()->UnlockedSlots(); });
    };
    for (int i = 0; i < 3; ++i) {
        uint32_t satchel = spawn("Prefabs/Items/Satchel", Spot + Vector3{0, 0.1f, 0});
        crew.Run(1);
        use(satchel);
        CHECK(slots(member) == std::min(3 + i, 4));
        CHECK(slots(host) == slots(member));
        bool isCarried = member.Do([] { return Player::Local()->GetItemHolder()->IsHoldingItem(); });
        CHECK(isCarried == (i == 2)); // players with enough room carry it
    }

    auto hatOn = [&](PlayingMember& by, int index) {
        return by.Do(
            [&]() -> const HatItem* { return by.Body(index)->gameObject.Get<PlayerHatWearer>()->WornHat(); });
    };
    const char *hard = "Prefabs/Hats/HardHat", *paper = "Prefabs/Hats/PaperCrown";
    uint32_t crown = spawn(paper, Spot + Vector3{3, 0, 0}), plain = spawn(hard, Spot);
    crew.Run(0.5);
    use(crown);
    use(plain); // replaces it
    for (const char* another : {paper, hard}) {
        uint32_t hat = spawn(another, Spot);
        crew.Run(0.5);
        use(hat);
        CHECK(LastTip(member) == "Tip_HatOnHead");
        host.Do([&] { Destroy(NetworkServer::Find(hat)->gameObject); });
    }
    for (PlayingMember* by : {&host, &member}) {
        const HatItem* hat = hatOn(*by, 1);
        REQUIRE(hat);
        CHECK(by->Do([&] { return hat->gameObject.Get<NetworkIdentity>()->NetId(); }) == plain);
        Vector3 head = by->Do([&] { return by->Body(1)->WorldPosition(); }) + Vector3{0, 1.75f, 0};
        CHECK(Distance(by->Do([&] { return hat->transform.Position(); }), head) < 0.6f); // looking down
    }
    PlayingMember& late = crew.Join();
    crew.RunUntil([&] { return late.InWorld(); }, 30);
    crew.Run(1);
    CHECK(hatOn(late, 1));

    member.Stand({0, 0, -15.6f}, {0, 1.2f, -10});
    host.Stand({0.7f, 0, -13.8f}, {0, 1.3f, -15.6f});
    crew.Run(1);
    TakePicture(crew, member, "hands-own");
    TakePicture(crew, host, "hands-friend");

    // When its wearer leaves, the hat lies on the floor, though things fall out of the pockets below it.
    uint32_t pickaxe = spawn("Prefabs/Tools/Pickaxe", Spot);
    host.Do([&] {
        host.Body(1)->gameObject.Get<NetworkItemSync>()->ServerPutInPocket(
            NetworkServer::Find(pickaxe)->gameObject.Get<HeldItem>());
    });
    crew.Run(0.5);
    crew.Leave(member);
    crew.Run(1);
    for (PlayingMember* by : {&host, &late})
        CHECK(by->Do([&] { return NetworkClient::Find(plain)->transform.Position().y; }) < 0.1f);
}

TEST_CASE("thrown things stick to the same place for everybody") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &member = crew[1];
    uint32_t crate = SpawnItems(host, 1)[0];
    member.Stand(Spot + Vector3{3, 0, 0}, Spot + Vector3{3, 1.5f, 9});
    crew.Run(1.5);
    struct Spot {
        uint32_t netId;
        int bone;
        std::string path;
    };
    auto strike = [&](Vector3 from, Vector3 to) {
        return host.Do([&] {
            RaycastHit hit;
            Vector3 direction = (to - from).Normalized();
            const HeldItem& thrown =
                Instantiate(*Assets::LoadTemplate("Prefabs/Items/Egg")).Get<HeldItem>()[0];
            REQUIRE(ThrownAttach::Sweep(thrown, nullptr, from, direction, 5, 0.03f, ~0u, hit));
            SurfaceAttachment place = ThrownAttach::Resolve(hit, from, direction, ~0u, 0.5f, 0.05f);
            CHECK(ThrownAttach::ResolveFollow(place.targetNetId, place.boneIndex, place.followPath) ==
                  place.follow);
            return Spot{place.targetNetId, place.boneIndex, place.followPath};
        });
    };
    auto nameOf = [&](PlayingMember& by, const Spot& place) {
        return by.Do([&]() -> std::string {
            const Transform* at = ThrownAttach::ResolveFollow(place.netId, place.bone, place.path);
            return at ? at->gameObject.name : "";
        });
    };
    Vector3 feet = host.Do([&] { return host.Body(1)->WorldPosition(); });
    Spot head = strike(feet + Vector3{0, 1.62f, 2}, feet + Vector3{0, 1.62f, 0});
    CHECK(head.netId == host.Body(1)->NetId());
    CHECK(nameOf(host, head) == "Head");
    CHECK(nameOf(member, head) == "Head");

    Vector3 item = host.Do([&] { return NetworkServer::Find(crate)->transform.Position(); });
    Spot onItem = strike(item + Vector3{0, 1, 0}, item);
    CHECK(onItem.netId == crate);
    CHECK(nameOf(member, onItem) == nameOf(host, onItem));
    Spot onFloor = strike({0, 1, -16}, {0, 0, -16});
    CHECK(onFloor.netId == 0);
    CHECK(nameOf(member, {crate, -1, "0/99"}) == nameOf(member, {crate, -1, ""}));
    CHECK(nameOf(member, {999999, -1, ""}) == "");
}

TEST_CASE("players are led to what they need, and things leave places where they can't stay") {
    PlayerCrew crew(2);
    PlayingMember& host = crew.Host();
    std::vector<uint32_t> ids = SpawnItems(host, 2);
    crew.Run(1);
    auto itemOf = [&](int i) -> HeldItem& {
        return *NetworkServer::Find(ids[size_t(i)])->gameObject.Get<HeldItem>();
    };
    ItemPickupWaypoint& guide = host.Do([&]() -> ItemPickupWaypoint& {
        GameObject& object = GameObject::Create("Guide");
        object.SetActive(false);
        auto& target = object.Add<WaypointTarget>();
        target.id = "tools";
        auto& waypoint = object.Add<ItemPickupWaypoint>();
        waypoint.target = target;
        waypoint.items = {itemOf(0), itemOf(1)};
        waypoint.countsFor = ItemPickupWaypoint::CountsFor::AnyPlayer;
        object.SetActive(true);
        waypoint.Raise();
        CHECK(HudWaypoints::IsShowing("tools"));
        return waypoint;
    });
    crew.Run(0.5);
    CHECK(!guide.IsAnswered());
    host.Do([&] { host.Body(1)->gameObject.Get<NetworkItemSync>()->ServerPutInPocket(&itemOf(1)); });
    crew.Run(0.5);
    CHECK(guide.IsAnswered());

    host.Do([&] {
        Vector3 before = itemOf(0).transform.Position();
        GameObject& wall = GameObject::Create("Wall");
        wall.transform.SetPosition(before);
        auto& box = wall.Add<BoxCollider>();
        box.SetBox({}, {1, 1, 1});
        box.SetTrigger(true);
        wall.Add<ItemRecoveryVolume>().RecoverItemsInside();
        CHECK(Distance(itemOf(0).transform.Position(), before) > 2);
        CHECK(itemOf(1).holder);
    });

    // Players who were knocked out are led back to what they were holding, unless somebody else has it.
    auto give = [&](size_t to) {
        host.Do([&] { host.Body(to)->gameObject.Get<NetworkItemSync>()->ServerGiveItem(&itemOf(0)); });
        crew.Run(0.5);
    };
    auto isLed = [&] {
        return crew[1].Do([&] { return HudWaypoints::IsShowing(fmt::format("lost:{}", ids[0])); });
    };
    give(1);
    host.Do([&] { host.Body(1)->ServerKnockOut(0.5f); });
    crew.RunUntil(isLed, 6);
    CHECK(isLed());
    CHECK(!crew[1].Body()->IsRagdolled());
    give(0);
    CHECK(!isLed());
}

TEST_CASE("a saved world has its things again, and players what they were carrying") {
    TemporaryFolder folder("items");
    CrewMember::hostFolder = folder.path;
    auto isReady = [](PlayingMember& host) {
        return host.InWorld() && !host.Do(&SaveManager::LoadInProgress);
    };
    auto all = [](PlayingMember& host) {
        return host.Do([] { return GameObject::FindAll<HeldItem>().size(); });
    };
    auto hands = [](PlayingMember& host) -> PlayerItemHolder& { return *host.Body()->GetItemHolder(); };
    constexpr Vector3 Elsewhere{3, 0.3f, -15};
    size_t count = 0;
    {
        PlayerCrew crew(1);
        PlayingMember& host = crew.Host();
        crew.RunUntil([&] { return isReady(host); }, 60);
        crew.Run(3);
        host.Do([&] {
            auto& sync = *host.Body()->gameObject.Get<NetworkItemSync>();
            CHECK(sync.ServerPutInPocket(FindItem("kit-shovel-1")));
            CHECK(sync.ServerPutInHands(FindItem("kit-pickaxe-1")));
            FindItem("kit-pickaxe-1")->UseDurability(100);
            HeldItem& moved = *FindItem("kit-shovel-2");
            moved.ServerRestoreEverHeld(true);
            moved.ServerRecoverTo(Elsewhere, {});
            moved.MakeWorthless();
            Destroy(FindItem("kit-shovel-3")->gameObject);
            NetworkServer::Spawn(Instantiate(*Assets::LoadTemplate("Prefabs/Items/Egg"), Elsewhere, {}));
            host.Body()->gameObject.Get<PlayerHatWearer>()->ServerWear(*GameObject::Find<HatItem>(), false);
        });
        crew.Run(2);
        count = all(host);
        host.Do([] { SaveManager::Instance()->SaveCheckpoint(); });
        crew.RunUntil([&] { return !host.Do([] { return SaveManager::Instance()->IsSaving(); }); }, 30);
    }
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.RunUntil([&] { return isReady(host); }, 60);
    crew.Run(6);
    CrewMember::hostFolder.clear();
    CHECK(all(host) == count);
    CHECK(!host.Do([] { return FindItem("kit-shovel-3"); }));
    host.Do([&] {
        HeldItem* pickaxe = FindItem("kit-pickaxe-1");
        CHECK(hands(host).CurrentItem() == pickaxe);
        CHECK(pickaxe->Durability() == 800);
        CHECK(hands(host).PocketSlotOf(FindItem("kit-shovel-1")) >= 0);
        CHECK(Distance(FindItem("kit-shovel-2")->transform.Position(), Elsewhere) < 1);
        CHECK(FindItem("kit-shovel-2")->ScrapValue() == 0);
        CHECK(host.Body()->gameObject.Get<PlayerHatWearer>()->WornHat());
        CHECK(GameObject::FindAll<HatItem>().size() == 3);
    });
}

TEST_CASE("over bad connections nothing is lost or duplicated, and everyone agrees who has what" *
          doctest::test_suite("bad-lines")) {
    Link badLine{.delay = 0.08, .jitter = 0.02, .loss = 0.05};
    PlayerCrew crew(1);
    crew.frameSeconds = 0.04;
    const char* minutes = getenv("EGGSHIFT_MINUTES"); // to run it for longer, with more things
    int steps = minutes ? atoi(minutes) * 100 : 120;  // in each of three rounds
    std::vector<uint32_t> ids = SpawnItems(crew.Host(), minutes ? 20 : 6);
    for (int i = 0; i < 3; ++i) crew.Join(badLine);
    crew.RunUntil([&] { return crew[1].InWorld() && crew[2].InWorld() && crew[3].InWorld(); }, 30);
    crew.Run(2);
    const char* seed = getenv("EGGSHIFT_SEED");
    Random random(seed ? atoi(seed) : 3);
    std::vector<Ref<PlayerItemHolder>> holders(ids.size());
    int taken = 0; // by guests, as the host allowed it
    for (int round = 0; round < 3; ++round) {
        for (int step = 0; step < steps; ++step) {
            for (size_t i = 0; i < crew.Size(); ++i) ActAtRandom(crew[i], random, ids);
            crew.Run(0.2);
            crew.Host().Do([&] {
                for (size_t i = 0; i < ids.size(); ++i) {
                    auto holder = NetworkServer::Find(ids[i])->gameObject.Get<HeldItem>()->holder;
                    taken += holder && holder != holders[i] && !holder->GetPlayer()->IsOwner();
                    holders[i] = holder;
                }
            });
        }
        if (round == 1) { // one leaves with full hands, and comes back
            crew.Leave(crew[3]);
            crew.Join(badLine);
            crew.RunUntil([&] { return crew[3].InWorld(); }, 30);
        }
        crew.Run(4);
        std::string state = Describe(crew.Host(), ids);
        CHECK(state.find("LOST") == std::string::npos);
        CAPTURE(round);
        for (size_t i = 1; i < crew.Size(); ++i) {
            CAPTURE(i);
            CHECK(Describe(crew[i], ids) == state);
        }
    }
    CHECK(taken > 30);
}

TEST_CASE("over a slow connection, a press right after taking a tool counts, long or short") {
    PlayerCrew crew(1);
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.2});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    auto take = [&](const char* name) {
        uint32_t id = SpawnItems(host, 1, name)[0];
        crew.Run(1.5);
        Vector3 item = guest.Do([&] { return NetworkClient::Find(id)->transform.Position(); });
        guest.Stand(item + Vector3{0, 0, -1.2f}, item);
        crew.Run(1);
        guest.Tap(Key::E);
        crew.Run(0.1);
        CHECK(guest.Body()->GetItemHolder()->IsHoldingItem());
        CHECK_FALSE(guest.Do([&] { return NetworkClient::Find(id)->IsOwner(); }));
        return id;
    };
    uint32_t jackhammer = take("Prefabs/Tools/Jackhammer");
    guest.HoldButton();
    crew.Run(1);
    CHECK(host.Do([&] { return NetworkServer::Find(jackhammer)->gameObject.Get<PowerTool>()->IsRunning(); }));
    guest.HoldButton("leftButton", false);
    guest.Tap(Key::Digit2);
    crew.Run(1);
    uint32_t light = take("Prefabs/Tools/TestItem");
    guest.Click();
    crew.Run(1);
    CHECK(
        host.Do([&] { return NetworkServer::Find(light)->gameObject.Get<TestItem>()->EffectivelyActive(); }));
}

TEST_CASE("an item's switch obeys its holder at once over a slow connection, and all see it run down") {
    PlayerCrew crew(1);
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.2});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    uint32_t id = host.Do([&] {
        GameObject& item = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/TestItem"), {0, 1, -15}, {});
        NetworkServer::Spawn(item);
        host.Body(1)->gameObject.Get<NetworkItemSync>()->ServerGiveItem(item.Get<HeldItem>());
        return item.Get<HeldItem>()->NetId();
    });
    crew.Run(1);
    auto& own = *guest.Do([&] { return NetworkClient::Find(id)->gameObject.Get<TestItem>(); });
    auto& hosts = *host.Do([&] { return NetworkServer::Find(id)->gameObject.Get<TestItem>(); });
    guest.Click();
    crew.Frame(), crew.Frame();
    CHECK(own.EffectivelyActive());
    CHECK_FALSE(hosts.EffectivelyActive());
    crew.Run(0.5);
    CHECK(hosts.EffectivelyActive());
    crew.Run(11);
    for (TestItem* item : {&own, &hosts}) {
        CHECK_FALSE(item->EffectivelyActive());
        CHECK(item->Charge() == 0);
    }
    guest.Click(); // there is nothing left
    crew.Run(0.5);
    CHECK_FALSE(own.EffectivelyActive());
}
