// Where pieces can be placed, and how stable they are.
#include "engine/net/testing/TestContent.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/scaffold/PlacementValidator.h"
#include "game/scaffold/StabilityCalculator.h"

#include <doctest/doctest.h>

namespace {
// A grid of 20 cells in each direction on a peer of its own, with the definitions from the game's
// content. The grid receives the map before the constructor fills it, and finds the pieces because
// the pointer is shared.
struct Site {
    Peer peer{{.name = "site"}};
    Peer::Scope scope{peer};
    std::shared_ptr<ScaffoldGrid::Definitions> definitions = std::make_shared<ScaffoldGrid::Definitions>();
    ScaffoldGrid grid;

    Site() : grid({20, 20, 20}, definitions) {
        for (auto& definition : Assets::LoadAll<ScaffoldPieceDefinition>("Scaffolding"))
            (*definitions)[definition->type] = definition;
    }
    // Places a piece without asking whether it may stand there, puts in all its bolts at the given
    // tightness and recalculates stability. Returns the id, by which the tests refer to the piece
    // later.
    int Build(PieceType type, Vector3Int cell, uint8_t rotation = 0, float tightness = 1) {
        int id = grid.PlacePiece(type, cell, rotation);
        for (int i = 0; i < grid.GetDefinition(type)->BoltedSlotCount(); ++i)
            grid.PlaceBolt(id, i), grid.SetBoltTightness(id, i, tightness);
        StabilityCalculator::RecalculateAll(grid);
        return id;
    }
    float Stability(int id) const { return StabilityCalculator::GetPieceStability(grid, id); }
};
}

TEST_CASE("cells match the facility's layout") {
    using enum PieceType;
    Site site;
    const ScaffoldGrid& grid = site.grid;
    // Cells are 3 wide and 1.5 high: 19 steps lead from -27 to 30 and from 0 to 28.5.
    CHECK(grid.CellToWorld({0, 0, 0}) == Vector3{-27, 0, -27});
    CHECK(grid.CellToWorld({19, 19, 19}) == Vector3{30, 28.5f, 30});
    // With half-width cells the first one lies 1.5 further out, at -28.5 instead of -27.
    CHECK(grid.CellToWorld({0, 0, 0}, true) == Vector3{-28.5f, 0, -28.5f});
    // The lower edge still belongs to cell 0. Just beyond it the result is -1, so positions are
    // rounded down, not towards zero.
    CHECK(grid.WorldToCell({-28.5f, 0, -28.5f}) == Vector3Int{0, 0, 0});
    CHECK(grid.WorldToCell({-28.6f, 0, 0}).x == -1);
    // Turned once, the beam has its two ends along x, one point to either side of its cell.
    ScaffoldPieceData turned{.type = CrossBeamH, .gridCell = {8, 2, 8}, .rotation = 1};
    CHECK(turned.GetBoltedPoints(*grid.GetDefinition(CrossBeamH)) ==
          std::vector<ConnectionPointId>{{7, 2, 8}, {9, 2, 8}});
}

