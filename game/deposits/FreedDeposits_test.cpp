// Deposits in players' hands and under their tools.
#include "engine/math/Random.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/BoxCollider.h"
#include "engine/render/MeshRenderer.h"
#include "game/broadcast/PADirector.h"
#include "game/broadcast/PAHistory.h"
#include "game/creatures/chicken/Chicken.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/deposits/BuriedTool.h"
#include "game/deposits/Geode.h"
#include "game/deposits/NestedEgg.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/deposits/TerrainDepositType.h"
#include "game/deposits/YolkSpecimen.h"
#include "game/facility/QuartersRoom.h"
#include "game/notices/testing/Told.h"
#include "game/pickups/GenericPickup.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/player/Player.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/testing/TakePicture.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/tools/SwingItem.h"

#include <doctest/doctest.h>

namespace {
constexpr Vector3 Place{0, 0.4f, -14}; // on the way from the lobby's door to the pit

FreedDeposit& Spawn(PlayingMember& host, const std::string& type) {
    return host.Do([&]() -> FreedDeposit& {
        auto kind = Assets::Load<TerrainDepositType>("Deposits/" + type);
        auto& object = *FreedDeposit::ServerSpawnLoose(kind.get(), Place, {}, {}, 0);
        return object;
    });
}
template <class T>
T* On(PlayingMember& member, uint32_t id) {
    return member.Do([&]() -> T* {
        NetworkIdentity* identity = NetworkClient::Find(id);
        return identity ? identity->gameObject.Get<T>() : nullptr;
    });
}
NetworkItemSync& HandsOf(PlayingMember& player, PlayingMember& seenBy) {
    return *On<NetworkItemSync>(seenBy, player.Body()->NetId());
}
void Give(PlayingMember& host, PlayingMember& player, const std::string& tool) {
    host.Do([&] {
        NetworkItemSync& hands = HandsOf(player, host);
        if (HeldItem* old = hands.ServerHeldItem()) {
            hands.ServerTakeItem(old);
            Destroy(old->gameObject);
        }
        if (tool.empty()) return;
        GameObject& item = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/" + tool), Place, {});
        NetworkServer::Spawn(item);
        hands.ServerGiveItem(item.Get<HeldItem>());
    });
}
}

TEST_CASE("strikes count for players who have the tool and are there" * doctest::test_suite("freed")) {
    PlayerCrew crew(2);
    auto &host = crew.Host(), &guest = crew[1];
    uint32_t sack = Spawn(host, "ArterySack").NetId();
    // What a client claims to have done, with whatever it is holding, from wherever it is
    auto strike = [&](SwingToolKind kind, int times) {
        guest.Do([&] {
            auto* deposit = NetworkClient::Find(sack)->gameObject.Get<FreedDeposit>();
            for (int i = 0; i < times; ++i) deposit->RequestWobble(Vector3::Up(), Place, kind);
        });
        crew.Run(0.5);
        return On<NestedEgg>(host, sack) == nullptr;
    };
    guest.Stand(Place + Vector3{0, 0, -1.5f}, Place);
    crew.Run(0.5);
    CHECK(!strike(SwingToolKind::Pickaxe, 9));
    Give(host, guest, "Shovel");
    crew.Run(0.5);
    CHECK(!strike(SwingToolKind::Pickaxe, 9));
    guest.Stand({0, 0, -22}, Place);
    crew.Run(3); // earlier strikes from there can arrive late
    CHECK(!strike(SwingToolKind::Shovel, 9));
    guest.Stand(Place + Vector3{0, 0, -1.5f}, Place);
    crew.Run(0.5);
    CHECK(!strike(SwingToolKind::Shovel, 3));
    size_t items = host.Do([] { return GameObject::FindAll<HeldItem>().size(); });
    CHECK(strike(SwingToolKind::Shovel, 1));
    CHECK(!On<NestedEgg>(guest, sack));
    CHECK(host.Do([] { return GameObject::FindAll<HeldItem>().size(); }) > items); // one is gone, and more appeared
}

