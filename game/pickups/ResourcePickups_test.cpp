// Pieces on their way to the floor, and as pickups with the same ids on every peer.
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/BoxCollider.h"
#include "game/effects/LyingShadow.h"
#include "game/pickups/GenericPickup.h"
#include "game/pickups/PickupSettler.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/player/testing/PlayerCrew.h"
#include "game/shell/EggShellSync.h"
#include "game/terrain/EggTerrainSync.h"

#include <doctest/doctest.h>

namespace {

constexpr Vector3 Floor{200, 0, 200}; // far from everything else

// The instance is looked up inside Do, so each member yields its own manager.
ResourcePickupManager& Pickups(PlayingMember& member) {
    return member.Do([]() -> ResourcePickupManager& { return *ResourcePickupManager::Instance(); });
}

// Where the pickup is on that peer; far below if it has none.
Vector3 PlaceOf(PlayingMember& member, int id) {
    return member.Do([&] {
        ResourcePickup* pickup = ResourcePickupManager::Instance()->GetPickup(id);
        return pickup ? pickup->transform.Position() : Vector3{0, -1000, 0};
    });
}

// The top of the slab is at the given height, since the box reaches from 0.2 below its origin up
// to it. It measures 10 by 10 m.
GameObject& Lay(PlayingMember& host, const char* name, float height) {
    return host.Do([&]() -> GameObject& {
        GameObject& slab = GameObject::Create(name);
        slab.transform.SetPosition(Floor + Vector3{0, height, 0});
        slab.Add<BoxCollider>().SetBox({0, -0.1f, 0}, {10, 0.2f, 10});
        return slab;
    });
}

// Drops crystals in rows of six, 0.8 m apart. The floor is made on the first call, and later calls
// reuse it.
void DropCrystals(PlayingMember& host, int count, float height = 0.5f) {
    host.Do([&] {
        if (!GameObject::FindByName("floor")) Lay(host, "floor", 0);
        const GameObject* crystal = Assets::LoadTemplate("Prefabs/Pickups/Crystal");
        for (int i = 0; i < count; ++i) {
            Vector3 place = Floor + Vector3{float(i % 6) * 0.8f - 2, height, float(i / 6) * 0.8f - 2};
            GenericPickup::ServerSpawn(crystal, place, {}, {0, 0, 2}, 0.5f);
        }
    });
}
}

TEST_CASE("pieces come to rest as the same pickups for everyone, even for players who join later") {
    PlayerCrew crew(1);
    // Delay and loss make sure that agreement between peers does not depend on a perfect
    // connection.
    PlayingMember& guest = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    auto countShadows = [&] { return guest.Do([] { return GameObject::FindAll<LyingShadow>().size(); }); };
    // Shadows that the world has anyway are counted first and taken off below.
    size_t others = countShadows();
    DropCrystals(crew.Host(), 12);
    crew.Run(0.5);
    CHECK(countShadows() == others + 12); // they have theirs on the way
    // Four seconds after the drop the pieces lie still. The same count as in flight means that
    // none lost its shadow or got a second one when it became a pickup.
    crew.Run(3.5);
    CHECK(countShadows() == others + 12);
    ResourcePickupManager& pickups = Pickups(crew.Host());
    crew.Host().Do([&] {
        // Gathered: by a bucket, which takes the object over, and by nobody.
        CHECK(pickups.Claim(3) == 5);
        // A pickup can be taken once. The second attempt yields -1 and no units, and Collect
        // likewise reports false.
        CHECK(pickups.Claim(3) == -1);
        CHECK(pickups.Collect(4));
        CHECK_FALSE(pickups.Collect(4));
    });
    // The guest is made to let go of 3 by hand. Nothing of the kind is done for 4, yet the loop
    // below expects it to be gone there too.
    guest.Do([&] { ResourcePickupManager::Instance()->Untrack(3); });
    // This player missed the fall and the gathering and knows the pickups just from what is sent
    // on joining.
    PlayingMember& late = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.RunUntil([&] { return late.InWorld(); }, 30);
    crew.Run(1);
    for (int id = 0; id < 12; ++id) {
        Vector3 place = PlaceOf(crew.Host(), id);
        // PlaceOf puts missing pickups at -1000, so a height above -100 means that it exists.
        // Peers that both lack it agree as well.
        CHECK((place.y > -100) == (id != 3 && id != 4));
        // The guest followed the fall and may differ by a hair. The late player was sent the final
        // position and must match it exactly.
        CHECK(Distance(PlaceOf(guest, id), place) < 0.0001f);
        CHECK(PlaceOf(late, id) == place);
    }
    late.Do([&] {
        ResourcePickup& piece = *ResourcePickupManager::Instance()->GetPickup(0);
        CHECK(piece.Units == 5);
        CHECK(piece.Type == ResourceType::EggChalaziteCrystal);
        CHECK(piece.transform.LocalScale() == Vector3::One() * piece.Scale);
        // With a scale of 1 the check before this one would pass even if the scale were never
        // sent.
        CHECK(piece.Scale != 1);
    });
}

