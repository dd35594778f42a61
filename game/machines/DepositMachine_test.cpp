// Selling at the deposit machine. With EGGSHIFT_PICTURES=FOLDER, pictures are saved there.
#include "game/machines/DepositMachine.h"

#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/render/MeshRenderer.h"
#include "engine/ui/canvas/UiText.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/economy/FinanceManager.h"
#include "game/facility/BadgeReader.h"
#include "game/notices/testing/Told.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/testing/TakePicture.h"
#include "game/save/testing/KeptWorld.h"
#include "game/words/LocalizedText.h"

#include <doctest/doctest.h>

namespace {

class Pail : public HeldItem, public IDepositable {
    COMPONENT(Pail, HeldItem);

public:
    DepositedGoods goods;
    DepositedGoods GetGoods() const override { return goods; }
    void OnMachineProcess() override { goods = {}; }
    std::string EnterFlapState() const override { return "Bucket_Enter"; }
    std::string ExitFlapState() const override { return "Bucket_Exit"; }
};
COMPONENT_CLASS(Pail) {}

class Seller : public PlayingMember {
public:
    using PlayingMember::PlayingMember;

    DepositMachine& Machine() { return *GameObject::Find<DepositMachine>(); }
    BadgeReader& Reader() { return *Machine().gameObject.GetInChildren<BadgeReader>(); }

    // Onto the belt, as if dropped there.
    Pail& Put(std::optional<ResourceType> type, int units) {
        return Do([&]() -> Pail& {
            GameObject& object = GameObject::Create("pail");
            object.SetLayer(Layers::Number("Items"));
            Vector3 belt = Machine().transform.ToWorldPoint({1.7f, 0.75f, 0.62f});
            object.transform.SetPosition(belt);
            object.Add<BoxCollider>().SetBox({0, 0.16f, 0}, {0.3f, 0.32f, 0.3f});
            object.Add<MeshRenderer>().mesh =
                LoadAsset(Json::Parse(R"({"cylinder": [0.16, 0.32], "color": "steel"})"),
                          static_cast<const Mesh*>(nullptr));
            object.Add<Rigidbody>();
            Pail& pail = object.Add<Pail>();
            pail.goods = {type, units, float(units) / 10};
            object.Add<NetworkIdentity>(); // it looks for existing components
            NetworkServer::Spawn(object);
            return pail;
        });
    }
    std::string Shown(const char* part) {
        return Do([&] { return *Machine().transform.FindChild(part)->gameObject.Get<UiText>()->text; });
    }
};
}

TEST_CASE("buckets are bought for whoever is signed in when they are taken") {
    Crew<Seller> crew(1);
    Seller& host = crew.Host();
    Seller& guest = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    crew.Run(1);
    Pail& tissue = host.Put(ResourceType::EggTissue, 10);
    crew.Run(1);
    CHECK_FALSE(tissue.PickupLocked); // nobody is selling

    host.Do([&] { host.Reader().ServerInsertBadge(*host.Body(1), 0); });
    crew.Run(0.3);
    CHECK(tissue.PickupLocked);
    Pail& gold = host.Put(ResourceType::EggGold, 4);
    crew.Run(1.4);
    CHECK(gold.PickupLocked);
    const Transform& machine = host.Do([&]() -> Transform& { return host.Machine().transform; });
    TakePicture(crew, host, "deposit-in", machine.ToWorldPoint({2.2f, 1.9f, 4.2f}),
                machine.ToWorldPoint({0.3f, 1.1f, 0.8f}));

    // Players who leave are still paid for what was taken. The batch stays on the display until everything has come
    // out.
    host.Do([&] { host.Reader().ServerRemoveBadge(true); });
    crew.Run(3.3);
    TakePicture(crew, host, "deposit-out", machine.ToWorldPoint({-2.2f, 1.9f, 4.2f}),
                machine.ToWorldPoint({-0.3f, 1.1f, 0.8f}));
    CHECK(guest.Player()->balanceCents == 2000 + 1500);
    CHECK(guest.Shown("Display/On/Payment") == "+$15.00");
    crew.Run(2.6);
    CHECK(guest.Player()->balanceCents == 2000 + 1500 + 6000);
    CHECK(guest.Shown("Display/On/Payment") == "+$75.00");
    crew.Run(2.5);
    CHECK(guest.Shown("Display/On/Payment") == "");
    CHECK(host.Player()->balanceCents == 2000);

    for (Pail* pail : {&tissue, &gold}) {
        CHECK(pail->goods.units == 0);
        CHECK_FALSE(pail->PickupLocked);
        CHECK(host.Do([&] { // the seller sees it from in front of the machine
            RaycastHit hit;
            Physics::Linecast(machine.ToWorldPoint({-1, 1.6f, 2.6f}),
                              pail->transform.Position() + Vector3(0, 0.2f, 0), hit);
            return hit.collider && hit.collider->gameObject.GetInParents<Pail>() == pail;
        }));
    }
}

