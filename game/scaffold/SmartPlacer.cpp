/*
 * Chooses the cell for a pole, and holds the helpers that the search for joined pieces uses as
 * well. FindBest sends each search one way or the other. The pole search tries the ground first,
 * then the occupied connection points around the aim, and prefers a free place to a blocked one
 * and a blocked one to an invalid one. Nothing is stored between calls: the caller passes the last
 * choice in with the search, and KeepPrevious decides whether it stays.
 */
#include "game/scaffold/SmartPlacer.h"

#include "game/scaffold/PlacementValidator.h"

namespace {
constexpr int SearchRadius = 2;        // steps between connection points
constexpr float HysteresisBias = 0.3f; // how much worse, in metres, the previous choice can be
constexpr float Farthest = 1e30f;

// The nearest of several; on a tie, the first one.
struct Nearest {
    float distance = Farthest;
    SmartPlacer::Result result;

    void Offer(float at, const SmartPlacer::Result& offered) {
        if (at < distance) distance = at, result = offered;
    }
};
}

namespace SmartPlacer {

Result FindBest(const Search& search) {
    return PlacementValidator::IsPole(search.type) ? FindBestPole(search) : FindBestJoining(search);
}

// A place that would collapse still counts as valid and can be placed; it differs in its state and
// issue, which let the caller warn.
Result ValidResult(const Search& search, Vector3Int cell, uint8_t rotation, int score) {
    bool isWeak = PlacementValidator::WouldCollapse(search.grid, search.type, cell, rotation);
    return {.cell = cell,
            .rotation = rotation,
            .score = score,
            .found = true,
            .valid = true,
            .state = isWeak ? PlacementState::Warning : PlacementState::Valid,
            .issue = isWeak ? PlacementIssue::WillCollapse : PlacementIssue::None};
}

// found is true so that there is something to show, while valid and state keep their defaults and
// so refuse the place.
Result BlockedResult(Vector3Int cell, uint8_t rotation, PlacementIssue issue) {
    return {.cell = cell, .rotation = rotation, .found = true, .issue = issue};
}

Result InvalidResult(const Search& search, Vector3Int cell, uint8_t rotation) {
    auto diagnosis = PlacementValidator::Diagnose(search.grid, search.type, cell, rotation);
    Result result = BlockedResult(cell, rotation, diagnosis.issue);
    // The place has already been refused, so it must not come back with None, which would read as
    // no problem.
    if (result.issue == PlacementIssue::None) result.issue = PlacementIssue::CantPlace;
    result.connected = diagnosis.connected, result.needed = diagnosis.needed;
    return result;
}

// Without a callback nothing else can rule a place out; calling an empty std::function would
// throw.
PlacementIssue Check(const Search& search, Vector3Int cell, uint8_t rotation) {
    return search.placeable ? search.placeable(cell, rotation) : PlacementIssue::None;
}

// Everything is tested again, because the grid may have changed since the previous result was
// made. The bias gives it a head start: if the best is 0.5 m from the aim, the previous one stays
// while it is less than 0.8 m away. distanceOf must measure in the same way as lessThan was
// measured. An empty return means that the caller should use best.
std::optional<Result> KeepPrevious(const Search& search, const Result& best, float lessThan,
                                   const std::function<float(const Result&)>& distanceOf) {
    const auto& previous = search.previous;
    if (!previous || !previous->found || !previous->valid ||
        (previous->cell == best.cell && previous->rotation == best.rotation) ||
        !search.grid.ValidatePlacement(search.type, previous->cell, previous->rotation) ||
        Check(search, previous->cell, previous->rotation) != PlacementIssue::None ||
        distanceOf(*previous) >= lessThan + HysteresisBias)
        return {};
    // Made afresh so that the collapse warning is up to date; the score is carried over as it was.
    return ValidResult(search, previous->cell, previous->rotation, previous->score);
}

// Cells are two steps wide unless halfCellXZ is set, and one step high. From column 1 to column 5
// is 4 steps, which is cell 2. An odd number of steps can't be met exactly by a whole cell, so the
// slot then ends up one step beside the point.
Vector3Int ReverseSolveCell(ConnectionPointId point, Vector3 slotOffset, uint8_t rotation, bool halfCellXZ) {
    // Where the slot would be if the piece were in the first cell.
    ScaffoldPieceData piece{.rotation = rotation};
    ConnectionPointId slot = piece.SlotToConnectionPoint({.localOffset = slotOffset}, halfCellXZ);
    Vector3Int steps{point.columnX - slot.columnX, point.heightIndex - slot.heightIndex,
                     point.columnZ - slot.columnZ};
    if (halfCellXZ) return steps;
    return {RoundToInt(float(steps.x) / 2), steps.y, RoundToInt(float(steps.z) / 2)};
}

static ConnectionPointId NearestPoint(Vector3 local) {
    Vector3 steps = local / ConnectionPointId::Step;
    return {RoundToInt(steps.x), RoundToInt(steps.y), RoundToInt(steps.z)};
}

// Looks at 5 x 5 x 5 points around the one nearest to the aim. The order of the loops matters a
// little, since at equal distances the first point found wins.
std::vector<ConnectionPointId> FindNearbyOccupied(const ScaffoldGrid& grid, Vector3 aimLocal) {
    std::vector<ConnectionPointId> nearby;
    ConnectionPointId middle = NearestPoint(aimLocal);
    for (int x = -SearchRadius; x <= SearchRadius; ++x)
        for (int y = -SearchRadius; y <= SearchRadius; ++y)
            for (int z = -SearchRadius; z <= SearchRadius; ++z) {
                ConnectionPointId point{middle.columnX + x, middle.heightIndex + y, middle.columnZ + z};
                if (grid.HasPieceAtConnection(point)) nearby.push_back(point);
            }
    return nearby;
}

// On the ground it can go wherever there is room; higher up, only on the end of another piece.
Result FindBestPole(const Search& search) {
    const ScaffoldGrid& grid = search.grid;
    const ScaffoldPieceDefinition* definition = grid.GetDefinition(search.type);
    // Without a structural slot there is no lower end to place, and min_element below would have
    // nothing to point to.
    if (!definition || definition->StructuralSlots().empty()) return {.issue = PlacementIssue::None};
    auto slots = definition->StructuralSlots();
    Vector3 low =
        std::ranges::min_element(slots, {}, [](const auto& slot) { return slot.localOffset.y; })->localOffset;
    Vector3 aim = search.aim - grid.worldOrigin;

    // Solves for the cell that puts the lowest slot at the aim, raised by half a step. Cell 0 and
    // anything under it count as the ground, and that branch returns in every case.
    Vector3Int ground = grid.WorldToCell(search.aim - low + Vector3{0, ConnectionPointId::Step / 2, 0});
    if (ground.y <= 0) {
        ground.y = 0;
        if (!grid.ValidatePlacement(search.type, ground, 0))
            return {.cell = ground, .issue = PlacementIssue::CantPlace};
        PlacementIssue issue = Check(search, ground, 0);
        if (issue == PlacementIssue::None) return ValidResult(search, ground, 0, 1);
        // A blocked place is shown where it is; any other issue is passed on with nothing to show.
        return issue == PlacementIssue::Blocked ? BlockedResult(ground, 0, issue) : Result{.issue = issue};
    }

    Nearest best, blocked, invalid;
    for (ConnectionPointId point : FindNearbyOccupied(grid, aim)) {
        Vector3Int cell = ReverseSolveCell(point, low, 0, false);
        // A Pole goes at even heights only, so it skips height 3, while other kinds of pole may go
        // there.
        if (cell.y < 0 || (search.type == PieceType::Pole && cell.y % 2 != 0)) continue;
        float distance = Distance(point.WorldPosition(), aim);
        if (!grid.ValidatePlacement(search.type, cell, 0)) {
            // Just the cell is kept here; the diagnosis runs once at the end, for the nearest one.
            invalid.Offer(distance, {.cell = cell, .found = true});
        } else if (distance < best.distance) {
            // Not reached for places that are no closer than the best one, which saves the call.
            PlacementIssue issue = Check(search, cell, 0);
            if (issue == PlacementIssue::None)
                best.Offer(distance, ValidResult(search, cell, 0, 1));
            else
                blocked.Offer(distance, BlockedResult(cell, 0, issue));
        }
    }
    // The previous choice is measured from its lower end, the same end that was matched to the
    // points above.
    if (best.result.found)
        return KeepPrevious(search, best.result, best.distance,
                            [&](const Result& previous) {
                                ScaffoldPieceData piece{.gridCell = previous.cell};
                                return Distance(piece.GetWorldPosition(false) + low, aim);
                            })
            .value_or(best.result);
    if (blocked.result.found) return blocked.result;
    return invalid.result.found ? InvalidResult(search, invalid.result.cell, 0) : Result{};
}

}