TEST_CASE("a loose geode stays in front of the player breaking it" * doctest::test_suite("freed")) {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.AwaitWorlds();
    uint32_t id = Spawn(host, "Geode").NetId();
    crew.Run(1.5);
    Vector3 lies = host.Do([&] { return On<Geode>(host, id)->transform.Position(); });
    host.Stand(lies + Vector3{0, 0, -1.3f}, lies);
    crew.Run(1);
    host.Tap(Key::E); // it can't be picked up, but this shows what does help
    crew.Run(1);
    CHECK(IsTold(host, "Tip_Geode"));
    Give(host, host, "Pickaxe");
    crew.Run(1);
    host.HoldButton();
    crew.Run(3.5);
    host.HoldButton("leftButton", false);
    Geode* geode = On<Geode>(host, id);
    REQUIRE(geode);
    CHECK(host.Do([&] { return Distance(geode->transform.Position(), lies); }) < 0.3f);
    CHECK(host.Do([&] { return geode->GetItemSaveData().at("geodeBroken"); }) != "0");
}

TEST_CASE("a geode breaks part by part into gold, and keeps its holes" * doctest::test_suite("freed")) {
    PlayerCrew crew(2);
    auto &host = crew.Host(), &guest = crew[1];
    uint32_t id = Spawn(host, "Geode").NetId();
    auto parts = [&](PlayingMember& member) {
        return member.Do([&] {
            auto* geode = On<Geode>(member, id);
            return geode ? int(geode->gameObject.GetAllInChildren<MeshRenderer>().size()) : 0;
        });
    };
    auto strike = [&](Vector3 from, SwingToolKind kind, int times) {
        host.Do([&] {
            for (int i = 0; i < times; ++i)
                On<Geode>(host, id)->RequestWobble(
                    -from, On<Geode>(host, id)->transform.Position() + from * 0.4f, kind);
        });
        crew.Run(0.3);
    };
    guest.Stand(Place + Vector3{-0.8f, 0, -1.5f}, Place);
    crew.Run(2);
    TakePicture(crew, guest, "geode-whole");
    strike(Vector3::Up(), SwingToolKind::Shovel, 9);
    strike(Vector3::Up(), SwingToolKind::Pickaxe, 2);
    CHECK(parts(guest) == 6);
    strike(Vector3::Up(), SwingToolKind::Pickaxe, 1);
    CHECK(parts(guest) == 5);
    CHECK(parts(host) == 5);
    CHECK(guest.Do([] { return GameObject::FindAll<GenericPickup>().size(); }) > 0);
    TakePicture(crew, guest, "geode-open");

    HeldItem::SaveData saved = host.Do([&] { return On<Geode>(host, id)->GetItemSaveData(); });
    host.Do([&] { Destroy(On<Geode>(host, id)->gameObject); });
    id = Spawn(host, "Geode").NetId();
    host.Do([&] { On<Geode>(host, id)->ApplyItemSaveData(saved); });
    crew.Run(0.3);
    CHECK(parts(guest) == 5);
    host.Do([&] { On<Geode>(host, id)->ServerBlast(Place, 2); });
    crew.Run(0.5);
    CHECK(!On<Geode>(host, id));
    CHECK(!On<Geode>(guest, id));
}

TEST_CASE("pulling a buried tool from the wall puts the real one into your hand" * doctest::test_suite("freed")) {
    PlayerCrew crew(2);
    auto &host = crew.Host(), &guest = crew[1];
    // It belongs to no field, so taking it is what frees it.
    uint32_t id = host.Do([&] {
        const GameObject& original = *Assets::LoadTemplate("Prefabs/Deposits/BuriedTool");
        auto& buried = *Instantiate(original, Place, Quaternion::Euler(-90, 0, 0)).Get<BuriedTool>();
        int number = 0;
        while (buried.PickTool(number)->itemNameKey != "Item_Shovel") ++number;
        buried.SetData(number, {}, 1, ResourceType::Unknown);
        NetworkServer::Spawn(buried.gameObject);
        return buried.NetId();
    });
    guest.Stand(Place + Vector3{0, 0, -1.2f}, Place + Vector3{0, 0.49f, 0}); // its blade
    crew.Run(0.7);
    TakePicture(crew, guest, "buried-tool");
    guest.Tap(Key::E);
    crew.Run(0.5);
    CHECK(!HandsOf(guest, guest).itemHolder->CurrentItem()); // it is stuck
    host.Do([&] { On<BuriedTool>(host, id)->ServerSetGrabbable(true); });
    crew.Run(0.3);
    guest.Tap(Key::E);
    crew.Run(1);
    CHECK(!On<BuriedTool>(guest, id));
    for (PlayingMember* member : {&host, &guest}) {
        auto* tool = dynamic_cast<SwingItem*>(HandsOf(guest, *member).itemHolder->CurrentItem());
        REQUIRE(tool);
        CHECK(tool->Durability() < tool->MaxDurability() / 2);
    }
}