TEST_CASE("a bucket lands on the belt that the player is looking at") {
    Crew<Seller> crew(1);
    Seller& host = crew.Host();
    crew.Run(4);
    auto at = [&](Vector3 local) {
        return host.Do([&] { return host.Machine().transform.ToWorldPoint(local); });
    };
    Ref<HeldItem> bucket;
    for (Vector3 feet : {Vector3{1.7f, 0, 1.7f}, Vector3{1.9f, 0, 2.4f}, Vector3{3.9f, 0, 0.7f}}) {
        CAPTURE(feet.x);
        host.Stand(at(feet), at({1.8f, 0.66f, 0.62f}));
        host.Do([&] {
            bucket = FindItem("kit-bucket-1");
            host.Body()->gameObject.Get<NetworkItemSync>()->ServerPutInHands(bucket.Get());
        });
        crew.Run(1);
        crew.frameSeconds = 1 / 12.0; // on a slow machine, even a tap can last two frames
        host.Hold(Key::Q);
        crew.Run(2 * crew.frameSeconds);
        host.Release(Key::Q);
        crew.Run(1.5);
        crew.frameSeconds = 0.02;
        Vector3 lies =
            host.Do([&] { return host.Machine().transform.ToLocalPoint(bucket->transform.Position()); });
        CHECK(lies.y > 0.5f);
        CHECK(Abs(lies.x - 1.8f) < 0.8f);
    }

    // The owner of anything that waits there, or is at the wrong end, is told why.
    auto answer = [&] { return LastTip(host); };
    host.Do([&] { bucket->ApplyItemSaveData({{"hasType", "True"}, {"lockedType", "1"}, {"units", "5"}}); });
    crew.Run(1.5);
    CHECK(answer() == "Tip_Stuck_Deposit");
    host.Stand(at({-2.4f, 0, 2}), at({-2.4f, 0.7f, 0.62f}));
    host.Do([&] {
        bucket->transform.SetPosition(host.Machine().transform.ToWorldPoint({-2.4f, 0.75f, 0.62f}));
    });
    crew.Run(1.5);
    CHECK(answer() == "Info_WayOut");

    // Players who put something else there are told once.
    host.Stand(at({1.7f, 0, 1.7f}), at({1.8f, 0.66f, 0.62f}));
    host.Do(
        [&] { host.Body()->gameObject.Get<NetworkItemSync>()->ServerPutInHands(FindItem("kit-shovel-1")); });
    crew.Run(1);
    host.Tap(Key::Q);
    crew.RunUntil([&] { return IsTold(host, "Tip_DepositWants"); }, 3);
    crew.RunUntil([&] { return !IsTold(host, "Tip_DepositWants"); }, 15);
    for (int second = 0; second < 25; ++second) {
        crew.Run(1);
        REQUIRE_FALSE(IsTold(host, "Tip_DepositWants"));
    }
    host.Do([] { FindItem("kit-shovel-1")->transform.SetPosition({-5, 0.2f, -15}); });

    // Players can also use the machine, even over a slow connection.
    Seller& guest = crew.Join({.delay = 0.08});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    host.Do([&] {
        host.Reader().ServerInsertBadge(*host.Body(1), 0);
        host.Body(1)->gameObject.Get<NetworkItemSync>()->ServerPutInHands(bucket.Get());
    });
    guest.Stand(at({-0.3f, 0, 3.3f}), at({1.8f, 0.66f, 0.62f})); // nearer to the other end
    crew.Run(1);
    guest.Tap(Key::E);
    crew.Run(0.5);
    CHECK(LastTip(guest) == "Info_OutOfReach");
    guest.Stand(at({0.6f, 0, 2.9f}), at({1.8f, 0.66f, 0.62f})); // over its rim
    crew.Run(0.5);
    CHECK(guest.Do([] { return Player::Local()->GetItemHolder()->Aim().Target().IsOfUse(); }));
    guest.Stand(at({-0.3f, 0, 2}), at({-0.2f, 1.2f, 1.4f})); // the belt is around the corner
    crew.Run(1);
    guest.Tap(Key::E);
    crew.Run(0.6);
    CHECK(bucket->PickupLocked);
}

