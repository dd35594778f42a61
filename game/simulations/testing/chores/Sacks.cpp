// Artery sacs are in the flesh, where the scanner shows them, or workers come upon them.
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/deposits/FreedDeposit.h"
#include "game/simulations/testing/Chore.h"
#include "game/simulations/testing/Worker.h"
#include "game/simulations/testing/chores/Skills.h"

namespace {
bool AreWanted() { return DailyTaskManager::AsksFor(WorkOrderVerb::BurstArterySacks); }

// In a wall nearby, or on the ground
Ref<FreedDeposit> FindSack(const Worker& me) {
    constexpr float Sight = 3.2f;
    for (FreedDeposit* each : GameObject::FindAll<FreedDeposit>()) {
        Vector3 place = each->transform.Position();
        if (each->Resource == ResourceType::EggArterySack &&
            (Distance(place, me.Eyes()) < Sight || (!each->IsDormant() && me.CanReach(place))))
            return each;
    }
    return {};
}

// From the floor, if it is within reach there. Otherwise the worker takes a way up through the egg.
Routine DigTo(Worker& me, Vector3 place, double seconds, std::function<bool()> isDone) {
    bool isReady = false;
    Vector3 stand;
    if (!IsInFlesh(me) && FindStand(me, place, stand)) {
        co_await TakeDiggingTools(me, isReady);
    } else {
        co_await TunnelTo(me, place, isDone);
        stand = me.Feet();
    }
    co_await Bore(me, stand, place, seconds, isDone);
}

// It can fall out of the wall, and roll.
Routine BurstSack(Worker& me, Ref<FreedDeposit> sack) {
    me.Note("strikes at a sack");
    auto isBurst = [&] { return !sack; };
    for (double end = Time::Now() + 60; Time::Now() < end && sack && me.IsFit() && AreWanted();) {
        const Vector3 place = sack->transform.Position();
        if (me.CanReach(place)) {
            co_await me.WalkTo(place, 1.2f);
            if (sack) co_await Bore(me, me.Feet(), sack->transform.Position(), 5, isBurst);
        } else {
            co_await DigTo(me, place, 5, isBurst);
        }
        co_await NextFrame{};
    }
}

Routine BurstSacks(Worker& me) {
    me.Note("searches for sacks");
    auto isOver = [&] { return !AreWanted() || FindSack(me); };
    if (auto place = KnowsFind(me); place && !isOver()) {
        me.vainAttempts.push_back(*place);
        me.Note(fmt::format("digs for a sack at {:.1f}, {:.1f}, {:.1f}", place->x, place->y, place->z));
        co_await DigTo(me, *place, 40, isOver);
        if (!isOver()) co_await me.ComeDown(); // otherwise it would try again from where it got stuck
    } else if (!isOver()) {
        co_await SearchEgg(me, isOver);
    }
    if (Ref<FreedDeposit> sack = FindSack(me)) co_await BurstSack(me, sack);
}
}
static Chore s_burstSacks("bursts sacks", {}, BurstSacks);
