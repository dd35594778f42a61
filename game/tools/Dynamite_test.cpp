// Dynamite, thrown from far away over a bad connection.
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/SphereCollider.h"
#include "engine/render/Camera.h"
#include "engine/render/Light.h"
#include "engine/render/Renderer.h"
#include "game/agitation/AgitationManager.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/deposits/FreedDeposit.h"
#include "game/deposits/TerrainDepositType.h"
#include "game/effects/testing/Flashes.h"
#include "game/events/heat/CreatureWarningDirector.h"
#include "game/facility/KillBox.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/testing/TakePicture.h"
#include "game/scaffold/ScaffoldBoltVisual.h"
#include "game/scaffold/ScaffoldManager.h"
#include "game/scaffold/ScaffoldSync.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/PeeledChunk.h"
#include "game/terrain/EggTerrain.h"
#include "game/tools/Bucket.h"
#include "game/tools/Dynamite.h"

#include <algorithm>
#include <doctest/doctest.h>

namespace {
struct Thrown {
    PlayerCrew crew{1};
    PlayingMember &host = crew.Host(), &thrower = crew.Join({.delay = 0.08, .loss = 0.05}),
                  &friendly = crew.Join();

    Thrown() { crew.AwaitWorlds(); }

    uint32_t Give() {
        uint32_t player = thrower.Body()->NetId();
        uint32_t id = host.Do([&] {
            GameObject& item = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Dynamite"), {0, 3, -14}, {});
            NetworkServer::Spawn(item);
            NetworkServer::Find(player)->gameObject.Get<NetworkItemSync>()->ServerGiveItem(
                item.Get<HeldItem>());
            return item.Get<HeldItem>()->NetId();
        });
        crew.Run(1);
        return id;
    }
    Vector3 Egg() { // where throwers in front of it aim
        return host.Do([] {
            RaycastHit hit;
            Physics::Raycast({0, 0.8f, -9}, {0, 0, 1}, hit, 9);
            return hit.point;
        });
    }
    static Dynamite* Find(PlayingMember& member, uint32_t id) {
        return member.Do([&]() -> Dynamite* {
            NetworkIdentity* identity = NetworkClient::Find(id);
            return identity ? identity->gameObject.Get<Dynamite>() : nullptr;
        });
    }
    void Throw(float seconds = 0.6f) {
        thrower.Hold(Key::Q);
        crew.Run(seconds);
        thrower.Release(Key::Q);
    }
};
}

TEST_CASE("thrown dynamite sticks to the egg, and its blast opens shell and flesh on every peer") {
    Thrown at;
    Vector3 target = at.Egg();
    at.thrower.Stand(target + Vector3{0.2f, -2.3f, -5}, target);
    at.friendly.Stand(target + Vector3{2, -2.3f, -2.5f}, target);
    at.crew.Run(1);
    uint32_t id = at.Give();
    at.thrower.LookAt(target);
    at.host.Do([&] { Thrown::Find(at.host, id)->Ignite(0); });
    at.crew.Run(0.5);
    TakePicture(at.crew, at.thrower, "dynamite-hand");
    at.Throw();
    const Transform& seen = Thrown::Find(at.friendly, id)->gameObject.GetInChildren<Renderer>()->transform;
    Vector3 last = seen.Position();
    float longest = 0;
    for (double end = at.crew.Now() + 1; at.crew.Now() < end; last = seen.Position()) {
        at.crew.Frame();
        longest = Max(longest, Distance(seen.Position(), last));
    }
    CHECK(longest < 0.5f); // it flies all the way
    for (PlayingMember* member : {&at.host, &at.thrower, &at.friendly}) {
        Dynamite* stick = Thrown::Find(*member, id);
        CHECK(stick->IsStuck());
        CHECK(Distance(stick->transform.Position(), Thrown::Find(at.host, id)->transform.Position()) <
              0.001f);
    }
    TakePicture(at.crew, at.friendly, "dynamite-stuck");
    at.crew.RunUntil([&] { return Thrown::Find(at.host, id)->HasExploded(); }, 5);
    for (int i = 0; i < 6; ++i) {
        at.crew.Run(0.1);
        TakePicture(at.crew, at.thrower, fmt::format("dynamite-blast-{}", i));
    }
    CHECK(at.friendly.Do([] { return Player::Local()->IsRagdolled(); }));
    CHECK(!at.thrower.Do([] { return Player::Local()->IsRagdolled(); }));
    at.crew.Run(3);
    TakePicture(at.crew, at.thrower, "dynamite-hole");
    auto chunks = [](PlayingMember& member) {
        return member.Do([] {
            std::vector<int> ids;
            GameObject::Find<EggShellManager>()->CollectActiveChunkIds(ids);
            return ids;
        });
    };
    CHECK(chunks(at.host) == chunks(at.thrower));
    CHECK(chunks(at.host).size() > 40);
    at.crew.Run(10);
    for (PlayingMember* member : {&at.host, &at.thrower, &at.friendly}) CHECK(!Thrown::Find(*member, id));
}