TEST_CASE("what the machine doesn't buy, or only with a badge, can be taken off its belt again") {
    Crew<Seller> crew(1);
    Seller& host = crew.Host();
    crew.Run(4);
    auto at = [&](Vector3 local) {
        return host.Do([&] { return host.Machine().transform.ToWorldPoint(local); });
    };
    auto take = [&](HeldItem& item, float along, Quaternion turn) {
        host.Do([&] { item.ServerRecoverTo(at({along, 0.8f, 0.62f}), turn); });
        crew.Run(1);
        host.Stand(at({1.9f, 0, 2}), host.Do([&] { return item.transform.Position(); }));
        crew.Run(0.8);
        host.Tap(Key::E);
        crew.Run(0.5);
        CHECK(item.holder);
        host.Tap(Key::Q);
        crew.Run(1);
    };
    HeldItem& pickaxe = *host.Do([&] {
        host.Reader().ServerInsertBadge(*host.Body(), 0);
        return FindItem("kit-pickaxe-1");
    });
    for (float along : {1.4f, 1.9f}) take(pickaxe, along, Quaternion::Euler(90, 0, 0));
    HeldItem& bucket = *host.Do([&] {
        host.Reader().ServerRemoveBadge(true);
        HeldItem* full = FindItem("kit-bucket-1");
        full->ApplyItemSaveData({{"hasType", "True"}, {"lockedType", "1"}, {"units", "10"}});
        return full;
    });
    take(bucket, 1.4f, {});

    // Hands that hold a tool pocket it for that. Those who bring a full bucket sell it, though others still wait.
    auto press = [&](HeldItem& held, HeldItem& aimed) {
        host.Do([&] { host.Body()->gameObject.Get<NetworkItemSync>()->ServerPutInHands(&held); });
        host.Stand(at({1.9f, 0, 2}), host.Do([&] { return aimed.transform.Position(); }));
        crew.Run(0.3);
        host.Tap(Key::E);
        crew.Run(0.5);
    };
    press(pickaxe, bucket);
    CHECK(bucket.holder);
    host.Do([&] {
        host.Body()->gameObject.Get<NetworkItemSync>()->ServerTakeItem(&pickaxe);
        host.Reader().ServerInsertBadge(*host.Body(), 0);
    });
    host.Put(ResourceType::EggTissue, 10);
    Pail& waiting = host.Put(ResourceType::EggTissue, 10);
    press(bucket, waiting);
    CHECK_FALSE(waiting.holder);
    CHECK_FALSE(bucket.holder);
}

TEST_CASE("buckets that come in quick succession don't push each other off the belt") {
    Crew<Seller> crew(1);
    Seller& host = crew.Host();
    Seller& guest = crew.Join({.delay = 0.04});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    auto at = [&](Vector3 local) {
        return host.Do([&] { return host.Machine().transform.ToWorldPoint(local); });
    };
    host.Do([&] { host.Reader().ServerInsertBadge(*host.Body(), 0); });
    for (Seller* seller : {&host, &guest}) {
        float along = seller == &host ? 1.5f : 2.3f;
        seller->Stand(at({along, 0, 2.1f}), at({1.8f, 0.7f, 0.62f}));
    }
    crew.Run(1);
    for (int i = 0; i < 4; ++i) {
        host.Do([&] {
            GameObject& bucket =
                Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Bucket"), at({1.8f, 0, 5}), {});
            NetworkServer::Spawn(bucket);
            auto* item = bucket.Get<HeldItem>();
            item->ApplyItemSaveData({{"hasType", "True"}, {"lockedType", "1"}, {"units", "10"}});
            host.Body(i % 2)->gameObject.Get<NetworkItemSync>()->ServerPutInHands(item);
        });
        crew.Run(0.2);
        (i % 2 == 0 ? host : guest).Tap(Key::E);
        crew.Run(0.1);
    }
    crew.Run(12);
    CHECK(host.Player()->balanceCents == 2000 + 4 * 1500);
}

