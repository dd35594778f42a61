// Ways through the egg's flesh: stairs that workers dig in front of them
#include "engine/navigation/Navigation.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Physics.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/deposits/TerrainDepositType.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/motor/GroundLayers.h"
#include "game/simulations/testing/Chore.h"
#include "game/simulations/testing/Worker.h"
#include "game/simulations/testing/chores/Skills.h"
#include "game/terrain/EggTerrain.h"

namespace {
constexpr float EyeHeight = 1.6f;

// The next foothold: into the flesh, or onto what is already there. It brings the eyes nearer to the place.
bool FindStair(Worker& me, Vector3 place, bool sparesGrubs, Vector3& stair) {
    constexpr float Stride = 0.75f, Height = 0.32f, DeepestStep = 0.5f;
    const float rise = Clamp(place.y - me.Eyes().y, -Height, Height);
    float nearest = 99;
    for (int looks = 0; looks < 16; ++looks) {
        Vector3 next = me.Feet() + Quaternion::Euler(0, me.random.Float(0, 360), 0).Forward() * Stride;
        RaycastHit hit;
        if (Physics::Linecast(me.Eyes(), next + Vector3(0, 0.2f, 0), hit, GroundLayers()))
            next.y += rise;
        else if (Physics::Raycast(next + Vector3(0, 0.2f, 0), {0, -1, 0}, hit, DeepestStep, GroundLayers()))
            next.y = hit.point.y;
        else
            continue;
        Vector3 eyes = next + Vector3(0, EyeHeight, 0);
        if (sparesGrubs && (IsNearSleeper(me, eyes) || IsNearSleeper(me, next + Vector3(0, 0.7f, 0))))
            continue;
        float distance = Distance(eyes, place) + me.random.Float(0, 0.3f);
        if (distance < nearest) nearest = distance, stair = next;
    }
    return nearest < 99;
}

// From the cup upwards, stair by stair, until the eyes are near the place. Workers who fall out start again.
Routine Tunnel(Worker& me, Vector3 place, float near, double seconds, std::function<bool()> isDone,
               bool sparesGrubs = false) {
    constexpr float PitFloor = -1;
    for (double end = Time::Now() + seconds; Time::Now() < end && me.IsFit() && me.Feet().y > PitFloor;) {
        Vector3 stair;
        if (Distance(place, me.Eyes()) < near || isDone() || !FindStair(me, place, sparesGrubs, stair))
            co_return;
        co_await ClearRoom(me, stair, 40);
        bool isThere = false;
        co_await me.StepTo(stair, isThere);
    }
}

// Places for the eyes along a winding stair, far enough below the shell for its walls to hold
struct Stair {
    float start = Pi;    // radians: the ground in the south is intact
    float turn = 1;      // or -1: the other way round
    float slope = 0.22f; // twice around the egg, up to its top
    float top = 10.5f;

    std::vector<Vector3> Places() const {
        constexpr float Stride = 1.2f, Steepest = 0.45f, BelowShell = 1.2f, Narrowest = 0.8f, Wide = 2;
        const auto& egg = *GameObject::Find<EggTerrain>();
        std::vector<Vector3> places;
        float angle = start, rise = 0;
        for (float y = 0.2f; y < top; y += Stride * rise) {
            const Vector3 outside{10, y, 0};
            float radius = outside.x - egg.Shape().DistanceOutside(egg.transform.ToLocalPoint(outside));
            radius = Max(radius - BelowShell, Narrowest);
            places.push_back({radius * Sin(angle), y + EyeHeight, radius * Cos(angle)});
            rise = radius > Wide ? slope : Steepest; // straight outwards at first
            if (radius > Wide) angle += turn * Stride / radius;
        }
        return places;
    }
};

Routine GoIn(Worker& me, bool& isReady) {
    if ((isReady = IsInFlesh(me) || IsAtScaffoldsEdge(me))) co_return;
    co_await TakeDiggingTools(me, isReady);
    if (isReady) co_await EnterEgg(me, isReady);
}

// Workers who are already in there continue from where they are. Those who take what they come upon stop once they hold
// it.
Routine DigStair(Worker& me, Stair stair, bool takes, std::function<bool()> isDone) {
    constexpr float Near = 1;
    constexpr int MostMisses = 4;
    bool isReady = false, has = false;
    const std::vector<Vector3> places = stair.Places();
    auto next = places.begin();
    if (IsInFlesh(me))
        next = std::ranges::min_element(places, {}, [&](Vector3 each) { return Distance(each, me.Eyes()); });
    co_await GoIn(me, isReady);
    auto isOver = [&] { return isDone() || !HasDiggingTools(me); };
    for (int misses = 0; next != places.end() && isReady && misses < MostMisses && !has; ++next) {
        co_await Tunnel(me, *next, Near, 50, isOver, misses == 0); // around them, if that gets any further
        if (isDone() || !IsInFlesh(me)) co_return;
        if (!HasDiggingTools(me)) co_return co_await me.ComeDown();
        misses = Distance(me.Eyes(), *next) < Near ? 0 : misses + 1;
        if (takes) co_await TakeWhatShows(me, has);
    }
}
}