TEST_CASE("deposits come back from saves, whichever build wrote them" *
          doctest::test_suite("freed")) {
    PlayerCrew crew;
    FreedDeposit& lump = Spawn(crew.Host(), "Nodule");
    struct Case {
        const char *key, *text;
        Vector3 scale;
        ResourceType resource;
    };
    Vector3 one = Vector3::One();
    for (const Case& each :
         std::initializer_list<Case>{{"scale", "2", one * 2, ResourceType::EggCalcifiedNodule},
                                     {"scale", "1,2,0.5", {1, 2, 0.5f}, ResourceType::EggCalcifiedNodule},
                                     {"scale", "-1", one, ResourceType::EggCalcifiedNodule},
                                     {"scale", "1,2", one, ResourceType::EggCalcifiedNodule},
                                     {"scale", "nan,1,1", one, ResourceType::EggCalcifiedNodule},
                                     {"resourceType", "15", one, ResourceType::EggGold},
                                     {"resourceType", "Gold", one, ResourceType::EggGold},
                                     {"resourceType", "EggGold", one, ResourceType::EggGold},
                                     {"resourceType", "99", one, ResourceType::EggCalcifiedNodule},
                                     {"resourceType", "", one, ResourceType::EggCalcifiedNodule}}) {
        CAPTURE(each.text);
        crew.Host().Do([&] {
            lump.ApplyItemSaveData({{"scale", "1,1,1"}, {"resourceType", "2"}});
            lump.ApplyItemSaveData({{each.key, each.text}});
            CHECK(lump.transform.LocalScale() == each.scale);
            CHECK(lump.Resource == each.resource);
            CHECK(lump.GetItemSaveData()["phase"] == "FreedPhysics");
        });
    }
}

TEST_CASE("the yolk counts strikes while the work order asks for them" * doctest::test_suite("freed")) {
    PlayerCrew crew;
    auto& host = crew.Host();
    uint32_t yolk = Spawn(host, "Yolk").NetId();
    auto strikeAt = [&](const char* order, int times) {
        host.Do([&] {
            DailyTaskManager::Instance()->LoadSaveData({.stepKey = order});
            for (int i = 0; i < times; ++i) {
                Vector3 skin = Place + Vector3(0.5f * Sin(float(i) * 2.4f), 0.5f, -0.5f);
                On<YolkSpecimen>(host, yolk)->RequestWobble(Vector3::Up(), skin, SwingToolKind::Shovel);
            }
        });
        crew.Run(0.3);
        return host.Do([] { return DailyTaskManager::Instance()->Progress(); });
    };
    constexpr const char *Shell = "WorkOrder_Step_Peel", *Yolk = "WorkOrder_Step_Yolk";
    host.Do([] { BreakManager::ServerReportLobbyDoor(true); });
    strikeAt("WorkOrder_Step_Breach", 0); // players who see the yolk have got through the plating
    crew.Run(11);
    CHECK(host.Do([] { return DailyTaskManager::Instance()->CurrentStep()->descriptionKey; }) == Yolk);
    auto look = [&](const char* name) {
        TakePicture(crew, host, name, Place + Vector3(0.5f, 1.1f, -1.5f), Place);
    };
    CHECK(strikeAt(Shell, 5) == 0);
    auto tip = [&] { return host.Do([&] { return On<YolkSpecimen>(host, yolk)->StrikeTip(); }); };
    CHECK(tip() == "Tip_YolkLater");
    look("yolk-whole");
    CHECK(strikeAt(Yolk, 2) == 2);
    CHECK(tip() == "");
    look("yolk-cracked");
    CHECK(strikeAt(Yolk, 5) == 5);
    look("yolk-about-to-burst");
    strikeAt(Yolk, 20);
    look("yolk-burst");
    CHECK_FALSE(On<YolkSpecimen>(host, yolk)); // it broke, once
    CHECK(host.Do([] { return GameObject::FindAll<Chicken>().size(); }) == 1);
}