TEST_CASE("pieces find their way up and out of a hole in the egg") {
    PlayerCrew crew(1);
    EggTerrainSync& egg =
        crew.Host().Do([]() -> EggTerrainSync& { return *GameObject::Find<EggTerrainSync>(); });
    // The egg has to be done with its own work before it is carved.
    crew.RunUntil([&] { return crew.Host().Do([&] { return !egg.ServerWorldBusy(); }); }, 20);
    crew.Host().Do([&] {
        // With the shell gone, none of it can cover the mouth of the hole.
        Destroy(GameObject::Find<EggShellSync>()->gameObject);
        // The hole climbs 1.4 m over 3.6 m on its way out, so pieces at its inner end have to move
        // uphill to leave the egg.
        Vector3 end{2.9f, -0.9f, 0}, mouth{6.5f, 0.5f, 0};
        CarvePrimitive hole{CarvePrimitiveType::Capsule,
                            (end + mouth) / 2,
                            Quaternion::FromToRotation(Vector3::Up(), mouth - end),
                            {0.6f, Distance(end, mouth), 0}};
        egg.ServerCarve({hole}, 1);
    });
    EggDrainField& drain = crew.Host().Do([]() -> EggDrainField& { return *EggTerrainSync::Drain(); });
    // The pieces wait for a drain field that is finished after the carving, because an earlier one
    // does not know the hole.
    int builds = drain.BuildsCompleted();
    crew.RunUntil([&] { return drain.BuildsCompleted() > builds; }, 20);
    crew.Host().Do([&] {
        // Two rows of four inside the hole, without any speed of their own, so nothing but the way
        // out found for them can move them.
        for (int i = 0; i < 8; ++i)
            GenericPickup::ServerSpawn(
                Assets::LoadTemplate("Prefabs/Pickups/Crystal"),
                egg.transform.ToWorldPoint({3.4f + float(i % 4) * 0.3f, -0.5f + float(i / 4) * 0.3f, 0}), {},
                {}, 0);
    });
    crew.Run(20);
    for (int id = 0; id < 8; ++id) {
        Vector3 place = PlaceOf(crew.Host(), id);
        CHECK(crew.Host().Do([&] { return !drain.IsInsideEggShape(place); }));
    }
}

