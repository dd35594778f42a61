// The very last chores: catching the chicken, and carrying it to one of its ends
#include "game/creatures/chicken/Chicken.h"
#include "engine/navigation/Navigation.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/creatures/chicken/ChickenBox.h"
#include "game/creatures/chicken/CookedChicken.h"
#include "game/daycycle/GameEndController.h"
#include "game/simulations/testing/Chore.h"
#include "game/simulations/testing/Worker.h"
#include "game/simulations/testing/chores/Skills.h"

namespace {
// The cast gives null for empty hands as well as for any other item.
bool Carries(const Worker& me) { return dynamic_cast<Chicken*>(me.Hands().CurrentItem()); }

// To where it is now, by the shortest way, pressing E as soon as it is in reach
Routine Chase(Worker& me, Ref<Chicken> chicken) {
    constexpr double Patience = 2;
    Vector3 last = me.Feet();
    double lastMoved = Time::Now();
    for (double end = Time::Now() + 20; Time::Now() < end && me.IsFit() && chicken && !chicken->holder;) {
        // Only more than half a metre from the last mark counts as progress, so trembling on the
        // spot doesn't restart the clock.
        if (Distance(me.Feet(), last) > 0.5f) last = me.Feet(), lastMoved = Time::Now();
        if (Time::Now() > lastMoved + Patience) { // on a ladder, or in front of a pole
            co_await me.Tap(Key::Space);
            co_await me.HoldFor(me.random.Value() < 0.5f ? Key::A : Key::D, 0.6);
            // Gives the sidestep two seconds to show an effect before the next jump.
            lastMoved = Time::Now();
            continue;
        }
        // The way keeps pointing to the chicken, while the place may be replaced by a corner of
        // the path below. The distance tests therefore always measure to the chicken itself.
        Vector3 place = chicken->transform.Position() + Vector3(0, 0.3f, 0), way = place - me.Feet();
        if (me.Hands().Aim().Target().item == chicken) {
            co_await me.Tap(Key::E);
            co_await Seconds{0.3};
            continue;
        }
        way.y = 0;
        NavigationPath path;
        auto from = Navigation::Sample(me.Feet(), 3);
        // The path is sought anew in each frame, as the chicken moves. Nearer than 2.2 m, or
        // without a path, the worker heads straight for it.
        if (way.Length() > 2.2f && from && Navigation::FindPath(*from, place, NavigationMesh::AllAreas, path))
            for (Vector3 corner : path.corners) {
                Vector3 aside = corner - me.Feet();
                aside.y = 0;
                // A corner right at the worker's feet gives no useful direction.
                if (aside.Length() < 0.3f) continue;
                // Put at the height of the eyes, so that the worker looks level and not at the
                // floor.
                place = me.Eyes() + aside;
                break;
            }
        float left = me.TurnTo(place);
        // With 40 degrees left to turn, the worker turns on the spot; with 20 it walks, and below
        // 12 it also holds Shift. Within 0.8 m it stops walking, but goes on turning.
        me.Hold(Key::W, left < 30 && way.Length() > 0.8f);
        me.Hold(Key::LeftShift, left < 12);
        co_await NextFrame{};
    }
    // The loop can end in any frame with these still held.
    me.Hold(Key::W, false), me.Hold(Key::LeftShift, false);
}

Routine Catch(Worker& me) {
    Ref<Chicken> chicken = GameObject::Find<Chicken>();
    if (!chicken || chicken->holder || GameEndController::Ending() != GameEnding::None) co_return;
    me.Note("chases the chicken");
    if (IsInFlesh(me)) co_await LeaveEgg(me); // while there are tools to dig with
    // The test refuses every item, so nothing is kept and the hands are free for the chicken.
    co_await me.Keep([](HeldItem&) { return false; });
    co_await Chase(me, chicken);
}

Routine LetGoAt(Worker& me, Vector3 place) {
    // Catch doesn't report whether it worked, so the hands have to tell.
    if (!Carries(me)) co_return;
    me.Note("carries the chicken");
    co_await Seconds{2}; // the way opens
    co_await me.WalkTo(place);
    co_await me.Tap(Key::Q);
    co_await Seconds{10};
}

Routine Cook(Worker& me) {
    co_await Catch(me);
    co_await LetGoAt(me, {-1, 0, 25.6f});
}

Routine SetFree(Worker& me) {
    co_await Catch(me);
    co_await LetGoAt(me, {0, 0, 30});
}

Routine Pack(Worker& me) {
    const auto* cooked = GameObject::Find<CookedChicken>();
    if (!cooked || !GameObject::Find<ChickenBox>()->IsReady()) co_return;
    bool has = false;
    me.Note("packs the chicken");
    co_await me.Take<CookedChicken>(has);
    if (!has) co_return;
    Ref<ChickenBoxInteractable> box = GameObject::Find<ChickenBoxInteractable>();
    // The offset is along the world's x axis, not the box's own.
    co_await me.WalkTo(box->transform.Position() + Vector3(1.6f, 0, 0));
    co_await me.Use(box, has);
    co_await Seconds{1};
}
}
static Chore s_cook("cooks the chicken", {}, Cook);
static Chore s_setFree("sets the chicken free", {}, SetFree);
static Chore s_pack("packs the chicken", {}, Pack);