TEST_CASE("emptied buckets wait side by side on the belt, visible and easy to take") {
    Crew<Seller> crew(1);
    Seller& host = crew.Host();
    host.Do([] { DepositMachine::AcceptWithoutBadge() = true; });
    std::vector<HeldItem*> buckets;
    for (int i = 0; i < 8; ++i) {
        buckets.push_back(host.Do([&] {
            Vector3 belt = host.Machine().transform.ToWorldPoint({1.7f, 0.75f, 0.62f});
            GameObject& bucket = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Bucket"), belt, {});
            NetworkServer::Spawn(bucket);
            return bucket.Get<HeldItem>();
        }));
        crew.Run(2.5);
    }
    crew.Run(6);
    const Transform& machine = host.Do([&]() -> Transform& { return host.Machine().transform; });
    Vector3 eyes = machine.ToWorldPoint({-1.4f, 1.6f, 2});
    for (HeldItem* bucket : buckets) {
        Vector3 place = machine.ToLocalPoint(bucket->transform.Position());
        CAPTURE(place.x);
        CAPTURE(place.z);
        CHECK_FALSE(bucket->PickupLocked);
        CHECK(place.y > 0.6f);
        CHECK(bucket->transform.Up().y > 0.99f);
        CHECK(host.Do([&] {
            RaycastHit hit;
            Physics::Linecast(eyes, bucket->transform.Position() + Vector3(0, 0.28f, 0), hit);
            return hit.collider && hit.collider->gameObject.GetInParents<HeldItem>() == bucket;
        }));
    }
    TakePicture(crew, host, "deposit-emptied", machine.ToWorldPoint({-2.6f, 2, 3}),
                machine.ToWorldPoint({-1.6f, 0.8f, 0.62f}));
}

TEST_CASE("a bucket that disappears inside the machine leaves no trace, and an empty one comes back") {
    Crew<Seller> crew(1);
    Seller& host = crew.Host();
    host.Do([&] { host.Reader().ServerInsertBadge(*host.Body(), 0); });
    Pail& lost = host.Put(ResourceType::EggGold, 4);
    uint32_t id = host.Do([&] { return lost.NetId(); });
    crew.Run(1);
    CHECK(host.Do([&] { return DepositMachine::InAnyPipeline(id); }));
    host.Do([&] { Destroy(lost.gameObject); });
    Pail& empty = host.Put({}, 0);
    crew.Run(9);
    CHECK_FALSE(host.Do([&] { return DepositMachine::InAnyPipeline(id); }));
    CHECK_FALSE(empty.PickupLocked);
    CHECK(host.Player()->balanceCents == 2000);
}

TEST_CASE("players who leave a badge in the machine find the money when they come back") {
    Crew<Seller> crew(1);
    Seller& host = crew.Host();
    Seller& guest = crew.Join();
    crew.RunUntil([&] { return guest.InWorld() && guest.Player()->balanceKnown; }, 30);
    uint64_t id = guest.Player()->steamId;
    host.Do([&] { host.Reader().ServerInsertBadge(*host.Body(1), 0); });
    host.Put(ResourceType::EggTissue, 10);
    crew.Run(1);
    crew.Leave(guest);
    crew.RunUntil([&] { return !host.Do([&] { return host.Reader().HasBadgeAuthoritative(); }); }, 40);
    crew.Run(6);
    CHECK(host.Do([&] { return FinanceManager::GetAccount(id)->balance; }) == 2000 + 1500);
    CHECK(host.Shown("Display/On/Payment") == "");
}

TEST_CASE("the night waits for late sales, and saves a world in which they are paid") {
    Crew<Seller> crew(1);
    Seller& host = crew.Host();
    host.BeginShift();
    crew.Run(2);
    host.Do([&] {
        BreakManager::Clock()->SetTime(20, 0);
        host.Reader().ServerInsertBadge(*host.Body(), 0);
    });
    for (int pail = 0; pail < 3; ++pail) {
        host.Put(ResourceType::EggTissue, 10);
        crew.Run(2);
    }
    host.Do([&] { host.Body()->ServerSleepInBed({}, 0, false); });
    crew.RunUntil([&] { return host.Do([] { return ShiftSummaryManager::Instance()->IsPresented(); }); }, 60);
    CHECK(host.Do([&] { return FinanceManager::GetAccount(host.Player()->steamId)->balance; }) ==
          2000 + 3 * 1500);
}

TEST_CASE("if a world is loaded during a sale, its machine is idle") {
    KeptFiles files;
    Crew<Seller> crew(1);
    Seller& host = crew.Host();
    host.BeginShift();
    crew.Run(1);
    CHECK(Save(crew));
    std::string idle = host.Shown("InputSign/Words");
    host.Do([&] { host.Reader().ServerInsertBadge(*host.Body(), 0); });
    host.Put(ResourceType::EggTissue, 10);
    crew.Run(1.5);
    CHECK(host.Shown("InputSign/Words") != idle);
    host.Do([] { SaveManager::Instance()->LoadCheckpoint(); });
    crew.Run(1);
    crew.RunUntil([&] { return !host.Do(&SaveManager::LoadInProgress); }, 60);
    crew.Run(4);
    CHECK(host.Shown("InputSign/Words") == idle);
    CHECK(host.Do([&] { return host.Machine().IsIdle(); }));
}