TEST_CASE("the nearest pickup is found, with as few calls to the filter as possible") {
    PlayerCrew crew(1);
    crew.Host().Do([] {
        ResourcePickupManager& manager = *ResourcePickupManager::Instance();
        // Ids 0 and 1 are at x 0, 2 and 3 at 1, 4 and 5 at 2, 6 and 7 at 3. The first four are
        // bone, the others gold.
        for (int id = 0; id < 8; ++id) {
            auto& pickup = GameObject::Create("piece").Add<ResourcePickup>();
            pickup.transform.SetPosition({float(id / 2), 50, 0}); // two at each place
            manager.Register(id, pickup, id < 4 ? ResourceType::EggBone : ResourceType::EggGold, 0);
        }
        auto nearest = [&](float radius, std::optional<ResourceType> type,
                           const ResourcePickupManager::Filter& accept = nullptr) {
            ResourcePickup* found = manager.ServerFindNearest({0, 50, 0}, radius, type, accept);
            return found ? found->Id : -1;
        };
        CHECK(nearest(10, {}) == 1); // the later of two
        // The nearest gold is exactly 2 away, so the radius includes its edge, and 1.99 finds
        // nothing.
        CHECK(nearest(2, ResourceType::EggGold) == 5);
        CHECK(nearest(1.99f, ResourceType::EggGold) == -1);
        int asked = 0;
        CHECK(nearest(10, {},
                      [&](ResourcePickup& pickup) { return ++asked, pickup.Id < 3 && pickup.Id > 1; }) == 2);
        // Asked in the order 1, 0, 3, 2: nearest first, and the later of two first. The search
        // ends at the first one accepted, so 4 to 7 are not asked about.
        CHECK(asked == 4);
        // A filter can take the pickup that it is asked about, and run a search itself.
        auto take = [&](ResourcePickup& pickup) {
            return manager.Collect(pickup.Id) && nearest(10, {}) == 9;
        };
        // No pickup has id 9, so take refuses each one after collecting it. The search has to
        // carry on through a list that shrinks under it, and at its end none is left.
        CHECK(nearest(10, {}, take) == -1);
        CHECK(nearest(10, {}) == -1);

        manager.shellAreaToUnits = 50;
        // The areas give 2.5 and 3.5 units. Rounding halves up would make 3 of the first, and
        // rounding them down would make 3 of the second.
        CHECK(manager.AreaToUnits(0.05f) == 2); // half to even
        CHECK(manager.AreaToUnits(0.07f) == 4);
        // Even a senseless volume is worth one unit.
        CHECK(manager.VolumeToUnits(-1) == 1);
    });
}

TEST_CASE("pickups that lose what they rest on fall, the lowest first, and keep their ids") {
    PlayerCrew crew(1);
    PlayingMember& guest = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    GameObject& table = Lay(crew.Host(), "table", 1);
    DropCrystals(crew.Host(), 30, 1.3f);
    crew.Run(4);
    // If a crystal had missed the table, the counts below would mean nothing, so the test stops
    // here.
    for (int id = 0; id < 30; ++id) REQUIRE(PlaceOf(crew.Host(), id).y > 1);

    // Both searches run before the next frame and cover all 30 pickups. The second one must not
    // start another settler for a piece that already has one.
    size_t falling = crew.Host().Do([&] {
        Destroy(table);
        Pickups(crew.Host()).UnsupportPickupsInBox(Floor + Vector3{0, 1, 0}, {4, 0.3f, 4}, {});
        Pickups(crew.Host()).UnsupportPickupsNear(Floor + Vector3{0, 1, 0}, 8);
        return GameObject::FindAll<PickupSettler>().size();
    });
    // Though 30 lost their support, 20 fall at a time and the other 10 wait for a free settler.
    CHECK(falling == 20);
    crew.Run(0.6);
    int seen = 0; // by the guest
    for (int id = 0; id < 30; ++id) seen += PlaceOf(guest, id).y < 1;
    // The ten that wait still hang at the height of the table, and the guest sees the same.
    CHECK(seen == 20);
    crew.Host().Do([&] { CHECK(Pickups(crew.Host()).Claim(1) == 5); }); // taken in mid-air
    // Long enough for the first batch to land and for the waiting ones to follow it down.
    crew.Run(5);
    for (int id = 0; id < 30; ++id) {
        if (id == 1) continue;
        Vector3 place = PlaceOf(crew.Host(), id);
        CHECK(place.y < 0.9f); // some on others
        CHECK(place.y > 0);
        CHECK(Distance(PlaceOf(guest, id), place) < 0.0001f);
    }
    // The settler of the piece that was claimed in mid-air must be gone too.
    CHECK(crew.Host().Do([] { return GameObject::FindAll<PickupSettler>().size(); }) == 0);
}

