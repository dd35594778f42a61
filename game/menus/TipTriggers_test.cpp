// What players are told about the place where they are.
#include "engine/ui/canvas/UiText.h"
#include "game/menus/TipTriggers.h"

#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Physics.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/notices/testing/Told.h"
#include "game/pickups/GenericPickup.h"
#include "game/player/Player.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/testing/TakePicture.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/tools/Bucket.h"
#include "game/tools/Chisel.h"
#include "game/tools/Jackhammer.h"
#include "game/tools/testing/AtTheEgg.h"

#include <doctest/doctest.h>

// CheckCaves picks its tip by what would get the player through, so the cave offers three
// obstacles in turn: a slot that is both high and low, a high edge, and a low passage.
TEST_CASE("in the egg's caves, players are told how to get ahead, and where to buy a light") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.BeginShift();
    crew.Run(1);
    constexpr Vector3 Floor{2, -1, 0};
    auto place = [&](Vector3 inCave) {
        return host.Do(
            [&] { return GameObject::Find<EggTerrain>()->transform.ToWorldPoint(Floor + inCave); });
    };
    // The lid is returned because the test destroys it later to turn the slot into a plain high
    // edge.
    GameObject& lid = host.Do([&]() -> GameObject& {
        auto room = [&](float z, float length, float height) {
            return CarvePrimitive{
                CarvePrimitiveType::Box, Floor + Vector3(0, height / 2, z), {}, {1.6f, height, length}};
        };
        // Measured from Floor, the high room covers z -4 to 0 and the low one z -0.2 to 2.2, so
        // they overlap by 0.2 and leave no wall between them.
        GameObject::Find<EggTerrainSync>()->ServerCarve({room(-2, 4, 3.2f), room(1, 2.4f, 1.4f)}, 1);
        auto block = [&](float y, float height) -> GameObject& {
            GameObject& object = GameObject::Create("Block");
            object.transform.SetPosition(GameObject::Find<EggTerrain>()->transform.ToWorldPoint(Floor));
            object.Add<BoxCollider>().SetBox({0, y + height / 2, -3}, {1.6f, height, 1});
            return object;
        };
        // The blocks fill y 0 to 0.9 and 2.2 to 3.2 across the high room, which leaves a slot 1.3
        // high.
        block(0, 0.9f);
        return block(2.2f, 1);
    });
    auto hasFloor = [&] {
        RaycastHit hit;
        return Physics::Raycast(place({0, 1, -1}), {0, -1, 0}, hit, 1.5f);
    };
    // The host may only be put into the cave once there is something to stand on: the ray starts 1
    // above the floor and reaches 0.5 below it.
    crew.RunUntil([&] { return host.Do(hasFloor); }, 20);
    host.Do([] { // what was buried there might be in the way
        for (HeldItem* item : GameObject::FindAll<HeldItem>()) Destroy(item->gameObject);
    });
    host.Stand(place({0, 0.1f, -1}), place({0, 0.8f, 2}));
    for (int second = 0; second < 30; ++second) {
        crew.Run(1);
        REQUIRE_FALSE(IsTold(host, "Tip_Flashlight")); // the shop is closed
    }
    // With the peeling reported, the shop's garage can unlock, which CheckCaves requires before it
    // mentions the flashlight.
    host.Do([] { DailyTaskManager::ServerReport(WorkOrderVerb::PeelShell, 100); });
    crew.RunUntil([&] { return IsTold(host, "Tip_Flashlight"); }, 60);
    host.LookAt(place({0, 1.6f, -4}));
    // W stays down through the next two obstacles, as the way on is only looked for while the
    // player is stopped by something.
    host.Hold(Key::W);
    crew.RunUntil([&] { return IsTold(host, "Tip_DigWider"); }, 6);
    // The slot starts at 0.9 and is only 1.3 high, so the host gets through by crouching and
    // jumping together.
    host.Tap(Key::LeftCtrl);
    crew.Run(0.5);
    host.Hold(Key::Space);
    crew.Run(1);
    host.Release(Key::Space);
    // The blocks reach from z -3.5 to -2.5, so a smaller z means that the host has got into the
    // opening.
    CHECK(host.Body()->WorldPosition().z < place({0, 0, -2.5f}).z);
    host.Tap(Key::LeftCtrl);
    host.Stand(place({0, 0.1f, -1}), place({0, 1.6f, -4}));
    crew.Run(0.6);
    // Without the lid the opening runs from 0.9 up to the ceiling at 3.2, and a jump alone is
    // enough.
    host.Do([&] { Destroy(lid); });
    crew.RunUntil([&] { return IsTold(host, "Tip_Jump"); }, 6);
    TakePicture(crew, host, "high-edge");
    host.Hold(Key::Space);
    crew.Run(1);
    host.Release(Key::Space);
    CHECK(host.Body()->WorldPosition().z < place({0, 0, -2.5f}).z);
    host.Release(Key::W);
    host.Stand(place({0, 0.1f, -1}), place({0, 0.8f, 2}));
    crew.Run(0.5);
    host.Hold(Key::W);
    crew.RunUntil([&] { return IsTold(host, "Tip_Crouch"); }, 6);
    crew.Run(1);
    TakePicture(crew, host, "low-hole");
    host.Hold(Key::LeftCtrl);
    crew.Run(1.5);
    // The high room ends at z 0, so beyond 1 the host is well inside the passage that is 1.4 high.
    CHECK(host.Body()->WorldPosition().z > place({0, 0, 1}).z);
}

