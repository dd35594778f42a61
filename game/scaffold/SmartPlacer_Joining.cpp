/*
 * Finds the place for a piece that is bolted to others. Run makes each bolt meet each occupied
 * point near the aim in all four rotations, and Judge sorts the resulting places into the best
 * one, the nearest blocked one, and the one with too few bolts that comes closest to enough. Run
 * then returns the first of these that exists, in that order, after giving the previous choice a
 * chance to replace the best. Positions inside the search are relative to the grid's origin,
 * whereas MiddleOf works in world space.
 */
#include "engine/base/OrderedSet.h"
#include "game/scaffold/PlacementValidator.h"
#include "game/scaffold/SmartPlacer.h"

namespace SmartPlacer {

namespace {
constexpr float MaxAimDistance = 4; // metres from the aim to the middle of the piece
constexpr float DistanceTie = 0.05f, AlignTie = 0.1f, FacingTie = 0.01f;
constexpr float Farthest = 1e30f;

// How well a place fits the aim. The first criterion decides, unless the two are about equal in it.
struct Fit {
    // The defaults are worse than any real place, so the first candidate beats them on distance
    // alone.
    float pieceDistance = Farthest; // from the aim
    float axisAlign = -1;           // with the frame that it is attached to
    float rayDistance = Farthest;   // from the line of sight
    float facing = -2;              // along the line of sight
    float eyeDistance = Farthest;

    // Places at 1.00 m and 1.04 m count as equally far, so the better aligned one wins; at 1.00 m
    // and 1.10 m the nearer one wins whatever its alignment. Because near ties pass to the next
    // criterion, the outcome can depend on the order in which places are judged. In a complete tie
    // the earlier place stays, as the last line asks for a clear lead.
    bool IsBetterThan(const Fit& best) const {
        if (Abs(pieceDistance - best.pieceDistance) > DistanceTie) return pieceDistance < best.pieceDistance;
        if (Abs(axisAlign - best.axisAlign) > AlignTie) return axisAlign > best.axisAlign;
        if (Abs(rayDistance - best.rayDistance) > DistanceTie) return rayDistance < best.rayDistance;
        if (Abs(facing - best.facing) > FacingTie) return facing > best.facing;
        return eyeDistance < best.eyeDistance - DistanceTie;
    }
};

// Made for a single search. It keeps references to the search and the definition, so both must
// outlive it.
class JoiningSearch {
public:
    JoiningSearch(const Search& search, const ScaffoldPieceDefinition& definition)
        : _search(search), _grid(search.grid), _definition(definition), _aim(search.aim - _grid.worldOrigin),
          _eye(search.eye - _grid.worldOrigin), _sight((_aim - _eye).Normalized()),
          _flatSight(_sight.Flat().Normalized()) {
        // Within about two degrees of vertical, the horizontal part is too short to give a steady
        // direction, so a fixed one is used.
        if (Vector2{_sight.x, _sight.z}.SqrLength() < 0.001f) _flatSight = {0, 0, 1}; // straight up or down
    }