TEST_CASE("a saved world's pickups come back to everyone") {
    PlayerCrew crew(2);
    DropCrystals(crew.Host(), 3);
    crew.Run(3);
    ResourcePickupManager& pickups = Pickups(crew.Host());
    std::string saved = crew.Host().Do([&] { return ToJson(pickups.GetSaveData()); });
    Vector3 place = PlaceOf(crew.Host(), 2);
    // The world now moves on from the save: 2 is taken, and three new pieces come in after it.
    // Loading has to undo both.
    crew.Host().Do([&] { pickups.Collect(2); });
    DropCrystals(crew.Host(), 3);
    crew.Run(3);

    auto data = FromJson<ResourcePickupSaveData>(saved);
    CHECK(data.nextId == 3);
    data.nextId = 1; // as a damaged save might have it
    crew.Host().Do([&] {
        // The order matters. Everyone clears first, then the host loads, and as loading sends
        // nothing, each client is then sent the pickups. For the host's own connection
        // SyncToClient does nothing.
        pickups.BroadcastReset();
        pickups.LoadSaveData(data);
        for (Connection* client : NetworkServer::Connections()) pickups.SyncToClient(*client);
    });
    crew.Run(0.5);
    for (PlayingMember* member : {&crew.Host(), &crew[1]}) {
        CHECK(PlaceOf(*member, 2) == place);
        // Pickup 3 came after the save, so it must have vanished on both peers.
        CHECK(PlaceOf(*member, 3).y < -100);
    }
    // The highest id loaded is 2, so the next is 3 in spite of the damaged value.
    CHECK(crew.Host().Do([&] { return pickups.NextId(); }) == 3);
}

TEST_CASE("damaged geometry of shell pieces costs only itself and what follows it") {
    ResourcePickupSaveData data;
    // Pieces of 3 and 5 cells make flat lists of 8. The fourth decimal of the scar is lost in
    // thousandths.
    data.AddGeometry(7, {1, {1, 2, 3}, {4, 5, 6}, 0.2344f});
    data.AddGeometry(9, {2, {10, 20, 30, 40, 50}, {1, 1, 1, 1, 1}, 0});
    auto geometries = data.Geometries();
    CHECK(geometries[7].scar == 0.234f);
    CHECK(geometries[9].cellKeys == std::vector{10, 20, 30, 40, 50});

    auto countOf = [&](auto damage) {
        // Each kind of damage is done to a fresh copy, so they do not add up.
        ResourcePickupSaveData damaged = data;
        damage(damaged);
        return damaged.Geometries().Size();
    };
    // After the first piece 5 cells remain, so a count of 6 does not fit, and the first piece
    // alone survives.
    CHECK(countOf([](auto& d) { d.shellGeoCellCount[1] = 6; }) == 1);
    CHECK(countOf([](auto& d) { d.shellGeoCellCount[1] = -1; }) == 1);
    // Here the very first count exceeds the 8 cells, so nothing can be read.
    CHECK(countOf([](auto& d) { d.shellGeoCellCount = {INT32_MAX, INT32_MAX}; }) == 0);
    CHECK(countOf([](auto& d) { d.shellGeoSplitDepth.pop_back(); }) == 1);
    // With 3 paths left, the shorter list sets the limit. The first piece just fits, and nothing
    // remains for the second.
    CHECK(countOf([](auto& d) { d.shellGeoCellPath.resize(3); }) == 1);
    // Scars can be missing altogether, and both pieces are still read.
    CHECK(countOf([](auto& d) { d.shellGeoScar.clear(); }) == 2);
}