TEST_CASE("players on the yolk can strike it, what hid it is gone, and earlier days' strikes count" *
          doctest::test_suite("freed")) {
    PlayerCrew crew(1);
    auto& host = crew.Host();
    crew.AwaitWorlds();
    Vector3 feet = Place - Vector3(0, 0.35f, 0);
    Give(host, host, "Shovel");
    int id = host.Do([&] {
        DailyTaskManager::Instance()->LoadSaveData({.stepKey = "WorkOrder_Step_Yolk"});
        auto yolk = Assets::Load<TerrainDepositType>("Deposits/Yolk");
        FreedDeposit::ServerSpawnLoose(yolk.get(), feet - Vector3(0, 0.35f, 0), {}, {}, 0);
        GameObject& piece = GameObject::Create("Piece");
        piece.transform.SetPosition(feet + Vector3(0.3f, 0.1f, 0));
        piece.Add<BoxCollider>().SetBox({}, {0.2f, 0.2f, 0.2f});
        auto* manager = ResourcePickupManager::Instance();
        int next = manager->NextId();
        manager->Register(next, piece.Add<ResourcePickup>(), ResourceType::EggPrimeTissue, 0);
        return next;
    });
    host.Stand(feet, feet - Vector3(0, 1, 0));
    crew.Run(1);
    host.Click();
    crew.Run(2);
    CHECK(host.Do([] { return DailyTaskManager::Instance()->Progress(); }) == 1);
    CHECK_FALSE(host.Do([&] { return ResourcePickupManager::Instance()->GetPickup(id); }));

    host.Do([] { // seven strikes on earlier days, on a yolk that has healed since
        DailyTaskManager::Instance()->LoadSaveData(
            {.stepProgress = 7, .stepTarget = 8, .stepKey = "WorkOrder_Step_Yolk"});
    });
    host.Click();
    crew.Run(2);
    CHECK_FALSE(host.Do([] { return GameObject::Find<YolkSpecimen>(); }));
}

TEST_CASE("everyone is told about the yolk before a jackhammer can open it, even with its button held" *
          doctest::test_suite("freed")) {
    PlayerCrew crew(2);
    auto &host = crew.Host(), &guest = crew[1];
    crew.AwaitWorlds();
    host.Do([] { DailyTaskManager::Instance()->LoadSaveData({.stepKey = "WorkOrder_Step_Breach"}); });
    Give(host, guest, "Jackhammer");
    Give(host, host, "Shovel");
    guest.Stand(Place + Vector3{0, 0, -0.8f}, Place);
    host.Stand(Place + Vector3{0, 0, 1.2f}, Place);
    auto mine = [&](int layer) { host.Do([&] { EggTerrainSync::ServerMinedLayer().Raise(layer, {}); }); };
    auto said = [&](const char* id) { return host.Do([&] { return PAHistory::TimesSaid(id); }); };
    mine(1); // one announcement begins, and another one waits
    crew.Run(1);
    guest.HoldButton();
    uint32_t yolk = Spawn(host, "Yolk").NetId();
    mine(2);
    auto strikes = [&] { return host.Do([] { return DailyTaskManager::Instance()->Progress(); }); };
    auto isAnnounced = [&] {
        return host.Do([] { return PADirector::Instance()->ServerQuietSeconds() > 0; });
    };
    crew.Run(3);
    TakePicture(crew, guest, "yolk-drilled");
    CHECK(strikes() == 0);
    host.Click();
    guest.Do([&] { // like a modified game
        for (int i = 0; i < 20; ++i)
            On<YolkSpecimen>(guest, yolk)->RequestWobble(Vector3::Up(), Place, SwingToolKind::Pickaxe);
    });
    crew.Run(1);
    CHECK(strikes() == 1); // by hand
    CHECK_FALSE(isAnnounced());
    crew.RunUntil(isAnnounced, 30);
    CHECK(strikes() == 1);
    double begin = crew.Now();
    crew.RunUntil([&] { return !On<YolkSpecimen>(host, yolk); }, 15);
    CHECK(crew.Now() - begin > 4.5);
    CHECK(said("EggTissue") == 1);
    for (const char* late : {"EggPrimeTissue", "EggContainmentPlating", "Step_Yolk"}) CHECK(said(late) == 0);
}

