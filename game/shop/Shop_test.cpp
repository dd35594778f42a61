// The shop's stock and dispenser, refills, and coats.
#include "engine/net/NetworkServer.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/render/Renderer.h"
#include "engine/ui/canvas/UiText.h"
#include "game/computer/ComputerApp.h"
#include "game/computer/testing/Desk.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/facility/PushButton.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/testing/TakePicture.h"
#include "game/save/testing/KeptWorld.h"
#include "game/scaffold/Toolbox.h"
#include "game/shop/CoatWardrobeManager.h"
#include "game/shop/ShopDispenser.h"
#include "game/shop/ShopStateManager.h"
#include "game/shop/ToolboxRefillMachine.h"
#include "game/shop/Wardrobe.h"
#include "game/tools/Pickaxe.h"

#include <doctest/doctest.h>

// In a sale, by the hundred, and with a puzzle solved: then shipping is as good as free.
TEST_CASE("nobody can live off buying things for the shredder") {
    constexpr int BestSale = 75, Tax = 8;
    PlayerCrew crew(1);
    crew.Host().Do([] {
        for (const auto& item : Assets::LoadAll<ShopItemData>("Shop Items")) {
            INFO(item->name);
            // Multiplied before dividing, to keep the cents: a price of 1000 gives 1000 * 33 / 100
            // = 330, before ShopDiscounted lowers it further. Scrap worth exactly that much fails
            // too.
            int least = ComputerApp::ShopDiscounted(item->price * (100 - BestSale + Tax) / 100);
            CHECK_MESSAGE(item->spawnPrefab->Get<HeldItem>()->ScrapValue() < least,
                          "its template's scrapValue is too high for its price");
        }
    });
}

TEST_CASE("nights roll sales and fill up stocks, and a save keeps both") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    // These goods are in no catalog. The manager goes by name and falls back on maxPurchases, so
    // they can be sold all the same; an item without a limit counts as unlimited.
    ShopItemData daily{.name = "Daily", .price = 1999, .maxPurchases = 4},
        lasting{.name = "Lasting", .price = 1, .maxPurchases = 1, .resetDaily = false},
        endless{.name = "Endless"};
    // Each member has a manager of its own, so Instance() has to be asked from within that
    // member's Do.
    auto shop = [](PlayingMember& member) -> ShopStateManager& {
        return member.Do([]() -> ShopStateManager& { return *ShopStateManager::Instance(); });
    };
    ShopStateManager& ours = shop(host);
    host.Do([&] {
        CHECK(ours.GetSaveData().sales.empty()); // none on the first day
        // Takes 3 of 4. The next call wants 2 with 1 left and must change nothing, which the
        // guest's count of 1 confirms below.
        CHECK(ours.ServerTryDecrementStock(daily, 3));
        CHECK_FALSE(ours.ServerTryDecrementStock(daily, 2));
        CHECK(ours.ServerTryDecrementStock(lasting, 1));
        CHECK(ours.ServerTryDecrementStock(endless, 1000));
        // Daily is listed twice to show that the first entry, 25, wins over 75. The toolbox field
        // is left out on purpose, for the ToolboxBought check below.
        ours.LoadSaveData(
            {.sales = {{"Daily", 25}, {"Lasting", 25}, {"Daily", 75}}, .stocks = ours.GetSaveData().stocks});
    });
    // Gives the synced lists time to reach the guest.
    crew.Run(0.2);
    guest.Do([&] {
        CHECK(shop(guest).GetRemainingStock(daily) == 1);
        CHECK(shop(guest).GetRemainingStock(lasting) == 0);
        CHECK(shop(guest).GetRemainingStock(endless) == -1);
        // A quarter of 1999 is rounded down to 499, which leaves 1500. For the good that costs 1
        // the discount rounds down to 0, so it still costs 1.
        CHECK(shop(guest).GetDiscountedPrice(daily) == 1500);
        CHECK(shop(guest).GetDiscountedPrice(lasting) == 1);
        CHECK(shop(guest).ToolboxBought()); // as in saves from before that was recorded
    });

    // A work order opens the third catalog; until then nothing in it goes on sale.
    ShopCatalog tools{.name = "Tools", .unlockedFromStart = true}, scaffolding{.name = "Scaffolding"};
    // A catalog made here will do, as only its name and unlockedFromStart are read.
    CHECK_FALSE(guest.Do([&] { return ShopStateManager::IsCatalogUnlocked(scaffolding); }));
    host.Do([&] {
        // Sales are random, so one night would prove little; forty make a value outside the range
        // likely to show.
        for (int night = 0; night < 40; ++night) {
            ours.ServerOnDayAdvanced();
            for (const ShopSaleEntry& sale : ours.GetSaveData().sales) {
                CHECK(sale.itemId != "Toolbox");
                CHECK(sale.discountPercent % 5 == 0);
                CHECK(sale.discountPercent >= 25);
                CHECK(sale.discountPercent <= 75);
            }
        }
        // Completes the step that opens the scaffolding catalog, after the nights above, which
        // needed it closed.
        DailyTaskManager::Instance()->ServerCompleteStep();
    });
    crew.Run(0.5);
    guest.Do([&] {
        // New means opened by an order and not yet bought from. The tools were open from the
        // start, so they never count as new.
        CHECK(shop(guest).IsCatalogNew(scaffolding));
        CHECK_FALSE(shop(guest).IsCatalogNew(tools));
    });
}