TEST_CASE("a blast lights sticks attached to the egg, and its shell is credited to the thrower") {
    Thrown at;
    at.host.BeginShift();
    Vector3 target = at.Egg();
    at.thrower.Stand(target + Vector3{0.2f, -2.3f, -5}, target);
    at.crew.Run(1);
    uint32_t sticks[2];
    for (uint32_t& stick : sticks) {
        stick = at.Give();
        at.thrower.LookAt(target + Vector3{&stick == sticks ? 0 : 0.8f, 0, 0});
        at.Throw();
        at.crew.Run(1);
        CHECK(Thrown::Find(at.host, stick)->IsStuck());
    }
    at.host.Do([&] { Thrown::Find(at.host, sticks[0])->Ignite(0); });
    at.crew.RunUntil([&] { return Thrown::Find(at.host, sticks[0])->HasExploded(); }, 6);
    CHECK(Thrown::Find(at.host, sticks[1])->IsLit());
    at.crew.Run(1);
    auto peeled = [&](PlayingMember& member) {
        uint64_t id = member.Player()->steamId;
        return at.host.Do([&] {
            return ShiftSummaryManager::Instance()->GetLifetimeWork(id)[size_t(WorkCategory::PeelShell)];
        });
    };
    CHECK(peeled(at.thrower) > 0);
    CHECK(peeled(at.host) == 0);
}

TEST_CASE("however many sticks go off, nobody sees more than three flashes a second") {
    Thrown at;
    PlayingMember* members[] = {&at.host, &at.thrower, &at.friendly};
    std::vector<float> seen[3];
    std::vector<Dynamite*> sticks;
    for (double end = at.crew.Now() + 8, next = 0; at.crew.Now() < end; at.crew.Frame()) {
        if (at.crew.Now() >= next && sticks.size() < 12) {
            next = at.crew.Now() + 0.15;
            at.host.Do([&] {
                Vector3 place{float(sticks.size()) - 6, 0.2f, -15};
                GameObject& stick = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Dynamite"), place, {});
                NetworkServer::Spawn(stick);
                sticks.push_back(stick.Get<Dynamite>());
                sticks.back()->Ignite(0);
            });
        }
        for (size_t i = 0; i < 3; ++i) {
            float light = 0;
            for (const Dynamite* stick : members[i]->Do([] { return GameObject::FindAll<Dynamite>(); }))
                if (const Light* fire = stick->gameObject.GetInChildren<Light>()) light += fire->intensity;
            seen[i].push_back(light);
        }
    }
    for (const std::vector<float>& light : seen) {
        CHECK(std::ranges::max(light) > 0);
        CHECK(MostFlashes(light, at.crew.frameSeconds) <= 3);
    }
}