    Result Run() {
        std::vector<ConnectionPointId> nearby = FindNearbyOccupied(_grid, _aim);
        for (uint8_t rotation = 0; rotation < 4; ++rotation)
            for (const ConnectionSlotDef& bolt : _definition.BoltedSlots())
                for (ConnectionPointId point : nearby) {
                    // The same cell and rotation can come up several times, through different
                    // bolts and points; Judge skips the repeats.
                    Vector3Int cell =
                        ReverseSolveCell(point, bolt.localOffset, rotation, _definition.halfCellXZ);
                    Judge({.type = _search.type, .gridCell = cell, .rotation = rotation});
                }
        if (_best.found)
            return KeepPrevious(_search, _best, _bestFit.pieceDistance,
                                [&](const Result& previous) {
                                    ScaffoldPieceData piece{.type = _search.type,
                                                            .gridCell = previous.cell,
                                                            .rotation = previous.rotation};
                                    // The same measure as pieceDistance, though here both
                                    // positions are in world space.
                                    return Distance(MiddleOf(_grid, piece), _search.aim);
                                })
                .value_or(_best);
        if (_blocked.found) return _blocked;
        // _insufficient holds a piece only once _mostConnected is above 0.
        return _mostConnected > 0 ? InvalidResult(_search, _insufficient.gridCell, _insufficient.rotation)
                                  : Result{};
    }

private:
    // A place has to have enough bolts, beat the best fit so far and satisfy the grid before Check
    // is called.
    void Judge(const ScaffoldPieceData& piece) {
        const Vector3Int cell = piece.gridCell;
        // Nothing is joined at height 0. The key packs height and rotation into y: height 3 with
        // rotation 2 gives 14, and since rotation stays below 4, no two places share a key.
        if (!_grid.IsInside(piece.type, cell) || cell.y == 0 ||
            (PlacementValidator::FullHeightOnly(piece.type) && cell.y % 2 != 0) ||
            !_seen.Add({cell.x, cell.y * 4 + piece.rotation, cell.z}))
            return;
        if (_definition.halfCellXZ && !PlacementValidator::IsAlignedWithStructure(_grid, piece)) return;
        int connected = PlacementValidator::CountConnectedBolts(_grid, piece);
        if (connected < _definition.minBoltsToPlace) return RememberInsufficient(piece, connected);

        Fit fit = FitOf(piece);
        if (fit.pieceDistance > MaxAimDistance || !fit.IsBetterThan(_bestFit) ||
            !_grid.ValidatePlacement(piece.type, cell, piece.rotation))
            return;
        PlacementIssue issue = Check(_search, cell, piece.rotation);
        if (issue == PlacementIssue::None) {
            _best = ValidResult(_search, cell, piece.rotation, connected);
            _bestFit = fit;
        } else if (fit.pieceDistance < _blockedDistance) {
            // A blocked place leaves _bestFit alone, so a free one further away can still win.
            _blocked = BlockedResult(cell, piece.rotation, issue);
            _blockedDistance = fit.pieceDistance;
        }
    }

    // Shown if nothing else is found: the one that lacks the fewest bolts.
    void RememberInsufficient(const ScaffoldPieceData& piece, int connected) {
        // More connected bolts beat any distance: two at 0.9 m replace one at 0.2 m. With equal
        // numbers, the piece whose connected bolt is nearest to the aim stays.
        if (connected < 1 || connected < _mostConnected) return;
        float nearest = Farthest;
        // Counts along with the points, which must come in the same order as BoltedSlots.
        int bolt = 0;
        for (ConnectionPointId point : piece.GetBoltedPoints(_definition))
            if (PlacementValidator::IsBoltConnected(_grid, _definition.BoltedSlots()[size_t(bolt++)], point))
                nearest = Min(nearest, Distance(point.WorldPosition(), _aim));
        if (connected == _mostConnected && nearest >= _insufficientDistance) return;
        _insufficient = piece;
        _mostConnected = connected, _insufficientDistance = nearest;
    }

    // axisAlign is 0 for pieces on whole cells, which makes them tie there and passes the choice
    // on to rayDistance. facing ignores the sign, so a piece turned right round scores the same.
    Fit FitOf(const ScaffoldPieceData& piece) const {
        Vector3 middle = MiddleOf(_grid, piece) - _grid.worldOrigin;
        // The line of sight starts at the eye, so for a middle behind it the distance is taken
        // from the eye itself.
        float along = Max(0, Dot(_sight, middle - _eye));
        return {.pieceDistance = Distance(middle, _aim),
                .axisAlign = _definition.halfCellXZ ? AlignmentOf(piece) : 0,
                .rayDistance = Distance(middle, _eye + _sight * along),
                .facing = Abs(Dot(_flatSight, piece.Facing())),
                .eyeDistance = Distance(middle, _eye)};
    }

