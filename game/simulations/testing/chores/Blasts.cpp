// Dynamite opens what no tool can. Thrown, it sticks to the wall; once lit there, it leaves five seconds to get away.
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Physics.h"
#include "game/player/motor/GroundLayers.h"
#include "game/simulations/testing/Worker.h"
#include "game/simulations/testing/chores/Skills.h"
#include "game/terrain/TerrainDigging.h"
#include "game/terrain/TerrainType.h"
#include "game/tools/Blowtorch.h"
#include "game/tools/Dynamite.h"

namespace {
const Vector3 Yolk{0, 4.1f, 0}; // behind the plating, above the cup

bool IsUnlit(HeldItem& item) {
    auto* stick = dynamic_cast<Dynamite*>(&item);
    return stick && !stick->IsLit() && !stick->IsStuck();
}

// Soft flesh is dug away, as far as a shovel reaches.
bool IsForDynamite(const Worker& me) {
    constexpr float DiggingReach = 2.2f;
    RaycastHit hit;
    if (!Physics::Linecast(me.Eyes(), Yolk, hit, GroundLayers())) return false;
    const TerrainType* flesh = TerrainDigging::StruckType(hit);
    return flesh && (flesh->hard || hit.distance > DiggingReach);
}

// The flesh may have closed again.
Routine DigToPlating(Worker& me) {
    bool isReady = false;
    me.Note("digs up to the plating");
    co_await TakeDiggingTools(me, isReady);
    if (isReady) co_await EnterEgg(me, isReady);
    if (isReady) co_await Bore(me, me.Feet(), Yolk, 60, [&] { return IsForDynamite(me); });
    if (IsInFlesh(me)) co_await me.ComeDown();  // while there are still tools at hand
    co_await Until{[&] { return me.IsFit(); }}; // the egg may have thrown it out
}

Routine Fetch(Worker& me, bool& isReady) {
    co_await me.WalkTo(WayInto() * 8, 1);
    co_await me.Keep([](HeldItem& item) { // no room for the others, which are safe from the blast here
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

Routine ClimbOntoCup(Worker& me, int most, bool& isThere) {
    me.Note("climbs onto the cup");
    for (int tries = 0; tries < most && !IsInEgg(me); ++tries) { // heaps may be in front of it
        Vector3 outward = Quaternion::Euler(0, me.random.Float(-8, 8) * float(tries), 0) * WayInto();
        if (!IsInFlesh(me)) co_await me.WalkTo(outward * 2.6f - Vector3(0, 1.5f, 0), 0.2f);
        co_await me.StepTo({0, -0.2f, 0}, isThere);
    }
    isThere = IsInEgg(me);
}

// The flame must be able to reach the place where it sticks.
Routine Throw(Worker& me, Ref<Dynamite>& stick) {
    me.Note("throws dynamite");
    for (int tries = 0; tries < 3; ++tries) {
        bool isReady = false;
        co_await me.Take(IsUnlit, isReady);
        stick = dynamic_cast<Dynamite*>(me.Hands().CurrentItem());
        if (!isReady || !stick) break;
        co_await me.LookAt(Yolk);
        co_await me.HoldFor(Key::Q, 0.6);
        co_await Seconds{0.8};
        if (!stick || stick->IsStuck()) break;
    }
}

Routine SetAlight(Worker& me, Ref<Dynamite> stick) {
    constexpr float TorchReach = 2.6f;
    bool isReady = false;
    me.Note("lights dynamite");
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
    bool isReady = false;
    Ref<Dynamite> stick;
    hasBlown = false;
    co_await ClimbOntoCup(me, 1, isReady); // the way may still be open
    if (!isReady || !IsForDynamite(me)) co_await DigToPlating(me);
    co_await Fetch(me, isReady);
    if (!isReady) co_return;
    co_await ClimbOntoCup(me, 3, isReady); // otherwise the blast opens the way there
    co_await Throw(me, stick);
    if (stick) co_await SetAlight(me, stick);
    if (!stick) co_return;
    me.Note("runs from the dynamite");
    co_await me.StepTo(WayInto() * 2.6f, isReady);
    co_await me.WalkTo(WayInto() * 8, 1);
    auto isOver = [&] { return !stick || stick->HasExploded(); };
    for (double end = Time::Now() + 8; Time::Now() < end && !isOver();) co_await NextFrame{};
    hasBlown = isOver();
    co_await Seconds{2};
}
