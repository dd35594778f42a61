// A worker takes a cart for a ride, not always with a destination.
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/fleet/carts/GolfCart.h"
#include "game/player/InteractionStation.h"
#include "game/player/Player.h"
#include "game/simulations/testing/Chore.h"
#include "game/simulations/testing/Worker.h"

// The nearest one with a free seat: the driver's, or one next to a driver
static InteractionStation* FindSeat(const Worker& me) {
    InteractionStation* nearest = nullptr;
    for (const GolfCart* cart : GolfCart::All()) {
        if (!cart->IsPurchased()) continue;
        // The driver's seat goes first, so a passenger's seat comes up only when somebody already
        // sits at the wheel.
        std::vector<InteractionStation*> seats{cart->DriverSeat()};
        for (const auto& seat : cart->PassengerSeats()) seats.push_back(seat.Get());
        for (InteractionStation* seat : seats) {
            if (seat->IsOccupied()) continue;
            Vector3 place = seat->ExitPoint()->Position();
            if (me.CanReach(place) && (!nearest || Distance(me.Feet(), place) <
                                                       Distance(me.Feet(), nearest->ExitPoint()->Position())))
                nearest = seat;
            // Ends the search in this cart after its first free seat, even if that one can't be
            // reached. Otherwise a worker could end up as the passenger of a cart without a
            // driver.
            break;
        }
    }
    return nearest;
}

static Routine Ride(Worker& me) {
    Ref<InteractionStation> seat = FindSeat(me);
    if (!seat) co_return;
    // Other carts can be in the way, as the navigation map doesn't show them.
    RoutineHandle walk = me.StartRoutine(me.WalkTo(seat->ExitPoint()->Position(), 0.4f));
    // The walk is a routine of its own so that it can be given up after 25 seconds. Awaited
    // directly, it would keep the worker for as long as it lasts.
    double patience = Time::Now() + 25;
    co_await Until{[&] { return !walk.IsRunning() || Time::Now() > patience; }};
    walk.Stop();
    // A walk stopped midway may not have let go of its keys, and they would then act on the cart.
    for (Key key : {Key::W, Key::S, Key::A, Key::D, Key::LeftShift}) me.Hold(key, false);
    bool sits = false;
    // The walk may have ended early and the seat may be gone by now, so both are checked before
    // the worker reaches for it.
    if (seat && Distance(me.Feet(), seat->ExitPoint()->Position()) < 2) co_await me.Use(seat, sits);
    co_await Seconds{1};
    auto isIn = [&] { return seat && Player::Local()->CurrentStation() == seat.Get(); };
    for (double end = Time::Now() + double(me.random.Float(5, 25)); isIn() && Time::Now() < end;) {
        Key pedal = me.random.Value() < 0.75f ? Key::W : Key::S;
        Key wheel = me.random.Value() < 0.5f ? Key::A : Key::D;
        // Stays down while the wheel is turned, so that the cart steers as it moves.
        me.Hold(pedal);
        if (me.random.Value() < 0.1f) co_await me.Tap(Key::Space);
        if (me.random.Value() < 0.6f) co_await me.HoldFor(wheel, double(me.random.Float(0.1f, 0.8f)));
        co_await Seconds{double(me.random.Float(0.1f, 1))};
        me.Hold(pedal, false);
    }
    // One press may not be enough to get out. Five tries with their pauses take about three
    // seconds, then the chore ends either way.
    for (int tries = 0; tries < 5 && isIn(); ++tries) {
        co_await me.Tap(Key::E);
        co_await Seconds{0.6};
    }
}
static Chore s_ride("rides a cart", {0.4f, 0.4f, 0.6f}, Ride);
