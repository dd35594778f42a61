// Buying things at the shop's computer. EGGSHIFT_PICTURES=FOLDER keeps the pictures there.
#include "game/shop/ShopApp.h"

#include "engine/math/Random.h"
#include "engine/net/testing/LyingHost.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Button.h"
#include "game/apps/EfficiencyDisplayApp.h"
#include "game/computer/testing/Desk.h"
#include "game/economy/FinanceManager.h"
#include "game/facility/BadgeReader.h"
#include "game/notices/testing/Told.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/testing/TakePicture.h"
#include "game/scaffold/Toolbox.h"
#include "game/scanner/ScannerShopApp.h"
#include "game/scanner/ScannerUpgradeManager.h"
#include "game/shop/CoatShopApp.h"
#include "game/shop/CoatWardrobeManager.h"
#include "game/shop/ShopCatalogRow.h"
#include "game/shop/ShopStateManager.h"
#include "game/shop/ToolboxRefillMachine.h"
#include "game/tools/Hammer.h"
#include "game/tools/Pickaxe.h"
#include "game/words/LocalizationManager.h"
#include "game/words/LocalizedText.h"

#include <doctest/doctest.h>

// A good's slot in the shop; `times` skips that many catalogs that also list it.
static int SlotOf(PlayingMember& member, const std::string& item, int times = 0) {
    return member.Do([&] {
        int slot = 0;
        for (const char* catalog : {"Tools", "Supplies", "Scaffolding", "Special"})
            for (const auto& each :
                 Assets::Load<ShopCatalog>(std::string("Shop Catalogs/") + catalog)->items) {
                if (each->name == item && times-- == 0) return slot;
                ++slot;
            }
        throw std::runtime_error("nobody sells " + item);
    });
}

// Whether a screen shows this text.
static bool Reads(const ComputerApp& app, const char* key) {
    return std::ranges::any_of(app.gameObject.GetAllInChildren<UiText>(), [&](const UiText* text) {
        return *text->text == LocalizationManager::Get(key);
    });
}

TEST_CASE("a player sits down, buys a pickaxe, and it drops from the dispenser" *
          doctest::test_suite("desks")) {
    PlayerCrew crew(1);
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    Desk desk(crew, "item-shop");
    desk.SignIn(guest);
    desk.SitDown(guest);
    auto pickaxes = [&] { return guest.Do([] { return GameObject::FindAll<Pickaxe>().size(); }); };
    auto balance = [&] { return guest.Player()->balanceCents.Get(); };
    size_t before = pickaxes();
    for (const char* button : {"Next", "Previous", "AddToCart"}) {
        desk.Click(guest, button);
        crew.Run(0.3);
    }
    TakePicture(crew, guest, "shop");
    desk.Click(guest, "ViewCart");
    crew.Run(0.5);
    TakePicture(crew, guest, "cart");
    desk.Click(guest, "Pay"); // $26.59, and the balance is only $20
    crew.Run(0.5);
    TakePicture(crew, guest, "too-dear");
    CHECK(guest.Do([&] { return Reads(*desk.On<ShopApp>(guest), "Shop_Result_InsufficientFunds"); }));
    desk.Click(guest, "Ok");
    CHECK(balance() == 2000);

    host.Do([&] { FinanceManager::Credit(guest.Player()->steamId, 10000, "", "Reason_Deposit_Payout"); });
    crew.Run(0.5);
    desk.PointAt(guest, "Pay");
    for (int clicks = 0; clicks < 3; ++clicks) { // somebody is in a hurry
        guest.HoldButton();
        crew.Frame();
        guest.HoldButton("leftButton", false);
        crew.Frame();
    }
    crew.Run(1);
    TakePicture(crew, guest, "bought");
    CHECK(balance() == 12000 - 1999 - 500 - 160);
    crew.Run(3);
    CHECK(pickaxes() == before + 1);
    desk.Click(guest, "Ok");
    desk.Click(guest, "AddToCart");

    // Players who join later find the cart as it is.
    PlayingMember& late = crew.Join();
    crew.RunUntil([&] { return late.InWorld(); }, 30);
    crew.Run(0.5);
    CHECK(late.Do([&] { return desk.On<ShopApp>(late)->ComputeCartBreakdown().total; }) == 2659);
}