TEST_CASE("the dispenser drops everything that is waiting in one go, on every peer") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    auto& machine = host.Do([]() -> ShopDispenser& { return *GameObject::Find<ShopDispenser>(); });
    auto countPickaxes = [](PlayingMember& member) {
        return member.Do([] { return int(GameObject::FindAll<Pickaxe>().size()); });
    };
    // The world may have pickaxes of its own, so the checks below compare with this count.
    int before = countPickaxes(guest);
    guest.Stand({-14.1f, 0, -25.2f}, {-14.1f, 1.4f, -27.9f});
    host.Do([&] {
        for (int i = 0; i < 3; ++i) machine.ServerDispense(Assets::LoadTemplate("Prefabs/Tools/Pickaxe"));
    });
    // Times the opening: nothing is out after 1.3 seconds, one pickaxe after 1.6, and all three
    // after 2.5.
    crew.Run(1.3);
    CHECK(countPickaxes(host) == before);
    crew.Run(0.3);
    CHECK(countPickaxes(host) == before + 1);
    TakePicture(crew, guest, "dispenser");
    crew.Run(0.9);
    CHECK(countPickaxes(guest) == before + 3);

    // Another order comes while the doors close, and they open again.
    crew.Run(0.4);
    host.Do([&] { machine.ServerDispense(Assets::LoadTemplate("Prefabs/Tools/Pickaxe")); });
    crew.Run(3);
    CHECK(countPickaxes(guest) == before + 4);

    // However much comes out, nothing gets shut in.
    std::vector<GameObject*> sticks;
    host.Do([&] {
        for (int i = 0; i < 10; ++i)
            machine.ServerDispense(Assets::LoadTemplate("Prefabs/Tools/Dynamite"),
                                   [&](GameObject& stick) { sticks.push_back(&stick); });
    });
    crew.Run(9);
    // Stops here if any stick is missing, because the loop below would pass on an empty list.
    REQUIRE(sticks.size() == 10);
    for (GameObject* stick : sticks) {
        // Measured in the machine's own space, so the limits hold wherever it stands: every stick
        // has to lie in front of it and low down.
        Vector3 place = host.Do([&] { return machine.transform.ToLocalPoint(stick->transform.Position()); });
        CHECK(place.z > 0.95f);
        CHECK(place.y < 0.6f);
    }
    TakePicture(crew, guest, "dispenser-many");

    // Nights don't wait.
    host.Do([&] {
        for (int i = 0; i < 2; ++i) machine.ServerDispense(Assets::LoadTemplate("Prefabs/Tools/Pickaxe"));
        // No time runs between this call and the count, so both pickaxes have to come out at once:
        // 4 from before and these 2 make 6.
        machine.ServerDropAll();
    });
    CHECK(countPickaxes(host) == before + 6);
}

