// The crew's daily bread: dig, fill a bucket, and sell it.
#include "game/tools/Bucket.h"

#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/physics/BoxCollider.h"
#include "game/machines/DepositMachine.h"
#include "game/notices/Tips.h"
#include "game/notices/testing/Told.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/testing/TakePicture.h"
#include "game/tools/Shovel.h"
#include "game/tools/testing/AtTheEgg.h"

#include <doctest/doctest.h>

TEST_CASE("a crew member digs, fills a bucket, sells it, and everybody sees the money" *
          doctest::test_suite("carried")) {
    PlayerCrew crew(1);
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    auto take = [&](const HeldItem& tool) {
        Vector3 place = guest.Do([&] { return tool.transform.Position(); });
        guest.Stand(place + Vector3{0, 0, -1}, place);
        crew.Run(0.6);
        guest.Tap(Key::E);
        crew.Run(0.4);
    };
    auto pieces = [&](PlayingMember& member, ResourceType type) {
        return member.Do([&] {
            std::vector<ResourcePickup*> found = GameObject::FindAll<ResourcePickup>();
            std::erase_if(found, [&](ResourcePickup* piece) { return piece->Id < 0 || piece->Type != type; });
            return found;
        });
    };

    for (PlayingMember* member : {&host, &guest}) // so that a few pieces fill the bucket
        member->Do([] { ResourcePickupManager::Instance()->fleshVolumeToUnits = 150; });
    Vector3 egg = OpenTheEgg(crew, host);
    take(*guest.Do([] { return GameObject::FindAll<Shovel>().back(); }));
    guest.Stand(egg + Vector3{0.1f, -2.3f, -1.5f}, egg);
    crew.Run(0.6);
    auto dug = [&] { return pieces(guest, ResourceType::EggTissue); };
    guest.HoldButton();
    crew.RunUntil([&] { return dug().size() >= 3; }, 20);
    guest.HoldButton("leftButton", false);

    guest.Tap(Key::Digit2);
    Bucket& bucket = *guest.Do([] { return GameObject::FindAll<Bucket>().back(); });
    take(bucket);
    Vector3 flesh = guest.Do([&] { return dug()[0]->transform.Position(); });
    guest.Stand(flesh + Vector3{0.2f, 0, -1.2f}, flesh);
    host.Stand(flesh + Vector3{-1.2f, 0, -2.2f}, flesh + Vector3{0, 0.8f, -1});
    crew.Run(0.6);
    guest.HoldButton();
    crew.Run(0.3);
    TakePicture(crew, guest, "bucket-flight");
    TakePicture(crew, host, "bucket-flight-friend");
    crew.Run(2);
    guest.HoldButton("leftButton", false);
    TakePicture(crew, guest, "bucket-full");
    CHECK(bucket.CurrentUnits() == 10);
    CHECK(bucket.LockedType() == ResourceType::EggTissue);
    CHECK(dug().size() == pieces(host, ResourceType::EggTissue).size());

    auto at = [&](Vector3 place) {
        return guest.Do([&] { return GameObject::Find<DepositMachine>()->transform.ToWorldPoint(place); });
    };
    guest.Stand(at({-0.74f, 0, 2.3f}), at({-0.74f, 1.17f, 1.57f}));
    crew.Run(0.6);
    guest.Tap(Key::E); // the badge
    crew.Run(0.7);
    guest.Stand(at({1.9f, 0, 2}), at({1.9f, 0.9f, 0.62f}));
    crew.Run(0.6);
    TakePicture(crew, guest, "bucket-sell");
    guest.Tap(Key::Q);
    auto balance = [&](PlayingMember& member) {
        return member.Do(
            [] { return GameManager::Instance()->GetPlayerControllerFromIndex(1)->balanceCents.Get(); });
    };
    crew.RunUntil([&] { return balance(guest) == 2000 + 1500; }, 15);
    CHECK(balance(host) == balance(guest));
    CHECK(bucket.CurrentUnits() == 0);
    CHECK(!bucket.LockedType());
}

