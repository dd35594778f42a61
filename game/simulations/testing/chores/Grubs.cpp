// Workers find grubs by their chatter, dig them out wherever that leads, and carry them off before they burst.
#include "engine/navigation/Navigation.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Time.h"
#include "engine/physics/Physics.h"
#include "game/creatures/Grub.h"
#include "game/player/motor/GroundLayers.h"
#include "game/simulations/testing/Chore.h"
#include "game/simulations/testing/Worker.h"
#include "game/simulations/testing/chores/Skills.h"

namespace {
constexpr float ToolReach = 2.6f; // with a shovel or a pickaxe, through what is in the way

// Loose, and close enough to reach before it bursts
Ref<Grub> FindLoose(const Worker& me) {
    for (Grub* grub : GameObject::FindAll<Grub>())
        if (grub->IsTicking() && !grub->holder && Distance(grub->transform.Position(), me.Feet()) < 8)
            return grub;
    return {};
}

bool IsInReach(const Worker& me, Vector3 place) {
    constexpr float Arm = 2.3f, Thick = 0.4f;
    Vector3 way = place - me.Eyes();
    return way.Length() < Arm &&
           !Physics::Linecast(me.Eyes(), place - way.Normalized() * Thick, FirmLayers());
}

// It may still be in its hole, or have rolled away.
Routine CarryOff(Worker& me) {
    Ref<Grub> grub = FindLoose(me);
    if (!grub) co_return;
    bool has = false;
    me.Note("takes a grub");
    auto isInReach = [&] { return !grub || IsInReach(me, grub->transform.Position()); };
    for (double end = Time::Now() + 10; Time::Now() < end && me.IsFit() && !isInReach();) {
        Vector3 place = grub->transform.Position();
        if (Distance(place, me.Eyes()) < ToolReach)
            co_await Bore(me, me.Feet(), place, 1, isInReach);
        else if (Navigation::Sample(place, 1)) // it has fallen out
            co_await me.WalkTo(place, 1.3f);
        else
            co_await me.StepTo(place, has);
        co_await NextFrame{};
    }
    if (!grub || !isInReach()) co_return;
    co_await me.Take([&](HeldItem& item) { return &item == grub.Get(); }, has);
    if (has) co_await Shred(me);
}

// The one that takes the fewest stairs, but not the same one for days
bool ChooseGrub(Worker& me, Vector3& place) {
    auto effort = [&](const Worker::Chatter& each) {
        auto isIt = [&](Vector3 vain) { return Distance(vain, each.place) < 0.4f; };
        return std::pair(std::ranges::count_if(me.vainAttempts, isIt) / 2, each.place.y);
    };
    if (me.grubs.empty()) return false;
    std::ranges::sort(me.grubs, {}, effort);
    place = me.grubs.front().place;
    return true;
}

Routine HuntGrub(Worker& me) {
    constexpr double LongestSilence = 12; // after that, the worker has heard them all
    if (FindLoose(me))
        co_return co_await CarryOff(me); // it slipped from the worker's hands, and there is no time
    me.Note("listens for grubs");
    Vector3 place, stand;
    if (Distance(me.Feet(), {}) > 7)
        co_await me.WalkTo(Quaternion::Euler(0, me.eggSide, 0).Forward() * 4.5f, 1);
    co_await Seconds{LongestSilence};
    if (!ChooseGrub(me, place)) co_return;
    auto isOut = [&] { // or silent, as somebody else has it
        auto isThere = [&](auto& each) { return Distance(each.place, place) < 0.4f; };
        return FindLoose(me) || std::ranges::none_of(me.grubs, isThere);
    };
    bool hasTool = false; // fetched now, as it would be too late up there
    co_await TakeDiggingTools(me, hasTool);
    if (!hasTool) co_return;
    me.vainAttempts.push_back(place);
    me.Note(fmt::format("digs for the grub at {:.1f}, {:.1f}, {:.1f}", place.x, place.y, place.z));
    bool isUp = false;
    if (IsInReachOfScaffold(place)) co_await ClimbScaffold(me, isUp);
    if (isUp || FindStand(me, place, stand)) co_await Bore(me, isUp ? me.Feet() : stand, place, 60, isOut);
    if (!isOut()) {
        // Down below, others may have left no flesh for stairs.
        if (me.random.Value() < 0.5f) co_await ClimbScaffold(me, isUp);
        co_await TunnelTo(me, place, isOut);
        if (Distance(place, me.Eyes()) < ToolReach) co_await Bore(me, me.Feet(), place, 40, isOut);
    }
    co_await CarryOff(me);
}
}
static Chore s_huntGrub("hunts grubs", {}, HuntGrub);
