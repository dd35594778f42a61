#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/scaffold/PlacementGhost.h"
#include "game/scaffold/ScaffoldBoltVisual.h"
#include "game/scaffold/ScaffoldManager.h"
#include "game/scaffold/Toolbox.h"
#include "game/simulations/testing/Chore.h"
#include "game/simulations/testing/Worker.h"
#include "game/simulations/testing/chores/Skills.h"
#include "game/tools/Hammer.h"

// A tower in the pit, three metres wide, with a floor in the middle: workers add whatever is missing, from the ground
// up.
namespace {
constexpr float Storey = 3;
constexpr Vector3Int Corner{9, 0, 6}; // south of the egg

struct Part {
    PieceType type;
    Vector3 aim; // from the first pole's foot
    Vector3Int cell;
};
struct Step {
    std::vector<Part> parts;
    bool isFromFloor = false; // otherwise from the ground
};

std::vector<Step> MakeTower() {
    using enum PieceType;
    auto poles = [](int storey) {
        std::vector<Part> parts;
        for (int x : {0, 1})
            for (int z : {0, 1})
                parts.push_back({Pole,
                                 Vector3(float(x), float(storey), float(z)) * Storey,
                                 {Corner.x + x, storey * 2, Corner.z + z}});
        return parts;
    };
    auto beams = [](int storey) {
        std::vector<Part> parts;
        for (Vector3Int side : {Vector3Int{1, 0, 0}, {0, 0, 1}, {1, 0, 2}, {2, 0, 1}})
            parts.push_back({CrossBeamH,
                             Vector3(float(side.x) / 2, float(storey) + 1, float(side.z) / 2) * Storey,
                             {Corner.x * 2 + 1 + side.x, storey * 2 + 2, Corner.z * 2 + 1 + side.z}});
        return parts;
    };
    const Vector3Int middle{Corner.x * 2 + 2, 2, Corner.z * 2 + 2};
    return {{poles(0)},
            {beams(0)},
            {{{FullFloor, {1.5f, 3, 1.5f}, middle}, {Ladder, {1.5f, 3, 0}, middle - Vector3Int{0, 0, 1}}}},
            {{{HalfCrossBeamOverhang, {0, 3, 3.75f}, middle + Vector3Int{-1, 0, 1}},
              {HalfCrossBeamOverhang, {3, 3, 3.75f}, middle + Vector3Int{1, 0, 1}}},
             true},
            {{{HalfFloor, {1.5f, 3, 3.75f}, middle + Vector3Int{0, 0, 1}}}, true},
            {poles(1), true},
            {poles(2), true},
            {beams(1), true}};
}

const ScaffoldGrid& Grid() { return ScaffoldManager::Instance()->Grid(); }
Vector3 Foot() { return Grid().CellToWorld(Corner); }
bool IsUp(const Worker& me) { return me.Feet().y > Foot().y + Storey - 0.5f; }

bool Stands(const Part& part) {
    for (const auto& [id, piece] : Grid().pieces)
        if (piece.type == part.type && piece.gridCell == part.cell) return true;
    return false;
}

Routine Climb(Worker& me) {
    const Vector3 foot = Foot();
    me.Note("climbs the scaffold");
    if (me.Feet().z > foot.z) { // from behind, the ladder only leads to the underside of the floor
        co_await me.WalkTo(foot + Vector3(-1.4f, 0, 1.5f));
        co_await me.WalkTo(foot + Vector3(-1.4f, 0, -1.2f));
    }
    co_await me.WalkTo(foot + Vector3(1.5f, 0, -0.8f), 0.2f);
    co_await me.LookAt(foot + Vector3(1.5f, 1.6f, 0.2f)); // at the ladder, from wherever the worker is now
    me.Hold(Key::W);
    for (double end = Time::Now() + 4; Time::Now() < end && !IsUp(me);) co_await NextFrame{};
    co_await me.HoldFor(Key::W, 0.5); // onto the floor
}

// Where the whole step is within reach
Routine GoToStep(Worker& me, bool isFromFloor, bool& isThere) {
    if (isFromFloor && !IsUp(me)) co_await Climb(me);
    auto about = [&](float middle) {
        return middle + me.random.Float(-0.6f, 0.6f);
    }; // otherwise, whatever fails once would always fail
    Vector3 place =
        Foot() + (isFromFloor ? Vector3(about(1.5f), Storey, about(1.5f)) : Vector3(about(1.2f), 0, -2.2f));
    co_await me.WalkTo(place, 0.3f);
    isThere = Distance(me.Feet(), place) < 1;
}

Routine Place(Worker& me, Step step) {
    for (const Part& part : step.parts) {
        auto* box = dynamic_cast<Toolbox*>(me.Hands().CurrentItem());
        if (Stands(part) || !box || box->IsEmpty()) continue;
        for (int turns = 0; turns < 20 && box->CurrentPieceType() != part.type; ++turns)
            co_await me.Scroll(-1);
        constexpr int Looks = 5; // the first look can hit a neighbour of the right one
        for (int looks = 0; looks < Looks && !Stands(part); ++looks) {
            co_await me.LookAt(Foot() + part.aim + me.random.InSphere() * (0.15f * float(looks)));
            co_await Seconds{0.3};
            auto* ghost = GameObject::Find<PlacementGhost>(); // this box's
            if (!ghost || !ghost->IsValid() || ghost->TargetCell() != part.cell) continue;
            co_await me.Click();
            co_await Seconds{0.4};
        }
    }
}

// The nearest one. From the ground, those on the next storey are out of reach.
const ScaffoldBoltVisual* FindLoose(const Worker& me, bool isFromFloor) {
    const ScaffoldBoltVisual* nearest = nullptr;
    for (const ScaffoldBoltVisual* bolt : ScaffoldBoltVisual::Active()) {
        Vector3 place = bolt->AimPoint();
        bool isDone = !bolt->IsPending() && !bolt->CanTighten();
        if (isDone || (!isFromFloor && place.y > Foot().y + Storey + 0.5f)) continue;
        if (!nearest || Distance(me.Eyes(), place) < Distance(me.Eyes(), nearest->AimPoint())) nearest = bolt;
    }
    return nearest;
}

Routine Tighten(Worker& me, bool isFromFloor) {
    for (int bolts = 0; bolts < 30; ++bolts) {
        const ScaffoldBoltVisual* loose = FindLoose(me, isFromFloor);
        if (!loose) break;
        Vector3 place = loose->AimPoint(), inward = Foot() + Vector3(1.5f, 0, 1.5f) - place;
        inward.y = 0;
        if (!isFromFloor)
            co_await me.WalkTo(Vector3(place.x, Foot().y, place.z) + inward.Normalized() * 0.9f, 0.2f);
        if (Distance(me.Eyes(), place) > 3) break;
        co_await me.Strike(place, "leftButton", 2.5f);
    }
}

Routine Build(Worker& me) {
    static const std::vector<Step> tower = MakeTower();
    bool isReady = false;
    me.Note("fetches a hammer"); // fetched now, as it would be too late up there
    auto isStock = [](HeldItem& item) {
        auto* box = dynamic_cast<Toolbox*>(&item);
        return box && !box->IsEmpty();
    };
    co_await me.Keep([&](HeldItem& item) { return isStock(item) || dynamic_cast<Hammer*>(&item); });
    co_await me.Take<Hammer>(isReady);
    if (!isReady) co_return;
    for (const Step& step : tower) {
        if (!std::ranges::all_of(step.parts, Stands)) {
            me.Note("fetches a toolbox");
            co_await me.Take(isStock, isReady);
            if (!isReady) co_return;
            me.Note("builds");
            co_await GoToStep(me, step.isFromFloor, isReady);
            if (isReady) co_await Place(me, step);
        }
        if (FindLoose(me, step.isFromFloor)) {
            me.Note("fetches a hammer");
            co_await me.Take<Hammer>(isReady);
            if (!isReady) co_return;
            me.Note("bolts");
            co_await GoToStep(me, step.isFromFloor, isReady);
            if (isReady) co_await Tighten(me, step.isFromFloor);
        }
        if (!std::ranges::all_of(step.parts, Stands)) co_return;
    }
}
}