TEST_CASE("players holding a bucket are told to take sweets by hand") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.AwaitWorlds();
    constexpr Vector3 Place{0, 0.2f, -15};
    host.Do([&] {
        NetworkServer::Spawn(Instantiate(*Assets::LoadTemplate("Prefabs/Treats/Toffee"), Place, {}));
        host.Body()->gameObject.Get<NetworkItemSync>()->ServerGiveItem(GameObject::Find<Bucket>());
    });
    for (float away : {1.2f, 2.8f}) { // even where only the bucket would reach
        host.Stand(Place + Vector3{0, -0.1f, -away}, Place);
        crew.Run(1);
        host.Click();
        crew.Run(0.5);
        CHECK(LastTip(host) == "Tip_BucketNotThat");
        crew.Run(2 * double(host.Do(&Tips::DisplaySeconds))); // until the tip can be repeated
    }
}

TEST_CASE("a bucket takes what its holder sees, and nothing from behind shell") {
    AtTheEgg<Bucket> at("Bucket");
    auto reaches = [&](Vector3 place) {
        GameObject& piece = at.worker.Do([&]() -> GameObject& {
            GameObject& made = GameObject::Create("piece");
            made.SetLayer(Layers::Number("Debris"));
            made.transform.SetPosition(at.target + place);
            made.Add<BoxCollider>().SetBox({}, Vector3(0.2f, 0.2f, 0.2f));
            auto& pickup = made.Add<ResourcePickup>();
            ResourcePickupManager::Instance()->Register(99, pickup, ResourceType::EggShell, 0);
            return made;
        });
        at.crew.Run(0.1);
        return at.worker.Do([&] {
            bool found = at.Tool(at.worker).HasActionTarget();
            ResourcePickupManager::Instance()->Untrack(99);
            Destroy(piece);
            return found;
        });
    };
    CHECK(reaches({0, 0, -0.3f}));
    CHECK(reaches({0.6f, -0.3f, -0.3f}));
    CHECK_FALSE(reaches({0, 0, 0.5f}));
    CHECK_FALSE(reaches({0.6f, -0.3f, 0.7f}));
}

TEST_CASE("a bucket holds one resource up to the brim, and so does a saved one") {
    PlayerCrew crew(1);
    crew.Host().Do([] {
        std::vector<Bucket*> buckets = GameObject::FindAll<Bucket>();
        Bucket &bucket = *buckets[0], &loaded = *buckets[1];
        auto take = [&](ResourceType type, int units) {
            static int id = 1000;
            auto& piece = GameObject::Create("piece").Add<ResourcePickup>();
            piece.Units = units;
            ResourcePickupManager::Instance()->Register(++id, piece, type, 0);
            return bucket.ServerCollectPickup(id);
        };
        CHECK(bucket.GetItemSaveData().empty());
        auto empty = bucket.GetIcon();
        CHECK(take(ResourceType::EggGold, 7));
        auto partly = bucket.GetIcon();
        CHECK_FALSE(take(ResourceType::EggBone, 1));
        CHECK_FALSE(bucket.ServerCollectPickup(-1));
        CHECK(take(ResourceType::EggGold, 7)); // the rest is lost
        CHECK_FALSE(take(ResourceType::EggGold, 1));
        CHECK(bucket.GetGoods().units == 10);
        CHECK(std::set{empty, partly, bucket.GetIcon()}.size() == 3); // the hotbar can tell them apart

        bucket.ServerSpendUnits(4);
        loaded.ApplyItemSaveData(bucket.GetItemSaveData());
        CHECK(loaded.CurrentUnits() == 6);
        CHECK(loaded.LockedType() == ResourceType::EggGold);
        bucket.ServerSpendUnits(9);
        CHECK(bucket.CurrentUnits() == 0);
        CHECK_FALSE(take(ResourceType::EggBone, 1)); // it still smells of gold
        bucket.OnMachineProcess();
        CHECK(take(ResourceType::EggBone, 1));
        loaded.ApplyItemSaveData({{"hasType", "True"}, {"lockedType", "99"}, {"units", "5"}});
        CHECK(loaded.CurrentUnits() == 0);
        loaded.ApplyItemSaveData({{"hasType", "True"}, {"lockedType", "1"}, {"units", "999"}});
        CHECK(loaded.CurrentUnits() == 10);
    });
}