TEST_CASE("shell from a blast stays for the crew, even if its thrower leaves while it is falling") {
    Thrown at;
    Vector3 target = at.Egg();
    at.thrower.Stand(target + Vector3{0.2f, -2.3f, -5}, target);
    at.crew.Run(1);
    uint32_t id = at.Give();
    at.thrower.LookAt(target);
    at.Throw();
    at.host.Do([&] { Thrown::Find(at.host, id)->Ignite(0); });
    auto falling = [&] { return at.host.Do([] { return GameObject::FindAll<PeeledChunk>(); }); };
    at.crew.RunUntil([&] { return falling().size() > 1; }, 8);
    std::vector<int> chunks;
    for (const PeeledChunk* piece : falling()) chunks.push_back(piece->ChunkId());
    at.crew.Leave(at.thrower);
    at.crew.RunUntil([&] { return falling().empty(); }, 40);
    at.crew.Run(0.5);

    ResourcePickup* piece = nullptr;
    for (PlayingMember* member : {&at.host, &at.friendly}) {
        std::vector<ResourcePickup*> lying = member->Do([] { return GameObject::FindAll<ResourcePickup>(); });
        for (int chunk : chunks) {
            auto found = std::ranges::find(lying, chunk, &ResourcePickup::SourceId);
            REQUIRE(found != lying.end());
            piece = *found;
        }
    }
    Bucket& bucket = *at.friendly.Do([] { return GameObject::FindAll<Bucket>().back(); });
    auto standAt = [&](const Component& thing) {
        Vector3 place = at.friendly.Do([&] { return thing.transform.Position(); });
        at.friendly.Stand(place + Vector3{0, 0, -1}, place);
        at.crew.Run(0.6);
    };
    standAt(bucket);
    at.friendly.Tap(Key::E);
    at.crew.Run(0.4);
    standAt(*piece);
    at.friendly.HoldButton();
    at.crew.Run(2);
    CHECK(bucket.LockedType() == ResourceType::EggShell);
}

TEST_CASE("dynamite sticks where its thrower is looking, near and far, above and below") {
    Thrown at;
    at.thrower.Stand({0, 0, -15}, {0, 1.6f, -12});
    at.crew.Run(1);
    const Vector3 eye = at.thrower.Do([] { return Camera::Viewer()->transform.Position(); });
    for (Vector3 way : {Vector3{0, 0.7f, 0.8f}, Vector3{0, -0.3f, 2.5f}, Vector3{1, 0.5f, 6},
                        Vector3{0, 3, 0.6f}, Vector3{0.5f, -1.3f, 1.5f}}) {
        CAPTURE(way.y);
        CAPTURE(way.z);
        std::vector<Ref<GameObject>> boards;
        for (PlayingMember* member : {&at.host, &at.thrower})
            member->Do([&] {
                GameObject& board = GameObject::Create("Board");
                board.transform.SetPose(eye + way, Quaternion::LookRotation(way));
                board.Add<BoxCollider>().SetBox({0, 0, 0.1f}, {2, 2, 0.2f});
                boards.emplace_back(board);
            });
        at.thrower.Stand({0, 0, -15}, eye + way);
        uint32_t id = at.Give();
        at.Throw(0.8f);
        at.crew.Run(1.5);
        Dynamite* stick = Thrown::Find(at.thrower, id);
        CHECK((stick->IsStuck() || stick->HasExploded())); // one in a hundred
        CHECK(Distance(stick->transform.Position(), eye + way) < 0.2f);
        at.host.Do([&] { Destroy(*boards[0]); });
        at.thrower.Do([&] { Destroy(*boards[1]); });
        at.host.Do([&] { Destroy(Thrown::Find(at.host, id)->gameObject); });
        at.crew.RunUntil([&] { return !at.thrower.Do([] { return Player::Local()->IsRagdolled(); }); }, 10);
    }
}

TEST_CASE("hands prefer a burning stick to everything next to it, and let go of a tool for it") {
    Thrown at;
    at.thrower.Stand({0, 0, -15}, {0, 0, -14});
    at.Give();
    at.thrower.Tap(Key::Digit2);
    at.crew.Run(0.5);
    at.Give(); // now both hands and pockets are full
    auto put = [&](const char* thing, Vector3 place) {
        return at.host.Do([&] {
            GameObject& item =
                Instantiate(*Assets::LoadTemplate(std::string("Prefabs/Tools/") + thing), place, {});
            NetworkServer::Spawn(item);
            return item.Get<HeldItem>()->NetId();
        });
    };
    uint32_t stick = put("Dynamite", {0.15f, 0.2f, -14}), lamp = put("Flashlight", {-0.1f, 0.2f, -14});
    at.crew.Run(2);
    at.host.Do([&] { Thrown::Find(at.host, stick)->Ignite(0); });
    at.thrower.LookAt(at.host.Do([&] { return NetworkServer::Find(lamp)->transform.Position(); }));
    at.crew.Run(0.6);
    at.thrower.Tap(Key::E);
    at.crew.Run(0.4);
    CHECK(at.thrower.Body()->GetItemHolder()->CurrentItem() == Thrown::Find(at.thrower, stick));
}

