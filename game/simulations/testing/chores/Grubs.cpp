// Grubs are found by their chatter, dug out wherever that leads, and carried off before they burst.
#include "engine/navigation/Navigation.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Physics.h"
#include "game/creatures/Grub.h"
#include "game/player/motor/GroundLayers.h"
#include "game/simulations/testing/Chore.h"
#include "game/simulations/testing/Worker.h"
#include "game/simulations/testing/chores/Skills.h"

namespace {
constexpr float Reach = 2.6f; // with a shovel or a pickaxe, through what is in the way

// Loose, and near enough to come before it bursts.
Ref<Grub> FindLoose(const Worker& me) {
    for (Grub* grub : GameObject::FindAll<Grub>())
        if (grub->IsTicking() && !grub->holder && Distance(grub->transform.Position(), me.Feet()) < 8)
            return grub;
    return {};
}

Routine CarryOff(Worker& me) {
    Ref<Grub> grub = FindLoose(me);
    if (!grub) co_return;
    bool has = false;
    me.Note("takes a grub");
    bool isNear = Distance(grub->transform.Position(), me.Eyes()) < Reach;
    if (!isNear && !Navigation::Sample(me.Feet(), 1)) co_await me.StepTo(grub->transform.Position(), isNear);
    co_await me.Take([&](HeldItem& item) { return &item == grub.Get(); }, has);
    if (has) co_await Shred(me);
}

// Where the fewest stairs lead to.
bool ChooseGrub(const Worker& me, Vector3& place) {
    auto lowest = std::ranges::min_element(me.grubs, {}, [](auto& each) { return each.place.y; });
    if (lowest == me.grubs.end()) return false;
    place = lowest->place;
    return true;
}

// The next foothold: into the flesh, or onto what stands already. It brings the eyes nearer to the place.
bool FindStair(Worker& me, Vector3 place, Vector3& stair) {
    constexpr float Stride = 0.75f, Height = 0.45f, DeepestStep = 0.5f;
    float nearest = 99;
    for (int looks = 0; looks < 16; ++looks) {
        Vector3 next = me.Feet() + Quaternion::Euler(0, me.random.Float(0, 360), 0).Forward() * Stride;
        RaycastHit hit;
        if (Physics::Linecast(me.Eyes(), next + Vector3(0, 0.2f, 0), hit, GroundLayers()))
            next.y += place.y > me.Eyes().y ? Height : 0;
        else if (Physics::Raycast(next + Vector3(0, 0.2f, 0), {0, -1, 0}, hit, DeepestStep, GroundLayers()))
            next.y = hit.point.y;
        else
            continue;
        Vector3 eyes = next + Vector3(0, 1.6f, 0);
        float distance = Distance(eyes, place) + me.random.Float(0, 0.3f);
        if (place.y > eyes.y + 1) distance += Vector3(next.x, 0, next.z).Length(); // first up, then out
        if (distance < nearest) nearest = distance, stair = next;
    }
    return nearest < 99;
}

// From the cup on up, stair by stair. Who falls out begins again.
Routine Tunnel(Worker& me, Vector3 place, double seconds, std::function<bool()> isDone) {
    constexpr float PitFloor = -1;
    for (double end = Time::Now() + seconds; Time::Now() < end && me.IsFit() && me.Feet().y > PitFloor;) {
        Vector3 stair;
        if (Distance(place, me.Eyes()) < Reach || isDone() || !FindStair(me, place, stair)) co_return;
        co_await ClearRoom(me, stair, 15);
        bool isThere = false;
        co_await me.StepTo(stair, isThere);
    }
}

Routine HuntGrub(Worker& me) {
    constexpr double LongestSilence = 12;
    me.Note("listens for grubs");
    Vector3 place, stand;
    if (Distance(me.Feet(), {}) > 7)
        co_await me.WalkTo(Quaternion::Euler(0, me.eggSide, 0).Forward() * 4.5f, 1);
    for (double end = Time::Now() + LongestSilence; Time::Now() < end && me.grubs.size() < 3;)
        co_await NextFrame{};
    if (!ChooseGrub(me, place)) co_return;
    auto isOut = [&] { // or silent: somebody else has it
        auto isThere = [&](auto& each) { return Distance(each.place, place) < 0.4f; };
        return FindLoose(me) || std::ranges::none_of(me.grubs, isThere);
    };
    bool hasTool = false; // both: up there it is too late
    co_await TakeDiggingTools(me, hasTool);
    if (!hasTool) co_return;
    me.Note(fmt::format("digs for the grub at {:.1f}, {:.1f}, {:.1f}", place.x, place.y, place.z));
    if (FindStand(me, place, stand))
        co_await Bore(me, stand, place, 60, isOut);
    else {
        bool isIn = false;
        me.eggSide = 0; // one way in is enough
        co_await EnterEgg(me, isIn);
        if (isIn) co_await Tunnel(me, place, 240, isOut);
        if (Distance(place, me.Eyes()) < Reach) co_await Bore(me, me.Feet(), place, 40, isOut);
    }
    co_await CarryOff(me);
}
}
static Chore s_huntGrub("hunts grubs", {}, HuntGrub);
