// Work at computers: whatever is there is pressed, and the shop sells tools.
#include "engine/objects/GameObject.h"
#include "engine/ui/controls/Button.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/computer/ComputerStation.h"
#include "game/events/heat/CreatureWarningDirector.h"
#include "game/shop/ShopDispenser.h"
#include "game/simulations/testing/Chore.h"
#include "game/simulations/testing/Worker.h"
#include "game/simulations/testing/chores/Puzzles.h"

static ComputerStation& DeskOf(const std::string& id) {
    for (ComputerStation* desk : GameObject::FindAll<ComputerStation>())
        if (desk->gameObject.id == id) return *desk;
    throw std::runtime_error("there is no desk " + id);
}

static Routine UseDesk(Worker& me) {
    std::vector<ComputerStation*> desks = GameObject::FindAll<ComputerStation>();
    Ref<ComputerStation> desk = desks.at(size_t(me.random.Int(0, int(desks.size()))));
    me.Note("goes to the desk '" + desk->gameObject.id + "'");
    bool sits;
    co_await me.SitDown(desk, sits);
    if (sits) me.Note("works at the desk '" + desk->gameObject.id + "'");
    for (int clicks = me.random.Int(2, 9); clicks > 0 && me.Computer(); --clicks) {
        std::vector<Button*> buttons = desk->gameObject.GetAllInChildren<Button>();
        if (buttons.empty()) break;
        co_await me.ClickOn(buttons[size_t(me.random.Int(0, int(buttons.size())))]->rect);
    }
    co_await me.StandUp();
}
static Chore s_useDesk("uses a desk", {0.5f, 0.5f, 1}, UseDesk);

// Leafs through the goods, pays for as many as there is money for, and takes what falls out. Who wants to pay less
// plays a puzzle.
static Routine Shop(Worker& me) {
    ComputerStation& desk = DeskOf("item-shop");
    me.Note("goes shopping");
    bool sits;
    co_await me.SitDown(desk, sits);
    if (!sits) co_return;
    me.Note("looks at goods");
    for (int pages = me.random.Int(3, 9); pages > 0; --pages) {
        co_await me.ClickOn(me.random.Value() < 0.3f ? "Previous" : "Next");
        if (me.random.Value() < 0.5f) co_await me.ClickOn("AddToCart");
    }
    co_await me.ClickOn("ViewCart");
    co_await Seconds{0.5};
    for (int goods = 0; goods < 9 && !me.Find("Discount"); ++goods) co_await me.ClickOn("Minus");
    bool isCheaper = !me.Find("Pay") || me.random.Value() < 0.5f;
    me.Note("buys");
    co_await me.ClickOn(isCheaper ? "Discount" : "Pay");
    if (isCheaper) co_await SolvePuzzle(me);
    co_await Seconds{0.5};
    co_await me.ClickOn("Ok");
    co_await me.StandUp();
    Vector3 hatch = desk.GetShopDispenser()->transform.Position();
    auto isGoods = [hatch](HeldItem& item) { return Distance(item.transform.Position(), hatch) < 2; };
    co_await me.Take(isGoods, sits);
}
static Chore s_shop("shops", {0.5f, 0.5f, 1}, Shop);

static Routine PlayPuzzles(Worker& me) {
    bool sits;
    co_await me.SitDown(DeskOf("puzzle-station"), sits);
    if (!sits) co_return;
    if (!me.Find("Cancel")) {
        std::vector<Button*> puzzles = me.Computer()->gameObject.GetAllInChildren<Button>();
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