TEST_CASE("two shops share one stock, and take money only for what they hand out" *
          doctest::test_suite("desks")) {
    PlayerCrew crew(1);
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    // Three hammers are left, and two catalogs list them.
    for (PlayingMember* member : {&host, &guest})
        member->Do([] { Assets::Load<ShopItemData>("Shop Items/Hammer")->maxPurchases = 3; });
    const int Hammer = SlotOf(host, "Hammer"), SameHammer = SlotOf(host, "Hammer", 1);
    const int Toolbox = SlotOf(host, "Toolbox"), Spike = SlotOf(host, "ShoringSpike");
    Desk ours(crew, "item-shop"), theirs(crew, "crew-screen");
    theirs.Open<ShopApp>("Prefabs/Shop/ItemShop");
    for (auto [desk, member] : {std::pair(&ours, &host), {&theirs, &guest}}) {
        host.Do(
            [&] { FinanceManager::Credit(member->Player()->steamId, 8000, "", "Reason_Deposit_Payout"); });
        desk->SignIn(*member);
        desk->SitDown(*member);
    }
    ShopApp &hosts = *ours.On<ShopApp>(host), &guests = *theirs.On<ShopApp>(guest);
    host.Do([&] { // a closed catalog says what opens it
        for (ShopCatalogRow* row : ours.Station(host).gameObject.GetAllInChildren<ShopCatalogRow>())
            if (!row->button->Interactable()) row->gameObject.name = "Closed";
    });
    ours.Click(host, "Closed");
    crew.Run(1);
    CHECK(LastTip(host) == "Tip_OpensWithOrder");
    auto hammers = [&] { return guest.Do([] { return int(GameObject::FindAll<::Hammer>().size()); }); };
    int before = hammers();

    host.Do([&] {
        for (int slot : {Hammer, Hammer, SameHammer, SameHammer, Toolbox, -1, 99})
            hosts.Send<&ShopApp::CmdAddToCart>(slot);
        hosts.Send<&ShopApp::CmdNavigate>(ShopApp::Screen::Cart);
    });
    guest.Do([&] {
        for (int slot : {Hammer, Hammer, Spike, Spike}) guests.Send<&ShopApp::CmdAddToCart>(slot);
        guests.Send<&ShopApp::CmdRemoveFromCart>(Spike);
        guests.Send<&ShopApp::CmdNavigate>(ShopApp::Screen::Cart);
        ours.On<ShopApp>(guest)->Send<&ShopApp::CmdRemoveCartLine>(Hammer); // that desk is taken
    });
    crew.Run(0.5);
    auto inCart = [&](ShopApp& app, PlayingMember& member) {
        return member.Do([&] { return app.ComputeCartBreakdown().itemCount; });
    };
    CHECK(inCart(hosts, host) == 2); // the second catalog is still closed
    host.Do([&] { ShopApp::ServerDebugUnlockAllCatalogs(); });
    host.Do([&] {
        for (int i = 0; i < 2; ++i) hosts.Send<&ShopApp::CmdAddToCart>(SameHammer);
    });
    crew.Run(0.5);
    CHECK(inCart(hosts, host) == 3);
    CHECK(inCart(guests, guest) == 3);

    // Both pay at once, and the host is nearer.
    host.Do([&] { hosts.Send<&ShopApp::CmdStartCheckout>(false); });
    guest.Do([&] { guests.Send<&ShopApp::CmdStartCheckout>(false); });
    crew.Run(1);
    TakePicture(crew, guest, "sold-out");
    CHECK(host.Player()->balanceCents == 10000 - 3 * 999 - 900 - 240);
    CHECK(guest.Player()->balanceCents == 10000);
    CHECK(inCart(guests, guest) == 3); // and can still be corrected
    guest.Do([&] {
        guests.Send<&ShopApp::CmdNavigate>(ShopApp::Screen::Cart);
        guests.Send<&ShopApp::CmdRemoveCartLine>(Hammer);
        guests.Send<&ShopApp::CmdStartCheckout>(false);
    });
    crew.Run(4);
    CHECK(guest.Player()->balanceCents == 10000 - 999 - 200 - 80);
    CHECK(hammers() == before + 3);
}