TEST_CASE("dynamite rides on the back of the player it hit, and comes off when somebody takes it") {
    Thrown at;
    at.host.Stand({1, 0, -14.6f}, {9, 1.5f, -14.6f});
    at.thrower.Stand({-3, 0, -14.6f}, {1, 1.2f, -14.6f});
    at.friendly.Stand({-0.6f, 0, -16.3f}, {1, 1.2f, -14.6f});
    at.crew.Run(1);
    uint32_t id = at.Give();
    at.thrower.LookAt({1, 1.1f, -14.6f});
    at.Throw();
    at.crew.Run(1.2);
    TakePicture(at.crew, at.friendly, "dynamite-body");
    TakePicture(at.crew, at.thrower, "dynamite-body-thrower");
    auto fromHost = [&](PlayingMember& member) {
        Vector3 body = member.Body(0)->WorldPosition();
        return Thrown::Find(member, id)->transform.Position() - body;
    };
    Vector3 before = fromHost(at.thrower);
    CHECK(before.y > 0.5f);
    CHECK(Vector2{before.x, before.z}.Length() < 0.28f); // on the coat, not on the capsule around it
    CHECK(Thrown::Find(at.thrower, id)->IsStuck());
    at.host.Hold(Key::W);
    at.crew.Run(1);
    at.host.Release(Key::W);
    at.crew.Run(1);
    TakePicture(at.crew, at.friendly, "dynamite-body-walked");
    for (PlayingMember* member : {&at.host, &at.thrower, &at.friendly})
        CHECK(Distance(fromHost(*member), before) < 0.3f);

    at.friendly.Do([&] {
        Player::Local()->GetItemHolder()->PickUp(*Thrown::Find(at.friendly, id));
        Player::Local()->gameObject.Get<NetworkItemSync>()->RequestPickUp(*Thrown::Find(at.friendly, id));
    });
    at.crew.Run(0.5);
    for (PlayingMember* member : {&at.host, &at.thrower, &at.friendly}) {
        CHECK(!Thrown::Find(*member, id)->IsStuck());
        CHECK(Thrown::Find(*member, id)->holder);
    }

    // Players who keep holding it regret it.
    at.host.Do([&] { Thrown::Find(at.host, id)->Ignite(0); });
    at.crew.RunUntil([&] { return Thrown::Find(at.thrower, id)->HasExploded(); }, 7);
    at.crew.Run(0.3);
    CHECK(at.friendly.Do([] { return Player::Local()->IsRagdolled(); }));
    for (PlayingMember* member : {&at.host, &at.thrower, &at.friendly})
        CHECK(!Thrown::Find(*member, id)->holder);
}

