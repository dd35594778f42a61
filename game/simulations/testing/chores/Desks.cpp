// Work at computers: workers press whatever is there, and buy tools in the shop.
#include "engine/objects/GameObject.h"
#include "engine/ui/canvas/UiText.h"
#include "engine/ui/controls/Button.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/computer/ComputerStation.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/events/heat/CreatureWarningDirector.h"
#include "game/shop/PackageRow.h"
#include "game/shop/ShopCatalogRow.h"
#include "game/shop/ShopDispenser.h"
#include "game/simulations/testing/Chore.h"
#include "game/simulations/testing/Worker.h"
#include "game/simulations/testing/chores/Skills.h"
#include "game/words/LocalizationManager.h"

// Seats workers at computers and has them click through the screens: random buttons, the shop,
// puzzles, the calming station, the scanner and its upgrades. Each routine gets a desk, mostly by
// its id through DeskOf, sits down, clicks on elements of the screen and stands up again.
// SolvePuzzle is shared by the shop's discount, the puzzle station and the calming station. Buy is
// there for other chores too: it looks for one given item and reports through has whether the
// worker got it. An unknown id throws a runtime_error.
static ComputerStation& DeskOf(const std::string& id) {
    if (GameObject* desk = GameObject::FindById(id)) return *desk->Get<ComputerStation>();
    throw std::runtime_error("there is no desk " + id);
}

static Routine UseDesk(Worker& me) {
    std::vector<ComputerStation*> desks = GameObject::FindAll<ComputerStation>();
    Ref<ComputerStation> desk = desks.at(size_t(me.random.Int(0, int(desks.size()))));
    me.Note("goes to the desk '" + desk->gameObject.id + "'");
    bool sits;
    co_await me.SitDown(desk, sits);
    if (sits) me.Note("works at the desk '" + desk->gameObject.id + "'");
    // The computer is asked for before each click, since the last one may have ended the session.
    for (int clicks = me.random.Int(2, 9); clicks > 0 && me.Computer(); --clicks) {
        // Collected anew each time, because a click can change the page and the buttons on it.
        std::vector<Button*> buttons = desk->gameObject.GetAllInChildren<Button>();
        if (buttons.empty()) break;
        co_await me.ClickOn(buttons[size_t(me.random.Int(0, int(buttons.size())))]->rect);
    }
    co_await me.StandUp();
}
static Chore s_useDesk("uses a desk", {0.5f, 0.5f, 1}, UseDesk);

// Leafs through all catalogs until the card shows the item. Without enough money, the worker gets nothing.
Routine Buy(Worker& me, std::string item, bool& has) {
    ComputerStation& desk = DeskOf("item-shop");
    me.Note("goes to buy: " + item);
    co_await me.SitDown(desk, has);
    // Until here, has tells whether the worker sits. It goes back to false at once, so that a
    // search without success doesn't report an item.
    if (!std::exchange(has, false)) co_return;
    // Compares the name on the card with the translation of the item's key, so it works in
    // whatever language is set. A missing card counts as not shown.
    auto isShown = [&] {
        const RectTransform* offer = me.Find("Offer");
        const UiText* name = offer ? offer->transform.FindChild("Name")->gameObject.Get<UiText>() : nullptr;
        return name && *name->text == LocalizationManager::Get("Item_" + item);
    };
    for (const char* button : {"Ok", "Back"})
        co_await me.ClickOn(button); // somebody's last order may still be shown
    co_await Seconds{0.5};
    // Bounds the leafing in one catalog, in case the Next button never goes away.
    constexpr int MostGoods = 12;
    for (ShopCatalogRow* catalog : desk.gameObject.GetAllInChildren<ShopCatalogRow>()) {
        // Has to come before the click on the next catalog, which would replace the card that was
        // just found.
        if (isShown()) break;
        co_await me.ClickOn(catalog->button->rect);
        for (int goods = 0; goods < MostGoods && !isShown() && me.Find("Next"); ++goods)
            co_await me.ClickOn("Next");
    }
    // Kept for later, as the card is no longer there to ask after paying and standing up.
    bool isFound = isShown();
    if (isFound) {
        // The order matters, as the clicks lead from the card to the cart, to paying and to
        // closing the order.
        for (const char* button : {"AddToCart", "ViewCart", "Pay", "Ok"}) {
            co_await me.ClickOn(button);
            co_await Seconds{0.7};
        }
    }
    co_await me.StandUp();
    co_await me.TakeBadge();
    Vector3 hatch = desk.GetShopDispenser()->transform.Position();
    // Both tests are needed: the same kind of item may lie elsewhere, and somebody else's goods
    // may lie at the hatch.
    auto isIt = [&](HeldItem& each) {
        return each.itemNameKey == "Item_" + item && Distance(each.transform.Position(), hatch) < 3;
    };
    // Only this can set has to true again, so true means an item in the hands and not merely an
    // order.
    if (isFound) co_await me.Take(isIt, has);
}

