// Dynamite opens what no tool opens. Thrown, it sticks to the wall; lit there, it leaves five seconds to get away.
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Physics.h"
#include "game/player/motor/GroundLayers.h"
#include "game/simulations/testing/Worker.h"
#include "game/simulations/testing/chores/Skills.h"
#include "game/tools/Blowtorch.h"
#include "game/tools/Dynamite.h"

namespace {
const Vector3 Plating{0, 3.7f, 0}; // above the cup
constexpr float TorchReach = 2.6f;

bool IsUnlit(HeldItem& item) {
    auto* stick = dynamic_cast<Dynamite*>(&item);
    return stick && !stick->IsLit() && !stick->IsStuck();
}

// Whether one sees it from the cup. Eyes that are still in the flesh would see the heart's far side.
bool IsWayOpen() {
    RaycastHit hit;
    const Vector3 eyes{0, 1.4f, 0};
    return Physics::Raycast(eyes, Vector3::Up(), hit, 10, GroundLayers()) &&
           Abs(hit.point.y - Plating.y) < 0.6f;
}

Routine Fetch(Worker& me, bool& isReady) {
    co_await me.Keep([](HeldItem& item) { // the others have no room
        return dynamic_cast<Blowtorch*>(&item) || dynamic_cast<Dynamite*>(&item);
    });
    me.Note("fetches a blowtorch");
    co_await me.Take<Blowtorch>(isReady);
    if (!isReady) co_await Buy(me, "Blowtorch", isReady);
    if (!isReady) co_return;
    me.Note("fetches dynamite");
    co_await me.Take(IsUnlit, isReady);
    if (!isReady) co_await Buy(me, "Dynamite", isReady);
}

// As high up as the torch reaches.
Vector3 ChooseSpot(Worker& me) {
    Vector3 best = me.Eyes() + Vector3::Up() * TorchReach;
    float highest = -1;
    for (int looks = 0; looks < 60; ++looks) {
        Vector3 way = (Vector3::Up() + me.random.InSphere() * 1.2f).Normalized();
        RaycastHit hit;
        if (!Physics::Raycast(me.Eyes(), way, hit, TorchReach, GroundLayers()) || hit.point.y < highest)
            continue;
        highest = hit.point.y;
        best = hit.point;
    }
    return best;
}

Routine SetAlight(Worker& me, Ref<Dynamite> stick) {
    bool isReady = false;
    co_await me.Take<Blowtorch>(isReady);
    if (!isReady) co_return;
    for (int tries = 0; tries < 4 && stick && !stick->IsLit(); ++tries) {
        me.HoldButton("leftButton");
        for (double end = Time::Now() + 1.5; Time::Now() < end && stick && !stick->IsLit() && me.IsFit();) {
            me.TurnTo(stick->transform.Position());
            co_await NextFrame{};
        }
        me.HoldButton("leftButton", false);
        bool isNear = stick && Distance(stick->transform.Position(), me.Eyes()) < TorchReach;
        if (stick && !isNear) co_await me.StepTo(stick->transform.Position(), isNear);
    }
}
}

Routine BlastPlating(Worker& me, bool& hasBlown) {
    hasBlown = false;
    bool isReady = false;
    me.eggSide = WayInto;
    me.Note("digs up to the plating"); // the flesh may have closed again
    co_await TakeDiggingTools(me, isReady);
    if (isReady) co_await EnterEgg(me, isReady);
    if (isReady) co_await Bore(me, me.Feet(), Plating, 60, IsWayOpen);
    if (IsInFlesh(me)) co_await me.ComeDown(); // while there are tools at hand
    co_await Fetch(me, isReady);
    if (!isReady) co_return;
    me.Note("climbs onto the cup");
    Vector3 outward = Quaternion::Euler(0, me.eggSide, 0).Forward();
    for (int tries = 0; tries < 5 && !IsInEgg(me); ++tries) { // heaps may lie before it
        outward = Quaternion::Euler(0, me.eggSide + me.random.Float(-8, 8) * float(tries), 0).Forward();
        if (!IsInFlesh(me))
            co_await me.WalkTo(outward * 2.6f - Vector3(0, 1.5f, 0), 0.2f); // else it is on the rim
        co_await me.StepTo({0, -0.2f, 0}, isReady);
    }
    if (!IsInEgg(me)) co_return;
    me.Note("throws dynamite");
    co_await me.Take(IsUnlit, isReady);
    Ref<Dynamite> stick = dynamic_cast<Dynamite*>(me.Hands().CurrentItem());
    if (!isReady || !stick) co_return;
    co_await me.LookAt(ChooseSpot(me));
    co_await me.HoldFor(Key::Q, 0.6);
    co_await Seconds{0.8};
    me.Note("lights dynamite");
    co_await SetAlight(me, stick);
    me.Note("runs from the dynamite");
    co_await me.StepTo(outward * 2.6f, isReady);
    co_await me.WalkTo(outward * 8, 1);
    auto isOver = [&] { return !stick || stick->HasExploded(); };
    for (double end = Time::Now() + 8; Time::Now() < end && !isOver();) co_await NextFrame{};
    hasBlown = isOver();
    co_await Seconds{2};
}