    // Uses the axis of the frame that leads from the joint towards the aim. Pieces attached to the middle of a beam
    // go across it.
    float AlignmentOf(const ScaffoldPieceData& piece) const {
        // Runs from 0 to 1. One well aligned joint is enough, and the others don't lower the
        // result.
        float best = 0;
        for (ConnectionPointId point : piece.GetBoltedPoints(_definition)) {
            Vector3 toAim = _aim - point.WorldPosition();
            toAim.y = 0;
            // With the aim within about 3 cm of the joint horizontally, that direction means
            // little, and the line of sight is used instead.
            Vector3 way = toAim.SqrLength() < 0.001f ? _flatSight : toAim.Normalized();
            for (int id : _grid.GetPiecesAtConnection(point)) {
                const ScaffoldPieceData& other = *_grid.GetPiece(id);
                const ScaffoldPieceDefinition& definition = _grid.DefinitionOf(other);
                for (const ConnectionSlotDef& slot : definition.StructuralSlots()) {
                    // The other piece may reach several points; just its slots at this joint
                    // matter.
                    if (other.SlotToConnectionPoint(slot, definition.halfCellXZ) != point) continue;
                    // Without an axis, a piece with a single bolt scores 1 at right angles to the
                    // other piece and 0 in line with it. Pieces with more bolts get nothing from
                    // such a slot.
                    if (slot.connectionAxis.SqrLength() < 0.001f) {
                        if (_definition.BoltedSlotCount() == 1)
                            best = Max(best, 1 - Abs(Dot(piece.Facing(), other.Facing())));
                        continue;
                    }
                    Vector3 axis = other.RotationQuaternion() * slot.connectionAxis.Normalized();
                    Vector3 second = other.RotationQuaternion() * slot.connectionAxis2.Normalized();
                    // Of the two axes, the one closer to the way towards the aim is used. With
                    // axes along x and z and a way of (0.8, 0, 0.6), that is x.
                    if (Abs(Dot(way, second)) > Abs(Dot(way, axis))) axis = second;
                    best = Max(best, Abs(Dot(piece.Facing(), axis)));
                }
            }
        }
        return best;
    }

    const Search& _search;
    const ScaffoldGrid& _grid;
    const ScaffoldPieceDefinition& _definition;
    // Members are initialised in the order of declaration: _sight is worked out from _aim and
    // _eye, and _flatSight from _sight, so this order must stay.
    const Vector3 _aim, _eye, _sight; // relative to the grid
    Vector3 _flatSight;

    OrderedSet<Vector3Int> _seen; // cells, with the rotation in y
    Result _best, _blocked;
    Fit _bestFit;
    float _blockedDistance = Farthest, _insufficientDistance = Farthest;
    ScaffoldPieceData _insufficient;
    int _mostConnected = 0;
};
}

// Averages the reference offsets if the definition has some, otherwise the connection points. With
// neither, the anchor serves as the middle, which also avoids dividing by zero.
Vector3 MiddleOf(const ScaffoldGrid& grid, const ScaffoldPieceData& piece) {
    const ScaffoldPieceDefinition& definition = grid.DefinitionOf(piece);
    Vector3 sum, anchor = grid.AnchorOf(piece);
    const std::vector<Vector3>& references = definition.placementRefOffsets();
    for (Vector3 offset : references) sum += anchor + piece.RotationQuaternion() * offset;
    if (!references.empty()) return sum / float(references.size());
    std::vector<ConnectionPointId> points = piece.GetConnectionPoints(definition);
    for (ConnectionPointId point : points) sum += grid.ConnectionToWorld(point);
    return points.empty() ? anchor : sum / float(points.size());
}

Result FindBestJoining(const Search& search) {
    const ScaffoldPieceDefinition* definition = search.grid.GetDefinition(search.type);
    // An unknown type gives a default Result, whose issue is NothingToAttach.
    return definition ? JoiningSearch(search, *definition).Run() : Result{};
}

}
