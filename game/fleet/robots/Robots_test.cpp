// The garage's robots with a crew, one of them on a bad line.
#include "engine/navigation/NavigationAgent.h"
#include "engine/objects/Layers.h"
#include "engine/physics/BoxCollider.h"
#include "game/economy/FinanceManager.h"
#include "game/facility/BadgeReader.h"
#include "game/fleet/drones/DeliveryDrone.h"
#include "game/fleet/robots/BotBreakdown.h"
#include "game/fleet/robots/BotExclusionZone.h"
#include "game/fleet/testing/RobotCrew.h"
#include "game/flight/FlightVolume.h"
#include "game/machines/DepositMachine.h"
#include "game/notices/Tips.h"
#include "game/pickups/RobotCargo.h"
#include "game/player/PlayerController.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/testing/TakePicture.h"

#include <doctest/doctest.h>

TEST_CASE("a robot is bought, fetches a bucket and fills it; a wrench gets it going again") {
    RobotCrew at;
    auto& robot = at.Find<CollectorBot>(at.host, "collector-1");
    auto& seen = at.Find<CollectorBot>(at.guest, "collector-1");
    const Vector3 pad = robot.transform.Position();
    Bucket& bucket = at.AddBucket({-22.5f, 0.1f, 3});
    Bucket& nearer = at.AddBucket({-21.5f, 0.1f, 3.5f}); // but it finishes what it has begun first
    at.host.Do([&] {
        CHECK(Distance(nearer.transform.Position(), pad) < Distance(bucket.transform.Position(), pad));
        bucket.ApplyItemSaveData({{"hasType", "True"},
                                  {"lockedType", std::to_string(int(ResourceType::EggChalaziteCrystal))},
                                  {"units", "1"}});
    });
    at.DropCrystals(6, {-25, 0, 0.5f});
    GameObject& left = at.host.Do([]() -> GameObject& { // by somebody, in its way
        GameObject& tool =
            Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Pickaxe"), {-21.4f, 0.1f, 5.1f}, {});
        NetworkServer::Spawn(tool);
        return tool;
    });
    at.crew.Run(2);
    CHECK_FALSE(seen.ShowInfo()); // it isn't anybody's yet
    const Transform& body = *seen.transform.FindChild("Body");
    const Quaternion pose = body.Rotation();
    at.crew.Run(0.5);
    CHECK(body.Rotation() == pose); // nor does it sway
    const Vector3 lies = left.transform.Position();

    at.host.Do([&] {
        FinanceManager::Credit(at.guest.Player()->steamId, 80000, "", "Reason_Deposit_Payout");
        robot.PurchaseTerminal()->gameObject.GetInChildren<BadgeReader>()->ServerInsertBadge(*at.host.Body(1),
                                                                                             0);
    });
    at.crew.RunUntil([&] { return robot.IsPurchased(); }, 4);
    for (int i = 0; i < 2; ++i, at.crew.Frame()) // it sleeps on until it finds work
        CHECK(robot.gameObject.GetInChildren<RobotStatusLight>()->Current() !=
              RobotStatusLight::Status::Working);
    at.crew.RunUntil([&] { return seen.IsPurchased(); }, 4);
    CHECK(at.guest.Player()->balanceCents == 2000);
    at.crew.Run(2.5);
    CHECK_FALSE(robot.AtPad()); // it sets off at once
    at.crew.RunUntil([&] { return seen.HasBucket() && bucket.CurrentUnits() == 6; }, 15);
    CHECK(Distance(left.transform.Position(), lies) < 0.1f);
    at.host.Do([&] { Destroy(nearer.gameObject); });

    auto& wear = *at.host.Do([&] { return robot.gameObject.Get<BotBreakdown>(); });
    at.host.Do([&] { // nobody could get past it there
        auto& passage = GameObject::Create("passage").Add<BotExclusionZone>();
        passage.transform.SetPosition(robot.transform.Position());
        wear.ServerBreak();
        CHECK_FALSE(wear.IsBroken());
        Destroy(passage.gameObject);
    });
    at.crew.Run(0.1);
    at.host.Do([&] { wear.ServerBreak(); });
    at.crew.Run(1);
    CHECK(seen.IsBroken());
    CHECK_FALSE(seen.HasBucket());
    Vector3 place = robot.transform.Position();
    at.Give("Prefabs/Tools/Wrench");
    at.guest.Stand(place + Vector3{0, 0, -1.3f}, place + Vector3{0, 0.5f, 0});
    at.crew.Run(0.6);
    CHECK(robot.transform.Position() == place);
    at.guest.HoldButton();
    at.crew.RunUntil([&] { return !seen.IsBroken(); }, 8);
    at.guest.HoldButton("leftButton", false);
    CHECK(wear.Condition01() > 0.99f);
    at.crew.RunUntil([&] { return bucket.IsFull() && !robot.HasBucket(); }, 15);
    CHECK(Distance(seen.transform.Position(), robot.transform.Position()) < 1);

    // A badge at its pad calls it home, next to anyone standing there.
    CHECK_FALSE(robot.AtPad());
    at.guest.Stand(pad, pad + Vector3{0, 0, -3});
    at.crew.Run(0.5);
    at.host.Do([&] {
        auto* reader = robot.PurchaseTerminal()->gameObject.GetInChildren<BadgeReader>();
        reader->ServerRemoveBadge(true);
        reader->ServerInsertBadge(*at.host.Body(1), 0);
    });
    at.crew.Run(1.5);
    CHECK(robot.AtPad());
    CHECK(Distance(robot.transform.Position(), pad) > 0.8f);
    CHECK(Distance(at.guest.Body()->transform.Position(), pad) < 0.1f);
    CHECK(Distance(seen.transform.Position(), robot.transform.Position()) < 0.1f);

    // A bucket left for the drones belongs to the player who takes it.
    at.host.Do([&] {
        RobotCargo::MarkAbandoned(bucket);
        at.host.Body(1)->gameObject.Get<NetworkItemSync>()->ServerGiveItem(&bucket);
    });
    at.crew.Run(0.2);
    CHECK_FALSE(at.host.Do([&] { return RobotCargo::IsAbandoned(bucket); }));
}