TEST_CASE("an order doesn't wait for what a player who left has locked in" * doctest::test_suite("freed")) {
    PlayerCrew crew;
    auto& host = crew.Host();
    host.BeginShift();
    crew.AwaitWorlds();
    FreedDeposit& grub = Spawn(host, "Grub");
    host.Do([] {
        auto& egg = *GameObject::Find<TerrainDepositManager>();
        std::vector<int> grubs;
        for (size_t i = 0; i < egg.Deposits().size(); ++i)
            if (egg.KindOf(egg.Deposits()[i]).name == "Grub") grubs.push_back(int(i));
        egg.MarkDepositsRemoved(grubs);
        DailyTaskManager::Instance()->LoadSaveData(
            {.stepProgress = 1, .stepTarget = 2, .stepKey = "WorkOrder_Step_ShredGrubs"});
    });
    for (bool isLockedIn : {false, true}) {
        host.Do([&] {
            if (isLockedIn)
                grub.ServerRecoverTo(QuartersRoom::Get(1)->transform.ToWorldPoint({0, 0.2f, 1.5f}), {});
            DailyTaskManager::Instance()->ServerBeginShift();
        });
        crew.Run(6);
        CHECK(host.Do([] { return DailyTaskManager::AsksFor(WorkOrderVerb::ShredDeposits); }) != isLockedIn);
    }
}

TEST_CASE("a pickaxe knocks a nodule out of a cave's wall, and its holder carries it off" *
          doctest::test_suite("freed")) {
    PlayerCrew crew(2);
    auto &host = crew.Host(), &guest = crew[1];
    TerrainDepositManager& egg = host.Do([] { return std::ref(*GameObject::Find<TerrainDepositManager>()); });
    auto isReady = [](PlayingMember& member) {
        return member.Do([] { return GameObject::Find<TerrainDepositManager>()->IsInitialized(); });
    };
    crew.RunUntil([&] { return isReady(host) && isReady(guest); }, 60);
    // A cave beside one that isn't too deep, and a floor to stand on
    Vector3 nodule, cave;
    int id = host.Do([&] {
        const Deposit& deposit = *std::ranges::find_if(egg.Deposits(), [&](const Deposit& each) {
            return egg.KindOf(each).name == "Nodule" && Abs(each.localPosition.y) < 1.5f &&
                   each.localPosition.Length() > 3.4f;
        });
        Vector3 aside = Cross(Vector3::Up(), deposit.localPosition).Normalized();
        nodule = egg.ToWorld(deposit);
        cave = nodule + aside * 1.45f - Vector3::Up() * 0.5f;
        GameObject::Find<EggTerrainSync>()->ServerCarve(
            {{CarvePrimitiveType::Capsule, egg.transform.ToLocalPoint(cave), {}, {1.4f, 3.4f, 0}}}, 1);
        return deposit.id;
    });
    for (PlayingMember* member : {&host, &guest}) {
        member->Do([&] {
            GameObject& floor = GameObject::Create("floor");
            floor.transform.SetPosition(cave - Vector3::Up() * 1.2f);
            floor.Add<BoxCollider>().SetBox({}, {3, 0.2f, 3});
        });
    }
    crew.Run(0.5);
    Give(host, guest, "Pickaxe");
    guest.Stand(cave - Vector3::Up() * 1.05f, nodule);
    crew.Run(1);
    auto lump = [&](PlayingMember& member) {
        return member.Do([&]() -> FreedDeposit* {
            for (FreedDeposit* each : GameObject::FindAll<FreedDeposit>())
                if (each->DepositId == id) return each;
            return nullptr;
        });
    };
    REQUIRE(lump(guest));
    CHECK(lump(guest)->IsDormant());
    TakePicture(crew, guest, "wall-0");
    guest.HoldButton();
    for (int i = 1; i < 9; ++i) {
        crew.Run(0.12);
        TakePicture(crew, guest, fmt::format("wall-{}", i));
    }
    guest.HoldButton("leftButton", false);
    crew.Run(3); // until it has come to rest
    CHECK(!lump(guest)->IsDormant());
    CHECK(egg.Deposits()[size_t(id - TerrainDepositManager::IdOffset)].state == DepositState::Collected);
    guest.Tap(Key::Digit2);
    guest.LookAt(guest.Do([&] { return lump(guest)->transform.Position(); }));
    crew.Run(0.7);
    TakePicture(crew, guest, "wall-9");
    guest.Tap(Key::E);
    crew.Run(0.6);
    TakePicture(crew, guest, "wall-10");
    CHECK(HandsOf(guest, host).itemHolder->CurrentItem() == lump(host));
}