TEST_CASE("pieces can only be placed where they are attached to something") {
    using enum PieceType;
    Site site;
    site.Build(Pole, {4, 0, 4});
    site.Build(Pole, {5, 0, 4});
    // Poles count in full cells, beams in half ones: the poles stand at x = -27 + 4 * 3 = -15 and
    // -12, and the beam's cell 10 lies at -28.5 + 10 * 1.5 = -13.5, midway between them.
    site.Build(CrossBeamH, {10, 2, 9}, 1);
    // Placed directly in the grid and given no bolts, so it stays pending and can't carry the pole
    // that one of the cases puts on it.
    int pending = site.grid.PlacePiece(Pole, {4, 2, 4}, 0);
    using enum PlacementIssue;
    // Heights count in half poles: a pole starting at 0 ends at 2, so the next one fits at 2 but
    // not at 1, where only a short one does.
    struct {
        const char* what;
        PieceType type;
        Vector3Int cell;
        int rotation;
        PlacementIssue issue;
        bool wouldCollapse = false;
    } cases[] = {
        {"a pole on free ground", Pole, {8, 0, 8}, 0, None},
        {"where one stands already", Pole, {4, 0, 4}, 0, CantPlace},
        {"on another", Pole, {5, 2, 4}, 0, None},
        {"at half height", Pole, {5, 1, 4}, 0, CantPlace},
        {"a short pole may", HalfPole, {5, 1, 4}, 0, None},
        {"but not in the air", HalfPole, {8, 1, 8}, 0, CantPlace},
        {"on one without bolts", Pole, {4, 4, 4}, 0, CantPlace},
        {"a beam between two poles", CrossBeamH, {10, 1, 9}, 1, None},
        {"turned round it is the same", CrossBeamH, {10, 2, 9}, 3, CantPlace},
        {"with one end free", CrossBeamH, {9, 1, 10}, 0, NeedsConnections},
        {"on the ground", CrossBeamH, {10, 0, 9}, 1, CantPlace},
        {"a floor at half height", FullFloor, {10, 1, 10}, 0, CantPlace},
        {"a floor on two poles", FullFloor, {10, 2, 10}, 0, None},
        {"a floor on one", FullFloor, {12, 2, 10}, 0, NeedsConnections},
        {"a ladder on a beam", Ladder, {10, 2, 9}, 0, None},
        {"a ladder on a pole", Ladder, {9, 2, 9}, 0, NeedsConnections},
        {"an overhang", CrossBeamOverhang, {11, 2, 10}, 0, None},
    };
    for (auto& test : cases) {
        CAPTURE(test.what);
        auto rotation = uint8_t(test.rotation);
        CHECK(PlacementValidator::Diagnose(site.grid, test.type, test.cell, rotation).issue == test.issue);
        // Both ways of asking must agree: a placement is valid exactly when no issue is found.
        CHECK(site.grid.ValidatePlacement(test.type, test.cell, rotation) == (test.issue == None));
    }
    auto floor = PlacementValidator::Diagnose(site.grid, FullFloor, {12, 2, 10}, 0);
    CHECK(floor.connected == 1);
    CHECK(floor.needed == 2);
    // The first is a number without a definition, the second a cell one past the last, 19.
    CHECK_FALSE(site.grid.ValidatePlacement(PieceType(77), {8, 0, 8}, 0));
    CHECK_FALSE(site.grid.ValidatePlacement(Pole, {20, 0, 8}, 0));

    // A pending piece is removed together with what it was placed on.
    CHECK(PlacementValidator::RevalidateExisting(site.grid, *site.grid.GetPiece(pending)));
    // Ids start at 0, so this is the pole at {4, 0, 4}, on which the pending one stands.
    site.grid.RemovePiece(0);
    CHECK_FALSE(PlacementValidator::RevalidateExisting(site.grid, *site.grid.GetPiece(pending)));
}

TEST_CASE("stability comes from the ground, and is lost with the bolts") {
    using enum PieceType;
    Site site;
    // Two poles on the ground carry a beam, and the beam a ladder; two more poles are stacked on
    // the left one.
    int left = site.Build(Pole, {4, 0, 4}), right = site.Build(Pole, {5, 0, 4});
    int beam = site.Build(CrossBeamH, {10, 2, 9}, 1), ladder = site.Build(Ladder, {10, 2, 9});
    int upper = site.Build(Pole, {4, 2, 4}), top = site.Build(Pole, {4, 4, 4});
    // Each step away from the ground costs one here: 8, then 7, then 6. The beam touches two poles
    // of 8 and still has 7, so supports aren't added up.
    CHECK(site.Stability(left) == 8);
    CHECK(site.Stability(beam) == 7);
    CHECK(site.Stability(upper) == 7);
    CHECK(site.Stability(ladder) == 6);
    CHECK(site.Stability(top) == 6);

    // Without the middle one, the top hangs in the air; poles on the ground never fall by themselves.
    site.grid.SetBoltTightness(upper, 0, 0);
    site.grid.SetBoltTightness(right, 0, 0);
    // The result lists the pieces that fall, including those that only lost what held them. The
    // right pole isn't among them although it lacks bolts.
    CHECK(StabilityCalculator::RecalculateAll(site.grid) == std::vector<int>{upper, top});
    CHECK(site.Stability(top) == 0);
    CHECK(StabilityCalculator::LacksBolts(site.grid, right));

    // A beam only needs one end.
    site.grid.SetBoltTightness(upper, 0, 0.1f);
    site.grid.SetBoltTightness(beam, 0, 0);
    CHECK(StabilityCalculator::RecalculateAll(site.grid).empty());
    site.grid.SetBoltTightness(beam, 1, 0);
    // With both ends loose the beam falls, and the ladder that hung on it as well.
    CHECK(StabilityCalculator::RecalculateAll(site.grid) == std::vector<int>{beam, ladder});
}