TEST_CASE("players notice friends who join and leave") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    // CheckFriends takes the first list it sees as already known. A guest who was in it from the
    // start would bring no news, so the host's world comes first.
    crew.AwaitWorlds();
    crew.Join();
    crew.AwaitWorlds();
    crew.RunUntil([&] { return IsTold(host, "Info_FriendCame"); }, 60);
    CHECK(host.Do([] { return *GameObject::Find<TipPanel>()->label->gameObject.Get<UiText>()->text; }) ==
          "Worker 2 has joined you.");

    // News that has to wait is dropped if the friend is back by then.
    PlayingMember& guest = crew[1];
    // Another tip takes up the display, so that the news of the guest leaving has to wait.
    host.Do([] { Tips::Explain("Tip_WrongTool"); });
    crew.Run(0.5);
    guest.Do([] { MyNetworkManager::Instance()->StopClient(); });
    // If the guest came back before the host noticed, the list of friends would not change, and
    // there would be no old news to withdraw.
    crew.RunUntil([&] { return !host.Body(1); }, 10);
    guest.Do([&] { MyNetworkManager::Instance()->Join(host.transport.Host()); });
    crew.RunUntil(
        [&] {
            CHECK_FALSE(IsTold(host, "Info_FriendLeft"));
            return IsTold(host, "Info_FriendCame");
        },
        60);
    crew.Leave(guest);
    crew.RunUntil([&] { return IsTold(host, "Info_FriendLeft"); }, 60);
}

TEST_CASE("players are told at most twice what an order asks for, and never while they are doing it") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.BeginShift();
    host.Do([] {
        // A short wait brings the reminder within the time that is counted below.
        GameObject::Find<TipTriggers>()->startTipAgainSeconds = 3;
        DailyTaskManager::ServerReport(WorkOrderVerb::PeelShell, 100);
    });
    // The time on an order only grows while the player is at work, and the reminder depends on it.
    host.Stand({0, 0.1f, -14}, {0, 1, 0});
    auto countTold = [&](double seconds) {
        int times = 0;
        bool isTold = false;
        for (double at = 0; at < seconds; at += 0.5) {
            crew.Run(0.5);
            bool wasTold = std::exchange(isTold, IsTold(host, "Tip_Order_Deposit"));
            // Only the change from not told to told counts, so a tip that stays up for several
            // samples is one telling.
            times += isTold && !wasTold;
        }
        return times;
    };
    auto hold = [&](ResourceType type) {
        host.Do([&] {
            GameObject& bucket =
                Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Bucket"), host.Body()->WorldPosition(), {});
            NetworkServer::Spawn(bucket);
            // Save data fills the bucket without any mining. IsAtIt needs units above 0, and
            // HoldsPiecesOf needs the locked type to match the order.
            bucket.Get<Bucket>()->ApplyItemSaveData(
                {{"hasType", "True"}, {"lockedType", std::to_string(int(type))}, {"units", "4"}});
            host.Body()->gameObject.Get<NetworkItemSync>()->ServerGiveItem(bucket.Get<HeldItem>());
        });
    };
    hold(ResourceType::EggTissue);
    CHECK(countTold(60) == 0);
    // Once the bucket has no units, IsAtIt no longer keeps the tip back. It is then told once, and
    // once more as the reminder, whose limit is 1.
    host.Do([&] { static_cast<Bucket*>(host.Body()->GetItemHolder()->CurrentItem())->OnMachineProcess(); });
    CHECK(countTold(120) == 2);

    // Players who have broken a nodule are told that the shredder needs a whole one.
    host.Do([] { DailyTaskManager::Instance()->LoadSaveData({.stepKey = "WorkOrder_Step_CalciumShred"}); });
    hold(ResourceType::EggCalcifiedNodule);
    crew.RunUntil([&] { return IsTold(host, "Tip_WholeNodule"); }, 60);
    CHECK(IsTold(host, "Tip_WholeNodule"));
}