TEST_CASE("a drone lifts a collector to pieces that are too high, and takes its bucket to whoever left a badge" *
          doctest::test_suite("airlift")) {
    RobotCrew at;
    at.Own("pad_collector_1");
    at.Own("pad_drone_1");
    auto& robot = at.Find<CollectorBot>(at.host, "collector-1");
    auto& seen = at.Find<CollectorBot>(at.guest, "collector-1");
    auto& drone = at.Find<DeliveryDrone>(at.host, "drone-1");
    Vector3 top{-12, 3, -2};
    auto build = [&](Vector3 center, Vector3 size) {
        for (PlayingMember* member : {&at.host, &at.guest})
            member->Do([&] {
                GameObject& tower = GameObject::Create("tower");
                tower.transform.SetPosition(center);
                tower.Add<BoxCollider>().SetBox({}, size);
            });
    };
    build(top - Vector3{0, 1.5f, 0}, {2, 3, 2});
    Bucket& bucket = at.AddBucket({-23.5f, 0.1f, 3});
    at.DropCrystals(4, top - Vector3{0.5f, 0, 0.3f}, 0.3f);
    at.host.Do([&] {
        auto* machine = GameObject::Find<DepositMachine>();
        machine->gameObject.GetInChildren<BadgeReader>()->ServerInsertBadge(*at.host.Body(1), 0);
    });

    // Somebody builds a roof over the waiting robot, which looks for another place.
    at.crew.RunUntil([&] { return at.host.Do([&] { return robot.IsSettledForLift(); }); }, 40);
    Vector3 roof = robot.transform.Position() + Vector3{0, 2.2f, 0};
    build(roof, {1.5f, 0.2f, 1.5f});
    at.host.Do([&] { FlightVolume::Instance()->Rebuild(Bounds::Around(roof, {3, 3, 3})); });
    at.crew.RunUntil([&] { return seen.HangsInTheAir(); }, 30);
    at.crew.RunUntil([&] { return bucket.IsFull(); }, 15);
    CHECK(robot.transform.Position().y > 2.5f);
    CHECK(Distance(seen.transform.Position(), robot.transform.Position()) < 1);
    auto balance = [&] { return at.guest.Player()->balanceCents.Get(); };
    at.crew.RunUntil([&] { return balance() > 2000; }, 40);
    CHECK(bucket.CurrentUnits() == 0);
    CHECK_FALSE(robot.HangsInTheAir());

    // If it breaks with a robot on its hook, it sets the robot down first.
    at.DropCrystals(4, top - Vector3{0.5f, 0, 0.3f}, 0.3f);
    at.crew.RunUntil([&] { return robot.HangsInTheAir(); }, 80);
    at.crew.Run(1);
    at.host.Do([&] { drone.gameObject.Get<BotBreakdown>()->ServerBreak(); });
    at.crew.RunUntil([&] { return !robot.HangsInTheAir(); }, 20);
    at.crew.RunUntil([&] { return drone.AtPad() && !drone.IsAirborne(); }, 20);
    CHECK(drone.IsBroken());
}