TEST_CASE("the contents of a cache or an artery sac stay where they come out") {
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    crew.AwaitWorlds();
    auto& egg = *host.Do([] { return GameObject::Find<TerrainDepositManager>(); });
    auto items = [&] { return host.Do([] { return GameObject::FindAll<HeldItem>(); }); };
    std::vector<HeldItem*> before = items();
    std::vector<Vector3> places;
    std::map<std::string, int> tried;
    for (const Deposit& deposit : egg.Deposits()) {
        const std::string& kind = egg.KindOf(deposit).name;
        if ((kind != "ItemCache" && kind != "ArterySack") || ++tried[kind] > 3) continue;
        places.push_back(egg.ToWorld(deposit));
        host.Do([&] { // a tunnel from outside, until something shows
            constexpr float Width = 0.5f, Length = 8;
            Vector3 out = deposit.localPosition.Normalized();
            GameObject::Find<EggTerrainSync>()->ServerCarve(
                {{CarvePrimitiveType::Capsule,
                  deposit.localPosition + out * (deposit.boundRadius + Length / 2),
                  Quaternion::FromToRotation(Vector3::Up(), out),
                  {Width, Length, 0}}},
                1);
        });
        crew.Run(0.3);
        host.Do([&] {
            for (int strike = 0; strike < 4; ++strike)
                if (Ref<FreedDeposit> sack = deposit.object)
                    sack->RequestWobble(-deposit.localPosition.Normalized(), sack->transform.Position(),
                                        SwingToolKind::Shovel);
        });
    }
    crew.Run(6);
    int found = 0, far = 0;
    for (HeldItem* item : items()) {
        if (std::ranges::find(before, item) != before.end() || dynamic_cast<NestedEgg*>(item)) continue;
        ++found;
        far += std::ranges::none_of(
            places, [&](Vector3 place) { return Distance(item->transform.Position(), place) < 2.5f; });
    }
    CHECK(found > 12);
    CHECK(far < found / 4); // some roll down the tunnel
}

TEST_CASE("a player whose hand is on something stuck in the flesh learns what frees it") {
    PlayerCrew crew(1);
    PlayingMember& me = crew.Host();
    me.BeginShift();
    const Vector3 place{0, 1.2f, -15};
    me.Do([&] {
        NetworkServer::Spawn(Instantiate(*Assets::LoadTemplate("Prefabs/Deposits/Nodule"), place, {}));
    });
    me.Stand(place - Vector3{0, 1.2f, 1.4f}, place);
    crew.Run(1);
    me.Tap(Key::E);
    crew.Run(1);
    CHECK(LastTip(me) == "Tip_DepositStuck");
}

TEST_CASE("what a blow frees stays in its hole, or falls out of it, even on a slow machine" *
          doctest::test_suite("freed")) {
    PlayerCrew crew(1);
    auto& host = crew.Host();
    auto& egg = *host.Do([] { return GameObject::Find<TerrainDepositManager>(); });
    crew.RunUntil([&] { return egg.IsInitialized(); }, 60);
    crew.frameSeconds = 0.1;
    auto isNear = [&](const Deposit& each) { // to the axis
        return egg.KindOf(each).name == "Nodule" && egg.ToWorld(each).y > 0.5f &&
               each.localPosition.Flat().Length() < 2.3f;
    };
    int tried = 0;
    for (const Deposit& each : egg.Deposits()) {
        if (!isNear(each) || tried == 4) continue;
        Vector3 way = each.localPosition.Flat().Normalized(), place = egg.ToWorld(each);
        host.Do([&] {
            CarvePrimitive hole{
                CarvePrimitiveType::Capsule, each.localPosition + way * 0.75f, {}, {0.55f, 1.3f, 0}};
            GameObject::Find<EggTerrainSync>()->ServerCarve({hole}, 1);
        });
        crew.Run(1.5);
        auto lump = host.Do([&] {
            auto all = GameObject::FindAll<FreedDeposit>();
            return std::ranges::find(all, each.id, [](auto* one) { return one->DepositId.Get(); })[0];
        });
        host.Do([&] { GameObject::Find<EggTerrainSync>()->RequestDislodge(each.id); });
        crew.Run(4);
        CHECK(!lump->IsDormant());
        CHECK(Distance(lump->transform.Position(), place) < 2);
        ++tried;
    }
    CHECK(tried == 4);
}