TEST_CASE("saved dynamite still sticks to its wall, falls with it, loosens bolts, and lights the next") {
    PlayerCrew crew(1);
    auto& host = crew.Host();
    auto make = [&](Vector3 place) {
        return host.Do([&] {
            GameObject& item = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Dynamite"), place, {});
            NetworkServer::Spawn(item);
            return Ref(*item.Get<Dynamite>());
        });
    };
    Vector3 pole = host.Do([] {
        CHECK(GameObject::Find<ScaffoldSync>()->ServerPlacePreBuilt(PieceType::Pole, {11, 0, 7}, 0, nullptr));
        return ScaffoldManager::Instance()->Grid().CellToWorld({11, 0, 7});
    });
    Vector3 place = pole + Vector3{0, 2, -0.5f}, onWall = place + Vector3{0, 0, 0.05f};
    GameObject& wall = host.Do([&] {
        GameObject& made = GameObject::Create("Wall");
        made.transform.SetPosition(onWall);
        made.Add<BoxCollider>().SetBox({0, 0, 0.1f}, {2, 2, 0.2f});
        return std::ref(made);
    });
    Ref<Dynamite> stick = make(place), other = make(pole + Vector3{2, 0.2f, 0}), lost = make({5000, 0, 0});
    std::string contact = fmt::format("{},{},{}", onWall.x, onWall.y, onWall.z);
    HeldItem::SaveData saved = host.Do([&] {
        stick->ApplyItemSaveData({{"stuck", "1"}, {"stuckContact", contact}});
        return stick->GetItemSaveData();
    });
    host.Do([&] { lost->ApplyItemSaveData(saved); }); // as a modified program can make it stick
    CHECK(saved["stuck"] == "1");
    CHECK(saved["stuckContact"] == contact);
    crew.Run(11);
    CHECK(Distance(stick->transform.Position(), place) < 0.001f);
    Vector3 respawn;
    Quaternion turn;
    host.Do([&] { KillBox::Instance()->TryGetItemRespawn(respawn, turn); });
    CHECK(Distance(lost->transform.Position(), respawn) < 2);
    host.Do([&] { Destroy(wall); });
    crew.Run(1.5);
    CHECK(!stick->IsStuck());
    CHECK(stick->transform.Position().y < pole.y + 0.5f);

    const ScaffoldBoltVisual* bolt = host.Do([] { return ScaffoldBoltVisual::Active().back(); });
    CHECK(bolt->Tightness() == 1);
    host.Do([&] { stick->Ignite(0); });
    crew.RunUntil([&] { return stick->HasExploded(); }, 6);
    CHECK(bolt->Tightness() < 0.8f);
    CHECK(other->IsLit());
    CHECK(!stick->SavePersisted());
    crew.RunUntil([&] { return other->HasExploded(); }, 6);
}

TEST_CASE("in a heap of a thousand pieces dynamite still finds what it breaks and lights") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    constexpr Vector3 place{-11, 0.3f, -15};
    Ref<FreedDeposit> geode;
    Ref<Dynamite> stick, other;
    host.Do([&] {
        auto& manager = *ResourcePickupManager::Instance();
        for (int i = 0; i < 1500; ++i) {
            GameObject& object = GameObject::Create("Piece");
            object.SetLayer(Layers::Number("Debris"));
            object.transform.SetPosition(
                place + Vector3{0.09f * float(i % 40) - 1.8f, 0.02f, 0.09f * float(i / 40) - 1.8f});
            object.Add<SphereCollider>().SetSphere({}, 0.05f);
            manager.Register(manager.NextId(), object.Add<ResourcePickup>(), ResourceType::EggTissue, -1);
        }
        auto spawn = [&](Vector3 at) {
            GameObject& object = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Dynamite"), at, {});
            NetworkServer::Spawn(object);
            return object.Get<Dynamite>();
        };
        stick = spawn(place);
        other = spawn(place + Vector3{1.5f, 0, 0.4f});
        geode = FreedDeposit::ServerSpawnLoose(Assets::Load<TerrainDepositType>("Deposits/Geode").get(),
                                               place + Vector3{-0.8f, 0.2f, 0}, {}, {}, 0);
    });
    crew.Run(0.5);
    host.Do([&] { stick->Ignite(0); });
    crew.Run(5.4);
    CHECK(other->IsLit());
    CHECK(!geode);
}

TEST_CASE("a stick at the egg's shell agitates the egg, but leaves time to calm it") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.BeginShift();
    crew.Run(5);
    auto blast = [&] {
        Ref<Dynamite> stick;
        host.Do([&] {
            RaycastHit hit;
            REQUIRE(Physics::Raycast({0, 1.5f, -9}, {0, 0, 1}, hit, 12));
            GameObject& object = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Dynamite"),
                                             hit.point - Vector3(0, 0, 0.2f), {});
            NetworkServer::Spawn(object);
            object.Get<Rigidbody>()->SetKinematic(true); // as if it were stuck there
            stick = object.Get<Dynamite>();
            stick->Ignite(0);
        });
        crew.RunUntil([&] { return stick->HasExploded(); }, 8);
        crew.Run(3);
        return host.Do(&AgitationManager::Agitation01);
    };
    float first = blast();
    CHECK(first > 0.1f);
    CHECK(first < 0.5f);
    float third = (blast(), blast());
    CHECK(third > 0.5f);
    CHECK(third < 0.9f);
    CHECK(host.Do([] { return CreatureWarningDirector::Instance()->WarningActive(); }));
}