static Vector3 Edge() { return Foot() + Vector3(1.5f, Storey, 4.2f); }
bool IsInReachOfScaffold(Vector3 place) {
    constexpr float Arm = 2.6f;
    return Distance(Edge() + Eyes, place) < Arm;
}
bool IsInSightOfScaffold(Vector3 place) { return Worker::IsInSight(Edge() + Eyes, place); }

// Stairs take longer than a level tunnel.
bool IsNearerFromScaffold(Vector3 place) {
    auto effort = [=](Vector3 feet) {
        Vector3 way = place - feet - Eyes;
        return way.Flat().Length() + 2 * Abs(way.y);
    };
    return effort(Edge()) < effort({});
}

bool IsAtScaffoldsEdge(const Worker& me) { return Distance(me.Feet(), Edge()) < 0.8f; }

Routine ClimbScaffold(Worker& me, bool& isThere) {
    const Vector3 edge = Edge();
    isThere = std::ranges::any_of(ScaffoldBoltVisual::Active(), [&](const ScaffoldBoltVisual* bolt) {
        return Distance(bolt->AimPoint(), edge) < 2 && bolt->Tightness() == 1;
    });
    if (!isThere) co_return;
    if (!IsUp(me)) co_await Climb(me);
    co_await me.StepTo(edge, isThere);
    isThere = isThere && IsAtScaffoldsEdge(me); // and hasn't fallen off again
}

static Chore s_build("builds", {.builder = 6}, Build);