TEST_CASE("until somebody signs in, full buckets stand side by side on the belt, and a robot asks for one") {
    RobotCrew at;
    at.Own("pad_drone_1");
    at.Own("pad_collector_1");
    auto& robot = at.Find<CollectorBot>(at.host, "collector-1");
    auto& drone = at.Find<DeliveryDrone>(at.host, "drone-1");
    at.AddBucket({-16.2f, 0.1f, 5}); // it fell off
    std::vector<Bucket*> buckets = at.host.Do([] {
        for (Bucket* bucket : Bucket::All())
            bucket->ApplyItemSaveData({{"hasType", "True"},
                                       {"lockedType", std::to_string(int(ResourceType::EggChalaziteCrystal))},
                                       {"units", "10"}});
        return Bucket::All();
    });
    at.DropCrystals(4, {-7, -1.4f, 6});
    auto standOnBelt = [&] {
        return std::ranges::count_if(buckets, [](const Bucket* bucket) {
            Vector3 place = bucket->transform.Position();
            return place.x < -16.9f && place.y > 0.6f && place.y < 0.7f && bucket->transform.Up().y > 0.99f;
        });
    };
    at.host.Stand({-16.5f, 0, 5.4f}, {-16.2f, 1.5f, 5}); // between it and the belt
    at.guest.Stand({-16.2f, 0, 4.5f}, {-16.2f, 1.5f, 5});
    at.crew.Run(1);
    const Vector3 feet[]{at.host.Body()->WorldPosition(), at.guest.Body()->WorldPosition()};
    while (standOnBelt() < 3 && at.crew.Now() < 60) {
        at.guest.Tap(Key::Space); // into it
        at.crew.Run(0.1);
    }
    at.crew.Run(20);
    CHECK(standOnBelt() == 3);
    for (size_t i = 0; i < 2; ++i) CHECK(Distance(at.crew[i].Body()->WorldPosition(), feet[i]) < 0.03f);
    CHECK(drone.AtPad());
    CHECK(at.guest.Do([] { return Tips::HasSeen("Tip_RobotNoBucket"); }));
    CHECK_FALSE(robot.HasBucket());
    auto why = [&](const char* name) { // as a player looking at it reads it
        std::vector<ItemAttribute> lines;
        const FleetBot& bot = at.Find<FleetBot>(at.guest, name);
        at.guest.Do([&] { bot.GetInfoAttributes(lines); });
        return lines.back().valueText;
    };
    CHECK(why("drone-1") == "The belt is full: badge in at the machine.");
    CHECK(why("collector-1") == "It needs a bucket with room in it.");

    // None falls off when the machine takes another.
    at.host.Do([&] {
        GameObject::Find<DepositMachine>()->gameObject.GetInChildren<BadgeReader>()->ServerInsertBadge(
            *at.host.Body(1), 0);
    });
    at.crew.Run(3);
    CHECK(standOnBelt() == 3);
    at.crew.RunUntil([&] { return at.guest.Player()->balanceCents > 2000 && robot.HasBucket(); }, 40);
}

TEST_CASE("a robot gets home even if somebody has built a scaffold in the garage") {
    RobotCrew at;
    at.Own("pad_collector_1");
    auto& robot = at.Find<CollectorBot>(at.host, "collector-1");
    at.host.Do([&] {
        GameObject& scaffold = GameObject::Create("scaffold");
        scaffold.SetLayer(Layers::Number("ScaffoldBlocker"));
        scaffold.transform.SetPosition({-20, 1, 3.6f});
        scaffold.Add<BoxCollider>().SetBox({}, {0.1f, 2, 1.5f});
        robot.gameObject.Get<NavigationAgent>()->Warp({-18.9f, 0, 1});
    });
    CHECK_FALSE(robot.AtPad());
    at.crew.RunUntil([&] { return robot.AtPad(); }, 10);
}

TEST_CASE("a robot ignores a bucket behind a shut door, and takes the long way to a piece in the pit") {
    RobotCrew at(true);
    at.Own("garage");
    at.Own("pad_collector_1");
    auto& robot = at.Find<CollectorBot>(at.host, "collector-1");
    at.host.Do([] {
        for (Bucket* bucket : std::vector(Bucket::All())) Destroy(bucket->gameObject);
    });
    Bucket &shut = at.AddBucket({13, 0.1f, 21}), &open = at.AddBucket({15, 0.1f, 14});
    at.host.Do([&] { // robots finish what somebody has begun
        shut.ApplyItemSaveData({{"hasType", "True"},
                                {"lockedType", std::to_string(int(ResourceType::EggChalaziteCrystal))},
                                {"units", "1"}});
    });
    at.DropCrystals(1, {11.4f, -1.4f, 11});
    at.crew.RunUntil([&] { return robot.HasBucket(); }, 20);
    at.crew.RunUntil([&] { return open.CurrentUnits() > 0; }, 15);
    at.DropCrystals(1, {-9, -1.3f, 0}); // at the foot of the ramp
    at.crew.RunUntil([&] { return open.CurrentUnits() == 10; }, 15);
}