// As opposed to on a heap in front of it
bool IsInFlesh(const Worker& me) {
    constexpr float Floor = -0.7f;
    const auto* egg = GameObject::Find<EggTerrain>();
    return egg && me.Feet().y > Floor && !Navigation::Sample(me.Feet(), 1) &&
           egg->Shape().DistanceOutside(egg->transform.ToLocalPoint(me.Eyes())) < 0;
}

// Down to the cup and out over its rim, through whatever has closed behind the worker
Routine LeaveEgg(Worker& me) {
    auto isOut = [&] { return !IsInFlesh(me); };
    if (!IsInEgg(me)) co_await Tunnel(me, {0, EyeHeight, 0}, 1, HasDiggingTools(me) ? 40 : 10, isOut);
    for (float distance : {1.3f, 2.2f, 3.0f}) {
        Vector3 place = WayInto() * distance;
        bool isThere = false;
        if (isOut()) co_return;
        co_await ClearRoom(me, place, 40);
        co_await me.StepTo(place, isThere);
    }
}

// The second friend goes the other way round, and twice as steeply, so that they see other places, even after they have
// met.
Routine SearchEgg(Worker& me, std::function<bool()> isFound) {
    constexpr double Patience = 300;
    auto isDone = [&, end = Time::Now() + Patience] { return isFound() || Time::Now() > end; };
    Stair stair{.start = Pi + 0.35f};
    if (Player::Local()->playerController->index % 2)
        stair = {.start = Pi - 0.35f, .turn = -1, .slope = 0.4f};
    co_await DigStair(me, stair, DailyTaskManager::AsksFor(WorkOrderVerb::ShredDeposits), isDone);
    if (IsInFlesh(me) && !isDone()) co_await me.ComeDown();
}

static auto VainAttempts(const Worker& me, Vector3 place) {
    return std::ranges::count_if(me.vainAttempts, [&](Vector3 vain) { return Distance(vain, place) < 0.1f; });
}

// From the scaffold, if that is nearer, but every other time from the cup. Workers who get no nearer give up, as others
// may have dug away the flesh that the stair would need.
Routine TunnelTo(Worker& me, Vector3 place, std::function<bool()> isDone) {
    constexpr float Near = 2.4f, Gain = 0.2f;
    constexpr double Longest = 400, Patience = 50; // seconds
    bool isReady = false, isUp = false;
    if (!IsInFlesh(me) && IsNearerFromScaffold(place) && VainAttempts(me, place) % 2 == 1) {
        co_await TakeDiggingTools(me, isReady); // up there it would be too late
        if (isReady) co_await ClimbScaffold(me, isUp);
    }
    co_await GoIn(me, isReady);
    float nearest = Distance(place, me.Eyes());
    double since = Time::Now();
    auto isOver = [&] {
        const float distance = Distance(place, me.Eyes());
        if (distance < nearest - Gain) nearest = distance, since = Time::Now();
        return isDone() || !HasDiggingTools(me) || Time::Now() > since + Patience;
    };
    if (isReady) co_await Tunnel(me, place, Near, Longest, isOver);
}

// What the order asks for and a scan has shown: the lowest first, but not the same one for days. Each friend takes a
// different one.
std::optional<Vector3> KnowsFind(const Worker& me) {
    constexpr float Highest = 8, Vain = 2; // metres
    const auto& egg = *GameObject::Find<TerrainDepositManager>();
    const WorkOrderStep* order = DailyTaskManager::Instance()->CurrentStep();
    std::vector<std::pair<float, Vector3>> finds;
    for (const Deposit& deposit : egg.Deposits()) {
        if (!order || egg.KindOf(deposit).resourceType != order->Resource() || !deposit.IsInGround() ||
            !me.finds.contains(deposit.id))
            continue;
        const Vector3 there = egg.ToWorld(deposit);
        const float effort = there.y + Vain * float(VainAttempts(me, there));
        if (there.y < Highest) finds.emplace_back(effort, there);
    }
    const auto own = size_t(Player::Local()->playerController->index);
    if (finds.size() <= own) return {};
    std::ranges::sort(finds, {}, [](auto& each) { return each.first; });
    return finds[own].second;
}

static Routine DigTunnel(Worker& me) {
    me.Note("digs a tunnel");
    const int order = DailyTaskManager::Instance()->StepIndex();
    if (auto place = KnowsFind(me)) {
        bool has = false;
        me.vainAttempts.push_back(*place);
        me.Note(fmt::format("digs a tunnel to {:.1f}, {:.1f}, {:.1f}", place->x, place->y, place->z));
        co_await TunnelTo(me, *place, [=] { return DailyTaskManager::Instance()->StepIndex() != order; });
        co_return co_await TakeWhatShows(me, has);
    }
    co_await SearchEgg(me, [=] { return DailyTaskManager::Instance()->StepIndex() != order; });
}
static Chore s_digTunnel("digs a tunnel", {}, DigTunnel);