TEST_CASE("a refill reaches whatever is in the machine at each step") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    auto& machine =
        host.Do([]() -> ToolboxRefillMachine& { return *GameObject::Find<ToolboxRefillMachine>(); });
    // Puts a toolbox into the machine, moved sideways by the given distance so that two fit next
    // to each other. Each starts with 10 pieces, the base for the sums at the end.
    auto place = [&](float aside) -> Toolbox& {
        return host.Do([&]() -> Toolbox& {
            GameObject& box = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Toolbox"),
                                          machine.transform.ToWorldPoint({aside, 0.3f, 0.66f}),
                                          machine.transform.Rotation());
            NetworkServer::Spawn(box);
            box.Get<Toolbox>()->ApplyItemSaveData({{"remainingPieces", "10"}});
            return *box.Get<Toolbox>();
        });
    };
    guest.Stand({-13, 0, -25.6f}, {-10.6f, 1, -25.6f});
    Toolbox &first = place(-0.4f), &second = place(0.4f);
    // The machine learns of the boxes through its trigger, which needs some time to run.
    crew.Run(1);
    CHECK(host.Do([&] { return machine.HasToolbox(); }));
    host.Do([&] {
        // Refuses an order for nothing, takes one for 5, and refuses another while that one runs.
        CHECK_FALSE(machine.ServerStartRefill(0));
        CHECK(machine.ServerStartRefill(5));
        CHECK_FALSE(machine.ServerStartRefill(5));
    });
    crew.Run(1.6); // two pieces
    TakePicture(crew, guest, "refill");
    // Taken out halfway, so that it misses the remaining three pieces.
    host.Do([&] { second.transform.SetPosition({-14, 0.3f, -22}); });
    crew.Run(1.5);
    // The first box was there for all five pieces, 10 + 5. The second got two, 10 + 2, and what it
    // missed did not go to the first.
    CHECK(first.RemainingPieces() == 15);
    CHECK(second.RemainingPieces() == 12);
    CHECK_FALSE(machine.IsRunning());
}

TEST_CASE("buyers of pieces read before they pay whether there is a toolbox in the machine") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    host.Do([] { ShopStateManager::Instance()->ServerMarkToolboxBought(); });
    auto& machine =
        host.Do([]() -> ToolboxRefillMachine& { return *GameObject::Find<ToolboxRefillMachine>(); });
    Desk desk(crew, "toolbox-shop");
    desk.SitDown(guest);
    // Searches all texts of the guest's station for a part of the warning, so the test doesn't
    // depend on which label shows it.
    auto warns = [&] {
        return guest.Do([&] {
            for (UiText* text : desk.Station(guest).gameObject.GetAllInChildren<UiText>())
                if (text->text->find("no toolbox") != std::string::npos) return true;
            return false;
        });
    };
    CHECK(warns());
    // Turns a point in the machine's own space into one in the world, so that the host stands in
    // front of it and looks into it.
    auto at = [&](Vector3 local) { return host.Do([&] { return machine.transform.ToWorldPoint(local); }); };
    host.Stand(at({0.2f, 0, 2.2f}), at({0, 1, 0.3f}));
    host.Do([&] {
        GameObject& box = Instantiate(*Assets::LoadTemplate("Prefabs/Tools/Toolbox"), {}, {});
        NetworkServer::Spawn(box);
        // Goes straight into the host's hands; where the box was spawned doesn't matter.
        host.Body()->gameObject.Get<NetworkItemSync>()->ServerGiveItem(box.Get<Toolbox>());
    });
    crew.Run(1);
    host.Tap(Key::E); // puts it there
    // Leaves time for the trigger to notice the box and for the guest's screen to follow.
    crew.Run(1.5);
    CHECK(!warns());
}

TEST_CASE("a refill ends with the world that paid for it") {
    KeptFiles files;
    PlayerCrew crew(1);
    PlayingMember& host = crew.Host();
    auto& machine =
        host.Do([]() -> ToolboxRefillMachine& { return *GameObject::Find<ToolboxRefillMachine>(); });
    // Without a checkpoint there would be nothing to load below.
    REQUIRE(Save(crew));
    // Far more pieces than a second can pour, so the refill can't have ended by itself before the
    // load.
    CHECK(host.Do([&] { return machine.ServerStartRefill(1000); }));
    crew.Run(1);
    host.Do([] { SaveManager::Instance()->LoadCheckpoint(); });
    // Loading takes a while, so this waits until it is over, for 60 seconds at most.
    crew.RunUntil([&] { return !host.Do(&SaveManager::LoadInProgress); }, 60);
    CHECK_FALSE(machine.IsRunning());
    // A new refill is refused while one runs, so this shows that nothing of the old one is left.
    CHECK(host.Do([&] { return machine.ServerStartRefill(1); }));
}

