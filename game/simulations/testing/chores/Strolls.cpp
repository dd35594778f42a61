// Chores without tools
#include "engine/objects/GameObject.h"
#include "game/computer/ComputerStation.h"
#include "game/facility/Bed.h"
#include "game/player/Interactable.h"
#include "game/player/InteractionStation.h"
#include "game/player/Player.h"
#include "game/simulations/testing/Chore.h"
#include "game/simulations/testing/Worker.h"

static Routine Stroll(Worker& me) {
    static constexpr Vector3 sights[] = {{0, 0, -16}, {0, -1.5f, -8}, {16, 0, 10}, {-16, 0, 4},
                                         {0, 0, 16},  {-22, 0, 12},   {4, 0, -23}, {-13, 0, -13}};
    co_await me.WalkTo(sights[me.random.Int(0, int(std::size(sights)))], 1);
    co_await me.LookAt(me.Eyes() + me.random.OnSphere());
    co_await Seconds{double(me.random.Float(0, 2))};
}
static Chore s_stroll("strolls", {0.5f, 0.5f, 0.5f}, Stroll);

// Buttons, levers, doors, keys: workers try whatever is there, and then whatever is right next to it, as a machine may
// have asked for a badge first. Beds are for the night.
static Routine Tinker(Worker& me) {
    std::optional<Vector3> machine;
    for (int things = me.random.Int(1, 7); things > 0 && me.IsFit(); --things) {
        std::vector<Interactable*> all = GameObject::FindAll<Interactable>();
        std::erase_if(all, [&](Interactable* each) {
            return dynamic_cast<Bed*>(each) ||
                   (machine && Distance(each->transform.Position(), *machine) > 2);
        });
        if (all.empty()) co_return;
        Ref<Interactable> thing = all[size_t(me.random.Int(0, int(all.size())))];
        Vector3 place = thing->transform.Position();
        if (!me.CanReach(place)) co_return;
        me.Note("tries '" + thing->gameObject.name + "' of '" + thing->transform.Root().gameObject.name +
                "'");
        if (!machine) co_await me.WalkTo(place, 1.2f);
        machine = place;
        bool done;
        if (thing) co_await me.Use(thing, done);
        co_await Seconds{double(me.random.Float(0.2f, 2))};
    }
}
static Chore s_tinker("tinkers", {0.5f, 0.5f, 1}, Tinker);

// Chairs, carts, games: anything to sit or stand at, except desks, which are work
static Routine Sit(Worker& me) {
    std::vector<InteractionStation*> seats = GameObject::FindAll<InteractionStation>();
    std::erase_if(seats, [](InteractionStation* each) {
        return dynamic_cast<ComputerStation*>(each) || each->IsOccupied();
    });
    if (seats.empty()) co_return;
    Ref<InteractionStation> seat = seats[size_t(me.random.Int(0, int(seats.size())))];
    Vector3 place = seat->transform.Position();
    if (!me.CanReach(place)) co_return;
    me.Note("sits down at '" + seat->gameObject.name + "'");
    co_await me.WalkTo(place, 1.4f);
    bool done;
    if (seat) co_await me.Use(seat, done);
    co_await Seconds{0.8};
    static constexpr Key keys[] = {Key::W, Key::W, Key::A, Key::D, Key::S, Key::Space};
    for (int moves = me.random.Int(2, 9); moves > 0 && Player::Local()->CurrentStation(); --moves) {
        co_await me.HoldFor(keys[me.random.Int(0, int(std::size(keys)))], double(me.random.Float(0.1f, 2)));
        if (me.random.Value() < 0.4f) co_await me.Click();
    }
    co_await me.StandUp();
}
static Chore s_sit("sits", {0.5f, 0.5f, 1}, Sit);

// Takes something that is lying around, and finds out what it does.
static Routine TryItem(Worker& me) {
    std::vector<HeldItem*> items = GameObject::FindAll<HeldItem>();
    Ref<HeldItem> item = items.at(size_t(me.random.Int(0, int(items.size()))));
    bool isReady;
    co_await me.Take([item](HeldItem& each) { return &each == item.Get(); }, isReady);
    if (!isReady) co_return;
    me.Note("tries '" + item->gameObject.name + "'");
    for (int tries = me.random.Int(1, 5); tries > 0 && me.IsFit(); --tries) {
        Vector3 aside = me.random.OnSphere();
        aside.y *= 0.5f;
        co_await me.Strike(me.Eyes() + aside, me.random.Value() < 0.7f ? "leftButton" : "rightButton",
                           me.random.Float(0.1f, 3));
    }
    if (me.random.Value() < 0.5f) co_await me.Tap(Key::Q);
}
static Chore s_tryItem("tries something", {0.5f, 0.5f, 1}, TryItem);
