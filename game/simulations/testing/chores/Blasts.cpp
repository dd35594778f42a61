#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/simulations/testing/Worker.h"
#include "game/simulations/testing/chores/Skills.h"
#include "game/tools/Blowtorch.h"
#include "game/tools/Dynamite.h"

// Lit on the ground, picked up, thrown, and watched from afar: it sticks where it lands.
Routine BlowUp(Worker& me, Vector3 stand, Vector3 aim, bool& hasThrown) {
    hasThrown = false;
    bool isReady = false;
    auto isStick = [](HeldItem& item) {
        auto* stick = dynamic_cast<Dynamite*>(&item);
        return stick && !stick->IsLit() && !stick->IsStuck();
    };
    co_await me.Keep([](HeldItem& item) { // a lit stick needs a hand, and fits into no pocket
        return dynamic_cast<Blowtorch*>(&item) || dynamic_cast<Dynamite*>(&item);
    });
    me.Note("fetches a blowtorch");
    co_await me.Take<Blowtorch>(isReady);
    if (!isReady) co_await Buy(me, "Blowtorch", isReady);
    if (!isReady) co_return;
    me.Note("fetches dynamite");
    co_await me.Take(isStick, isReady);
    if (!isReady) co_await Buy(me, "Dynamite", isReady);
    if (!isReady) co_return;
    me.Note("lights dynamite");
    Vector3 away = stand - aim;
    away.y = 0;
    away = away.Normalized();
    co_await me.WalkTo(stand + away * me.random.Float(1, 2), 0.2f); // nothing lies about there
    co_await me.Take(isStick, isReady);
    Ref<Dynamite> stick = dynamic_cast<Dynamite*>(me.Hands().CurrentItem());
    if (!isReady || !stick) co_return;
    co_await me.LookAt(me.Feet() + away * 0.9f);
    co_await me.Tap(Key::Q);
    co_await Seconds{0.7};
    co_await me.Take<Blowtorch>(isReady);
    for (int tries = 0; tries < 6 && stick && !stick->IsLit(); ++tries) {
        if (Distance(stick->transform.Position(), me.Eyes()) > 1.6f)
            co_await me.WalkTo(stick->transform.Position(), 0.5f);
        co_await me.Strike(stick->transform.Position(), "leftButton", 1);
    }
    if (!stick || !stick->IsLit()) co_return;
    me.Note("throws dynamite");
    co_await me.Take([&](HeldItem& item) { return &item == stick.Get(); }, hasThrown);
    if (hasThrown) {
        co_await me.WalkTo(stand, 0.3f);
        co_await me.LookAt(aim);
        co_await me.HoldFor(Key::Q, 0.6);
    }
    co_await me.WalkTo(stand * 3, 1);
    co_await Until{[&] { return !stick; }};
    co_await Seconds{2};
}