TEST_CASE("a puzzle makes a purchase cheaper, if badge and money are still there when it is solved" *
          doctest::test_suite("desks")) {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    for (PlayingMember* member : {&host, &guest})
        member->Do([] {
            Assets::LoadTemplate("Prefabs/Shop/ItemShop")->Get<ShopApp>()->puzzlePrefabs = {
                Assets::LoadTemplate("Prefabs/Computer/CrewScreen")->Get<ComputerApp>()};
        });
    Desk desk(crew, "crew-screen");
    host.Do([&] { desk.Station(host).CloseApp(desk.On<ComputerApp>(host)); });
    ShopApp& shop = *desk.Open<ShopApp>("Prefabs/Shop/ItemShop");
    desk.SignIn(guest);
    desk.SitDown(guest);
    const int Shovel = SlotOf(host, "Shovel"); // $19.19 in total
    auto order = [&] {
        guest.Do([&] {
            auto* app = desk.On<ShopApp>(guest);
            app->Send<&ShopApp::CmdNavigate>(ShopApp::Screen::Cart);
            app->Send<&ShopApp::CmdStartCheckout>(true);
            app->Send<&ShopApp::CmdRemoveCartLine>(Shovel); // too late for that
        });
        crew.Run(1);
        auto* puzzle = desk.On<EfficiencyDisplayApp>(host);
        REQUIRE(puzzle);
        return puzzle;
    };
    guest.Do([&] { desk.On<ShopApp>(guest)->Send<&ShopApp::CmdAddToCart>(Shovel); });
    crew.Run(0.3);

    ComputerApp* puzzle = order();
    host.Do([&] { puzzle->Cancel(0); });
    crew.Run(1);
    puzzle = order();
    host.Do([&] {
        desk.Station(host).GetBadgeReader()->ServerRemoveBadge(true);
        puzzle->Complete(0);
    });
    crew.Run(1);
    CHECK(guest.Player()->balanceCents == 2000);
    desk.SignIn(guest);
    puzzle = order();
    host.Do([&] { puzzle->Complete(0); });
    crew.Run(1);
    CHECK(guest.Player()->balanceCents == 2000 - 1536);
    CHECK(host.Do([&] { return shop.ComputeCartBreakdown().itemCount; }) == 0);
    host.Do([] { // the shovel fell somewhere on the desk, where the next buyer's key could take it
        for (SwingItem* tool : GameObject::FindAll<SwingItem>()) Destroy(tool->gameObject);
    });

    // A buyer who loses the connection during a puzzle pays nothing, and the next one finds a working desk.
    uint64_t buyer = guest.Player()->steamId;
    host.Do([&] { FinanceManager::Credit(buyer, 1536, "", "Reason_Deposit_Payout"); });
    guest.Do([&] { desk.On<ShopApp>(guest)->Send<&ShopApp::CmdAddToCart>(Shovel); });
    puzzle = order();
    crew.Drop(guest);
    crew.RunUntil([&] { return host.Do([&] { return !desk.Station(host).IsOccupied(); }); }, 60);
    host.Do([&] { puzzle->Complete(0); });
    crew.Run(1);
    CHECK(host.Do([&] { return FinanceManager::GetAccount(buyer)->balance; }) == 2000);
    desk.SignIn(host);
    desk.SitDown(host);
    host.Do([&] {
        shop.Send<&ShopApp::CmdNavigate>(ShopApp::Screen::Cart);
        shop.Send<&ShopApp::CmdStartCheckout>(false);
    });
    crew.Run(0.5);
    CHECK(host.Player()->balanceCents == 2000 - 1919);
}

TEST_CASE("refills and coats are paid once" * doctest::test_suite("desks")) {
    PlayerCrew crew(1);
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.08, .loss = 0.05});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    host.Do([&] { FinanceManager::Credit(guest.Player()->steamId, 3000, "", "Reason_Deposit_Payout"); });
    auto balance = [&] { return guest.Player()->balanceCents.Get(); };

    Desk refills(crew, "toolbox-shop");
    auto isLocked = [&] { return guest.Do([&] { return refills.Station(guest).GetBadgeReader()->Locked; }); };
    crew.Run(0.2);
    CHECK(isLocked());
    host.Do([] { // the crew's own toolbox, which cost nothing
        const Transform& machine = GameObject::Find<ToolboxRefillMachine>()->transform;
        GameObject::Find<Toolbox>()->transform.SetPosition(machine.ToWorldPoint({0, 0.3f, 0.66f}));
    });
    crew.Run(1.5);
    CHECK_FALSE(isLocked());
    refills.SignIn(guest);
    refills.SitDown(guest);
    TakePicture(crew, guest, "refills");
    for (int i = 0; i < 2; ++i) { // the machine is still at work the second time
        refills.Click(guest, "Pay");
        crew.Run(0.5);
        if (i) TakePicture(crew, guest, "refill-busy");
        refills.Click(guest, "Ok");
        crew.Run(0.5);
        CHECK(balance() == 5000 - 500);
    }
    refills.StandUp(guest);

    Desk coats(crew, "coat-shop");
    constexpr int Yellow = 4;
    coats.SignIn(guest);
    coats.SitDown(guest);
    guest.Do([&] { coats.On<CoatShopApp>(guest)->Send<&CoatShopApp::CmdSelectCoat>(Yellow); });
    crew.Run(0.5);
    TakePicture(crew, guest, "coats");
    coats.PointAt(guest, "Pay");
    for (int clicks = 0; clicks < 2; ++clicks) { // the second one while the first is on its way
        guest.HoldButton();
        crew.Frame();
        guest.HoldButton("leftButton", false);
        crew.Frame();
    }
    crew.Run(0.8);
    TakePicture(crew, guest, "coat-bought");
    CHECK(guest.Do(
        [&] { return Reads(*coats.On<CoatShopApp>(guest), "CoatShop_Result_PurchaseComplete"); }));
    CHECK(balance() == 4500 - 1350);
    CHECK(
        guest.Do([&] { return CoatWardrobeManager::Instance()->IsOwned(guest.Player()->steamId, Yellow); }));

    // Everybody has some from the start. They can't be bought, and whoever tries is told where they hang.
    CoatShopApp& app = *coats.On<CoatShopApp>(guest);
    guest.Do([&] { app.Send<&CoatShopApp::CmdSelectCoat>(0); });
    crew.Run(0.5);
    auto& pay = *app.transform.FindChild("Body/Bill/Pay")->gameObject.Get<Button>();
    CHECK(!pay.Interactable());
    coats.Click(guest, "Pay");
    crew.Run(0.5);
    CHECK(guest.Do([&] { return Reads(app, "CoatShop_Result_AlreadyOwned"); }));
}

