// At noon, the machines take back what the egg has paid.
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/arcade/cabinet/ArcadeJoystickStation.h"
#include "game/arcade/prizes/SlotMachine.h"
#include "game/daycycle/BreakManager.h"
#include "game/facility/BadgeReader.h"
#include "game/facility/Lever.h"
#include "game/facility/PushButton.h"
#include "game/player/Player.h"
#include "game/simulations/testing/Chore.h"
#include "game/simulations/testing/Worker.h"

// Sends a worker to the slot machine or an arcade cabinet while the day is in its break phase.
// TakeBreak tosses a coin between Gamble and PlayCabinet; both give up if the reader already has a
// badge, then walk up, use the reader and play. The phase is asked again before each pull of the
// lever and each move at the cabinet, so the worker stops soon after the break ends. Within both
// games, done tells whether the last use worked.
static bool IsBreak() { return BreakManager::Phase() == BreakManager::State::Break; }

static Routine Gamble(Worker& me) {
    if (!IsBreak()) co_return;
    auto& machine = *GameObject::Find<SlotMachine>();
    Ref<BadgeReader> reader = machine.gameObject.GetInChildren<BadgeReader>();
    if (reader->HasBadge()) co_return;
    me.Note("gambles");
    bool done = false;
    co_await me.WalkTo(machine.transform.ToWorldPoint({0, 0, 1.8f})); // any closer, workers look down on it
    co_await me.Use(reader, done);
    if (!done) co_return;
    co_await Seconds{1};
    std::vector<PushButton*> bets = machine.gameObject.GetAllInChildren<PushButton>();
    co_await me.Use(bets.back(), done);
    co_await me.WalkTo(machine.transform.ToWorldPoint({-0.6f, 0, 1.5f}), 0.2f); // its lever is on the side
    for (int pulls = me.random.Int(3, 12); pulls > 0 && IsBreak(); --pulls) {
        co_await me.Use(machine.gameObject.GetInChildren<Lever>(), done);
        // Three pulls thus take at least 10.5 seconds.
        co_await Seconds{3.5};
    }
}

static Routine PlayCabinet(Worker& me) {
    std::vector<ArcadeJoystickStation*> stands = GameObject::FindAll<ArcadeJoystickStation>();
    Ref<ArcadeJoystickStation> stand = stands.at(size_t(me.random.Int(0, int(stands.size()))));
    if (stand->IsOccupied() || stand->Reader()->HasBadge()) co_return;
    me.Note("plays at '" + stand->transform.Parent()->gameObject.name + "'");
    bool done = false;
    co_await me.WalkTo(stand->SeatPoint()->Position());
    co_await me.Use(stand->Reader(), done);
    co_await Seconds{1};
    if (done) co_await me.Use(stand, done);
    co_await Seconds{0.8};
    auto plays = [&] { return IsBreak() && Player::Local()->CurrentStation() == stand.Get(); };
    // The end is fixed once, 20 to 60 seconds ahead. A move holds its keys for about 0.7 seconds
    // at most, so play hardly runs over. Losing the seat ends it too.
    for (double end = Time::Now() + double(me.random.Float(20, 60)); plays() && Time::Now() < end;) {
        co_await me.HoldFor(std::array{Key::W, Key::A, Key::S, Key::D}[size_t(me.random.Int(0, 4))],
                            double(me.random.Float(0.1f, 0.6f)));
        co_await me.HoldFor(Key::Space, 0.1);
    }
    co_await me.StandUp();
}

static Routine TakeBreak(Worker& me) {
    // Asked before the coin is tossed, so neither game is tried while the way there is closed.
    if (!IsBreak() || !me.CanReach({25.6f, 0, -9})) co_return;
    co_await (me.random.Value() < 0.5f ? Gamble(me) : PlayCabinet(me));
}
static Chore s_takeBreak("takes a break", {6, 6, 6}, TakeBreak);
// Started by itself, gambling skips the test of the way in TakeBreak, but Gamble still asks for
// the break.
static Chore s_gamble("gambles", {}, Gamble);