TEST_CASE("a wardrobe dresses its owner, and nobody else") {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    auto wardrobeOf = [](PlayingMember& member, int room) -> Wardrobe& {
        return member.Do([&]() -> Wardrobe& {
            for (auto* wardrobe : GameObject::FindAll<Wardrobe>())
                if (wardrobe->PlayerIndex() == room) return *wardrobe;
            // Ends the test if no wardrobe belongs to that room, as there is nothing to return a
            // reference to.
            throw std::runtime_error("no wardrobe");
        });
    };
    // Always the guest's coat; the argument only chooses which peer is asked about it.
    auto coat = [&](PlayingMember& seenBy) {
        return seenBy.Do([&] { return CoatColors::Of(guest.Player()->steamId); });
    };
    const Color first = coat(host);
    CHECK(first != host.Do([&] { return CoatColors::Of(host.Player()->steamId); })); // to tell friends apart
    // From the room's middle its owner presses the right button, and takes the coat.
    auto use = [&](PlayingMember& who, Vector3 onWardrobe) {
        // Room 1 is the guest's, also when the host is the one who tries. Each member aims at its
        // own copy of the wardrobe.
        Wardrobe& wardrobe = wardrobeOf(who, 1);
        who.Stand(wardrobe.transform.ToWorldPoint({0, 0, 1.5f}), wardrobe.transform.ToWorldPoint(onWardrobe));
        crew.Run(0.6);
        who.Tap(Key::E);
        crew.Run(1);
    };
    const Vector3 nextButton{0.37f, 1.6f, 0.64f}, hungCoat{-0.25f, 1.3f, 0.3f};
    // Neither of the host's tries may do anything. Had the button worked, another coat would be
    // hanging there, and the guest would put that one on and fail the check below.
    use(host, nextButton);
    use(host, hungCoat);
    use(guest, hungCoat); // the guest is already wearing this one
    CHECK(coat(host) == first);
    use(guest, nextButton);
    TakePicture(crew, guest, "wardrobe");
    use(guest, hungCoat);
    CHECK(coat(host) != first);
    // Both peers have to agree on the new colour, not just the one who pressed.
    CHECK(coat(guest) == coat(host));
    Transform& hung = *wardrobeOf(guest, 1).transform.FindChild("Rail/Swap");
    CHECK(guest.Do([&] { return Angle(hung.LocalRotation(), Quaternion()); }) <
          1); // with its front facing the room
    TakePicture(crew, guest, "wardrobe-after");

    // The next coat costs money, so the ring has four; saves identify coats by their ids.
    host.Do([&] {
        auto* coats = CoatWardrobeManager::Instance();
        uint64_t id = guest.Player()->steamId;
        // Indices 0 to 3 are owned, so 4 is the first that has to be bought. It can't be worn
        // before that, nor bought twice.
        CHECK(coats->GetOwnedIndices(id).size() == 4);
        CHECK_FALSE(coats->ServerEquip(id, 4));
        CHECK(coats->ServerBuy(id, 4));
        CHECK_FALSE(coats->ServerBuy(id, 4));
        CHECK_FALSE(coats->ServerBuy(id, 64));
    });
    use(guest, hungCoat); // it is already hanging there
    host.Do([&] {
        auto* coats = CoatWardrobeManager::Instance();
        uint64_t id = guest.Player()->steamId;
        CHECK(coats->GetEquipped(id) == 4);
        CoatSaveData saved = coats->GetSaveData();
        // A reference into the saved data, so the edits below are part of what gets loaded.
        CoatPlayerSaveEntry& entry = saved.players.back();
        CHECK(entry.equippedCoatId == "yolk");
        // An id that no coat has must be skipped without harm to the rest of the entry.
        entry.ownedCoatIds.push_back("gone");
        // Changes coats first, so that the 4 checked below can only come from the load.
        coats->ServerEquip(id, 0);
        coats->LoadSaveData(saved);
        CHECK(coats->GetEquipped(id) == 4);
        // Now the worn coat is no longer among the owned ones, and the load falls back on the
        // first.
        entry.ownedCoatIds = {"gone"};
        coats->LoadSaveData(saved);
        CHECK(coats->GetEquipped(id) == 0);
    });
}