TEST_CASE("upgrades of the scanner cost more each time, until there are no more" *
          doctest::test_suite("desks")) {
    PlayerCrew crew(2);
    PlayingMember &host = crew.Host(), &guest = crew[1];
    host.Do([&] { FinanceManager::Credit(guest.Player()->steamId, 100000, "", "Reason_Deposit_Payout"); });
    Desk desk(crew, "crew-screen");
    host.Do([&] { desk.Station(host).CloseApp(desk.On<ComputerApp>(host)); });
    desk.Open<ScannerShopApp>("Prefabs/Shop/ScannerShop");
    desk.SignIn(guest);
    desk.SitDown(guest);
    constexpr int Sensitivity = 4;
    auto& app = *desk.On<ScannerShopApp>(guest);
    guest.Do([&] { app.Send<&ScannerShopApp::CmdSelectPackage>(Sensitivity); });
    auto& upgrades = guest.Do([]() -> ScannerUpgradeManager& { return *ScannerUpgradeManager::Instance(); });
    for (int spent : {5000, 15000, 15000}) {
        CHECK(upgrades.IsTypeUnlocked(ResourceType::EggContainmentSac) ==
              upgrades.IsMaxed(ScannerUpgrade::Sensitivity));
        guest.Do([&] {
            app.Send<&ScannerShopApp::CmdNavigate>(CheckoutApp::Screen::Shop);
            app.Send<&ScannerShopApp::CmdStartCheckout>(false);
            app.Send<&ScannerShopApp::CmdStartCheckout>(false);
        });
        crew.Run(0.5);
        CHECK(guest.Player()->balanceCents == 102000 - spent);
    }
    guest.Do([&] { app.Send<&ScannerShopApp::CmdNavigate>(CheckoutApp::Screen::Shop); });
    crew.Run(1);
    TakePicture(crew, guest, "scanner-shop");
    CHECK(upgrades.LevelsLeft() == 16);
    host.Do([] {
        auto& ours = *ScannerUpgradeManager::Instance();
        ours.LoadSaveData({.depthLevel = -3, .sensitivityLevel = 70});
        CHECK(ours.LevelsLeft() == 16);
    });
}

TEST_CASE("no player crashes on goods and levels that a host has made up" * doctest::test_suite("desks")) {
    PlayerCrew crew(2);
    PlayingMember& guest = crew[1];
    crew.Run(0.5);
    Random random(1);
    for (int lies = 0; lies < 20; ++lies) {
        guest.Do([&] {
            LyingHost::TellOf(*GameObject::Find<ShopApp>(), random);
            LyingHost::TellOf(*ShopStateManager::Instance(), random);
            LyingHost::TellOf(*ScannerUpgradeManager::Instance(), random);
        });
        crew.Frame();
    }
    CHECK(guest.InWorld());
}

TEST_CASE("a player who is too late at the shop's desk sees the same screen as the buyer" *
          doctest::test_suite("desks")) {
    PlayerCrew crew(1);
    PlayingMember &host = crew.Host(), &guest = crew.Join({.delay = 0.4});
    crew.RunUntil([&] { return guest.InWorld(); }, 30);
    crew.Run(1);
    Desk desk(crew, "item-shop");
    auto showsCart = [&](PlayingMember& member) {
        return member.Do([&] {
            for (Button* button : desk.On<ShopApp>(member)->gameObject.GetAllInChildren<Button>())
                if (button->gameObject.name == "ViewCart") return false;
            return true;
        });
    };
    desk.SitDown(guest);
    crew.Run(1);
    desk.PointAt(guest, "ViewCart");
    crew.Run(0.5);
    desk.StandUp(guest);
    crew.SitDownTogether(host, guest, desk.Station(host));
    crew.Run(0.1); // until the screen is in view
    guest.HoldButton(), crew.Frame();
    guest.HoldButton("leftButton", false), crew.Run(0.5);
    CHECK(showsCart(guest));
    crew.Run(2);
    REQUIRE_FALSE(guest.Body()->CurrentStation());
    CHECK_FALSE(showsCart(host));
    CHECK_FALSE(showsCart(guest));
}