// Leafs through the goods, pays for as many as there is money for, and takes what falls out. A worker who wants a
// discount plays a puzzle.
static Routine Shop(Worker& me) {
    ComputerStation& desk = DeskOf("item-shop");
    me.Note("goes shopping");
    bool sits;
    co_await me.SitDown(desk, sits);
    if (!sits) co_return;
    me.Note("looks at goods");
    for (int pages = me.random.Int(3, 9); pages > 0; --pages) {
        // Going forward is likelier than going back, and about every second page adds to the cart:
        // six pages give about three goods.
        co_await me.ClickOn(me.random.Value() < 0.3f ? "Previous" : "Next");
        if (me.random.Value() < 0.5f) co_await me.ClickOn("AddToCart");
    }
    co_await me.ClickOn("ViewCart");
    co_await Seconds{0.5};
    // Takes goods out of the cart until the discount is offered, nine at most. If it is offered at
    // once, the cart stays as it is.
    for (int goods = 0; goods < 9 && !me.Find("Discount"); ++goods) co_await me.ClickOn("Minus");
    // Without a button to pay, the discount is the only way left. With one, half of the workers
    // still choose the puzzle.
    bool isCheaper = !me.Find("Pay") || me.random.Value() < 0.5f;
    me.Note("buys");
    co_await me.ClickOn(isCheaper ? "Discount" : "Pay");
    if (isCheaper) co_await SolvePuzzle(me);
    co_await Seconds{0.5};
    co_await me.ClickOn("Ok");
    co_await me.StandUp();
    Vector3 hatch = desk.GetShopDispenser()->transform.Position();
    // Goes by the place alone, since the routine doesn't remember what it put in the cart.
    auto isGoods = [hatch](HeldItem& item) { return Distance(item.transform.Position(), hatch) < 2; };
    // Here sits only receives the result, which nobody reads.
    co_await me.Take(isGoods, sits);
}
static Chore s_shop("shops", {0.5f, 0.5f, 1}, Shop);

static Routine PlayPuzzles(Worker& me) {
    bool sits;
    co_await me.SitDown(DeskOf("puzzle-station"), sits);
    if (!sits) co_return;
    // With this button on the screen, choosing is skipped and the worker goes straight to solving.
    if (!me.Find("Cancel")) {
        std::vector<Button*> puzzles = me.Computer()->gameObject.GetAllInChildren<Button>();
        // Leaves out the page's other buttons, as only names that begin with Puzzle count.
        std::erase_if(puzzles, [](Button* each) { return !each->gameObject.name.starts_with("Puzzle"); });
        if (!puzzles.empty())
            co_await me.ClickOn(puzzles[size_t(me.random.Int(0, int(puzzles.size())))]->rect);
    }
    co_await SolvePuzzle(me);
    co_await me.StandUp();
}
static Chore s_playPuzzles("plays puzzles", {0.5f, 0.5f, 1}, PlayPuzzles);

static Routine CalmEgg(Worker& me) {
    const auto* calls = CreatureWarningDirector::Instance();
    if (!calls || !calls->WarningActive()) co_return;
    me.Note("goes to calm the egg");
    bool sits;
    co_await me.SitDown(DeskOf("calming-station"), sits);
    if (sits) co_await SolvePuzzle(me);
    co_await me.StandUp();
}
static Chore s_calmEgg("calms the egg", {4, 4, 4}, CalmEgg);

static Routine HoldOn(Worker& me, std::string element, float seconds) {
    // Brings the pointer to the element. The press below names no element, so it acts wherever the
    // pointer is.
    co_await me.ClickOn(element);
    me.HoldButton("leftButton");
    co_await Seconds{double(seconds)};
    me.HoldButton("leftButton", false);
    co_await Seconds{0.3};
}

// All around the egg, at varying heights
static Routine Scan(Worker& me) {
    bool sits;
    me.Note("goes to the scanner");
    co_await me.SitDown(DeskOf("scanner-station"), sits);
    if (sits) me.Note("scans");
    using enum WorkOrderVerb;
    if (DailyTaskManager::AsksFor(BurstArterySacks) || DailyTaskManager::AsksFor(ShredDeposits)) {
        co_await HoldOn(me, "Down", 2); // low finds are the quickest to reach
        if (me.random.Value() < 0.5f) co_await HoldOn(me, "Up", me.random.Float(0.2f, 1)); // if there is such a button
    } else {
        co_await HoldOn(me, me.random.Value() < 0.5f ? "Up" : "Down", me.random.Float(0.2f, 1.5f));
    }
    // Turning after each scan lets the next one see another side. The loop ends early once there
    // is nothing to scan with.
    for (int scans = 0; scans < 3 && me.Find("Scan"); ++scans) {
        co_await me.ClickOn("Scan");
        co_await HoldOn(me, "Right", 1.2f);
    }
    co_await me.StandUp();
}
static Chore s_scan("scans", {0.2f, 0.5f, 0.2f}, Scan);

static Routine UpgradeScanner(Worker& me) {
    bool sits;
    me.Note("goes to improve the scanner");
    co_await me.SitDown(DeskOf("scanner-shop"), sits);
    // Stays empty if the worker couldn't sit down, so that case and a shop without offers both
    // skip the purchase.
    std::vector<PackageRow*> offers;
    if (sits) offers = me.Computer()->gameObject.GetAllInChildren<PackageRow>();
    if (!offers.empty()) { // the first one lets the scanner see deeper
        // Relies on the order in which the rows are found.
        co_await me.ClickOn(offers.front()->button->rect);
        co_await Seconds{0.5};
        co_await me.ClickOn("Pay");
        co_await Seconds{1};
    }
    co_await me.StandUp();
}
static Chore s_upgradeScanner("improves the scanner", {0.2f, 0.2f, 0.2f}, UpgradeScanner);
