#include "engine/objects/GameObject.h"
#include "game/scaffold/PlacementGhost.h"
#include "game/scaffold/ScaffoldBoltVisual.h"
#include "game/scaffold/ScaffoldManager.h"
#include "game/scaffold/Toolbox.h"
#include "game/simulations/testing/Chore.h"
#include "game/simulations/testing/Worker.h"
#include "game/tools/Hammer.h"

// A tower of one storey, three metres wide, in the pit: what is missing of it is built, from the ground up.
static Routine Build(Worker& me) {
    using enum PieceType;
    struct Part {
        PieceType type;
        Vector3 aim; // from the first pole's foot
        Vector3Int cell;
    };
    static const std::vector<std::vector<Part>> steps{
        {{Pole, {0, 0, 0}, {11, 0, 7}},
         {Pole, {3, 0, 0}, {12, 0, 7}},
         {Pole, {0, 0, 3}, {11, 0, 8}},
         {Pole, {3, 0, 3}, {12, 0, 8}}},
        {{CrossBeamH, {1.5f, 3, 0}, {24, 2, 15}},
         {CrossBeamH, {0, 3, 1.5f}, {23, 2, 16}},
         {CrossBeamH, {1.5f, 3, 3}, {24, 2, 17}},
         {CrossBeamH, {3, 3, 1.5f}, {25, 2, 16}}},
        {{FullFloor, {1.5f, 3, 1.5f}, {24, 2, 16}}, {Ladder, {1.5f, 3, 0}, {24, 2, 15}}}};
    const ScaffoldGrid& grid = ScaffoldManager::Instance()->Grid();
    const Vector3 foot = grid.CellToWorld({11, 0, 7});
    auto stands = [&](const Part& part) {
        for (const auto& [id, piece] : grid.pieces)
            if (piece.type == part.type && piece.gridCell == part.cell) return true;
        return false;
    };
    for (const auto& step : steps) {
        bool isReady = false;
        if (!std::ranges::all_of(step, stands)) {
            me.Note("fetches a toolbox");
            co_await me.Take<Toolbox>(isReady);
            if (!isReady) co_return;
            me.Note("builds");
            co_await me.WalkTo(foot + Vector3(1.2f, 0, -2.6f));
            for (const Part& part : step) {
                auto* box = dynamic_cast<Toolbox*>(me.Hands().CurrentItem());
                if (stands(part) || !box || box->IsEmpty()) continue;
                for (int turns = 0; turns < 20 && box->CurrentPieceType() != part.type; ++turns)
                    co_await me.Scroll(-1);
                co_await me.LookAt(foot + part.aim);
                co_await Seconds{0.3};
                auto* ghost = GameObject::Find<PlacementGhost>(true);
                if (ghost && ghost->IsValid() && ghost->TargetCell() == part.cell) co_await me.Click();
                co_await Seconds{0.4};
            }
        }
        auto isLoose = [](const ScaffoldBoltVisual* bolt) { return bolt->Tightness() < 1; };
        if (std::ranges::any_of(ScaffoldBoltVisual::Active(), isLoose)) {
            me.Note("fetches a hammer");
            co_await me.Take<Hammer>(isReady);
            if (!isReady) co_return;
            me.Note("bolts");
            for (int bolts = 0; bolts < 30; ++bolts) {
                auto loose = std::ranges::find_if(ScaffoldBoltVisual::Active(), isLoose);
                if (loose == ScaffoldBoltVisual::Active().end()) break;
                Vector3 place = (*loose)->AimPoint(), middle = foot + Vector3(1.5f, 0, 1.5f);
                Vector3 inward = middle - place;
                inward.y = 0;
                co_await me.WalkTo(Vector3(place.x, -1.5f, place.z) + inward.Normalized() * 0.9f, 0.2f);
                if (Distance(me.Eyes(), place) > 3) co_return;
                co_await me.Strike(place, "leftButton", 2.5f);
            }
        }
        if (!std::ranges::all_of(step, stands)) co_return;
    }
    if (me.Feet().y > foot.y + 2) co_return; // is up there
    me.Note("climbs the scaffold");
    if (me.Feet().z > foot.z) { // from behind, the ladder only leads to the floor's underside
        co_await me.WalkTo(foot + Vector3(-1.4f, 0, 1.5f));
        co_await me.WalkTo(foot + Vector3(-1.4f, 0, -1.2f));
    }
    co_await me.WalkTo(foot + Vector3(1.5f, 0, -0.8f), 0.2f);
    co_await me.LookAt(foot + Vector3(1.5f, 1.6f, 3));
    co_await me.HoldFor(Key::W, 4);
}

static Chore s_build("builds", {.builder = 6}, Build);