TEST_CASE("players who are already peeling shell aren't told how") {
    AtTheEgg<Chisel> at("Chisel");
    CrackShell(at.crew, at.host);
    // Peeling before the shift is enough: each effective use of the chisel notes the tip as done
    // for the worker, but not for the host.
    at.worker.HoldButton();
    at.crew.Run(3);
    at.worker.HoldButton("leftButton", false);
    at.crew.BeginShift();
    auto isTold = [&](PlayingMember& member) { return IsTold(member, "Tip_Order_Peel"); };
    at.crew.RunUntil([&] { return isTold(at.host) || isTold(at.worker); }, 90);
    CHECK(isTold(at.host));
    CHECK_FALSE(isTold(at.worker));
}

TEST_CASE("players who see the sac behind the plating too early are told that the yolk comes last") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.BeginShift();
    auto place = [&](Vector3 inEgg) {
        return host.Do([&] { return GameObject::Find<EggTerrain>()->transform.ToWorldPoint(inEgg); });
    };
    host.Do([&] {
        // The hole spans x 0.6 to 3.8 and y -1.2 to 1.2. The floor's top is at y -1, and the host
        // is placed 0.1 above it.
        GameObject::Find<EggTerrainSync>()->ServerCarve(
            {{CarvePrimitiveType::Box, {2.2f, 0, 0}, {}, {3.2f, 2.4f, 1.6f}}}, 1);
        GameObject& floor = GameObject::Create("Floor");
        floor.transform.SetPosition(place({2.4f, -1, 0}));
        floor.Add<BoxCollider>().SetBox({0, -0.1f, 0}, {2.6f, 0.2f, 1.6f});
    });
    auto look = [&](const std::string& order) {
        host.Do([&] { DailyTaskManager::Instance()->LoadSaveData({.stepKey = order}); });
        host.Stand(place({2.6f, -0.9f, 0}), place({0, 0.6f, 0}));
        bool isTold = false;
        for (int second = 0; second < 30; ++second) {
            crew.Run(1);
            // The result is collected every second, since the tip may be gone again by the end.
            isTold |= IsTold(host, "Tip_YolkLater");
        }
        return isTold;
    };
    // The silent case has to come first. Once the tip has been seen, CheckSac stays quiet under
    // every order, and this check would prove nothing.
    CHECK_FALSE(look("WorkOrder_Step_Breach"));
    CHECK(look("WorkOrder_Step_Sell"));
    TakePicture(crew, host, "sac");
}

TEST_CASE("players who carry something that opens plating aren't told what does") {
    AtTheEgg<Jackhammer> at("Jackhammer");
    at.crew.BeginShift();
    at.host.Do([] { DailyTaskManager::Instance()->LoadSaveData({.stepKey = "WorkOrder_Step_Breach"}); });
    auto isTold = [](PlayingMember& member) { return IsTold(member, "Tip_Order_Breach"); };
    bool knew = true;
    for (int second = 0; second < 60; ++second) {
        at.crew.Run(1);
        knew &= !isTold(at.worker);
    }
    CHECK(knew);
    // Without the jackhammer the worker no longer counts as equipped for the breach, so the tip
    // that was held back becomes due. This shows that the silence came from the tool.
    at.host.Do([&] { Destroy(at.Tool(at.host).gameObject); });
    at.crew.RunUntil([&] { return isTold(at.worker); }, 60);
}

TEST_CASE("players who have mined something are told to fetch a bucket, and how to fill it until they do") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.BeginShift();
    // The pieces lie about 1 away from the feet, within the 1.5 that CheckPieces searches.
    constexpr Vector3 Feet{0, 0.1f, -14}, Piece{0, 0.2f, -13};
    host.Stand(Feet, Piece);
    host.Do([&] {
        const GameObject* crystal = Assets::LoadTemplate("Prefabs/Pickups/Crystal");
        for (int i = 0; i < 3; ++i) GenericPickup::ServerSpawn(crystal, Piece, {}, {}, 0);
    });
    crew.RunUntil([&] { return IsTold(host, "Tip_PiecesWantBucket"); }, 40);
    TakePicture(crew, host, "pieces-want-bucket");
    Bucket& bucket = host.Do([&]() -> Bucket& {
        GameObject& made = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Bucket"), Feet, {});
        NetworkServer::Spawn(made);
        // Holding a bucket also notes the tip about fetching one as done, and CheckHands goes on
        // to the bucket's own tip.
        host.Body()->gameObject.Get<NetworkItemSync>()->ServerGiveItem(made.Get<HeldItem>());
        return *made.Get<Bucket>();
    });
    crew.RunUntil([&] { return IsTold(host, "Tip_Bucket"); }, 5);
    host.Click();
    crew.Run(1);
    CHECK(bucket.CurrentUnits() > 0);
    CHECK_FALSE(IsTold(host, "Tip_Bucket"));
}
