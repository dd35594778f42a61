#include "game/scaffold/PlacementValidator.h"

#include "game/scaffold/StabilityCalculator.h"

DESCRIBE_ENUM(PlacementIssue, None, NothingToAttach, NeedsConnections, Blocked, WillCollapse, CantPlace)

namespace {
constexpr float ShortestAxis = 0.001f; // squared
constexpr float Aligned = 0.7f;        // the minimum cosine

ScaffoldPieceData Candidate(PieceType type, Vector3Int cell, uint8_t rotation) {
    return {.type = type, .gridCell = cell, .rotation = rotation};
}

// Calls `visit` for each piece and each of its structural slots at the point, until it returns true.
template <class Visit>
bool AnyStructureAt(const ScaffoldGrid& grid, ConnectionPointId point, Visit visit) {
    for (int id : grid.GetPiecesAtConnection(point)) {
        const ScaffoldPieceData& piece = *grid.GetPiece(id);
        const ScaffoldPieceDefinition& definition = grid.DefinitionOf(piece);
        for (const ConnectionSlotDef& slot : definition.StructuralSlots())
            if (piece.SlotToConnectionPoint(slot, definition.halfCellXZ) == point && visit(piece, slot))
                return true;
    }
    return false;
}

bool PoleHasFooting(const ScaffoldGrid& grid, const ScaffoldPieceData& pole) {
    if (pole.IsGrounded()) return true;
    auto points = pole.GetStructuralPoints(grid.DefinitionOf(pole));
    auto lowest = std::ranges::min_element(points, {}, &ConnectionPointId::heightIndex);
    return lowest != points.end() && grid.HasPieceAtConnection(*lowest);
}

bool SamePoints(const std::vector<ConnectionPointId>& a, const std::vector<ConnectionPointId>& b) {
    return a.size() == b.size() && std::ranges::all_of(a, [&](ConnectionPointId point) {
               return std::ranges::find(b, point) != b.end();
           });
}
}

namespace PlacementValidator {

bool IsPole(PieceType type) { return type == PieceType::Pole || type == PieceType::HalfPole; }

bool FullHeightOnly(PieceType type) {
    using enum PieceType;
    return type == FullFloor || type == HalfFloor || type == Ladder || type == LadderHalf ||
           type == CrossBeamOverhang || type == HalfCrossBeamOverhang;
}

bool HasOverlappingPiece(const ScaffoldGrid& grid, const ScaffoldPieceData& piece) {
    std::vector<ConnectionPointId> points = piece.GetConnectionPoints(grid.DefinitionOf(piece));
    if (points.empty()) return false;
    auto isSame = [&](int id) {
        const ScaffoldPieceData& other = *grid.GetPiece(id);
        return other.type == piece.type &&
               SamePoints(points, other.GetConnectionPoints(grid.DefinitionOf(other)));
    };
    const ScaffoldCell* cell = grid.cells.Find(piece.gridCell);
    return (cell && std::ranges::any_of(cell->pieceIds, isSame)) ||
           std::ranges::any_of(points, [&](ConnectionPointId point) {
               return std::ranges::any_of(grid.GetPiecesAtConnection(point), isSame);
           });
}

// Half-cell pieces can only be attached to a point along one of its axes.
bool IsAlignedWithStructure(const ScaffoldGrid& grid, const ScaffoldPieceData& piece) {
    Vector3 facing = piece.Facing();
    for (ConnectionPointId point : piece.GetBoltedPoints(grid.DefinitionOf(piece))) {
        bool fails = AnyStructureAt(grid, point, [&](const ScaffoldPieceData& other, const auto& slot) {
            auto isAlong = [&](Vector3 axis) {
                return axis.SqrLength() > ShortestAxis &&
                       Abs(Dot(facing, other.RotationQuaternion() * axis.Normalized())) >= Aligned;
            };
            return slot.connectionAxis.SqrLength() >= ShortestAxis && !isAlong(slot.connectionAxis) &&
                   !isAlong(slot.connectionAxis2);
        });
        if (fails) return false;
    }
    return true;
}

bool IsBoltConnected(const ScaffoldGrid& grid, const ConnectionSlotDef& bolt, ConnectionPointId point) {
    if (bolt.acceptTags.empty()) return grid.HasPieceAtConnection(point);
    return AnyStructureAt(grid, point, [&](const ScaffoldPieceData&, const ConnectionSlotDef& slot) {
        return bolt.AcceptsTag(slot.connectionTag);
    });
}

int CountConnectedBolts(const ScaffoldGrid& grid, const ScaffoldPieceData& piece) {
    const ScaffoldPieceDefinition& definition = grid.DefinitionOf(piece);
    std::vector<ConnectionPointId> points = piece.GetBoltedPoints(definition);
    int count = 0;
    for (size_t i = 0; i < points.size(); ++i) {
        auto earlier = points.begin() + ptrdiff_t(i);
        count += std::find(points.begin(), earlier, points[i]) == earlier &&
                 IsBoltConnected(grid, definition.BoltedSlots()[i], points[i]);
    }
    return count;
}

bool Validate(const ScaffoldGrid& grid, PieceType type, Vector3Int cell, uint8_t rotation) {
    const ScaffoldPieceDefinition* definition = grid.GetDefinition(type);
    ScaffoldPieceData piece = Candidate(type, cell, rotation);
    if (!definition || HasOverlappingPiece(grid, piece)) return false;
    bool isOddRow = cell.y % 2 != 0;
    if (IsPole(type)) return !(type == PieceType::Pole && isOddRow) && PoleHasFooting(grid, piece);
    if (piece.IsGrounded() || (FullHeightOnly(type) && isOddRow)) return false;
    if (definition->halfCellXZ && !IsAlignedWithStructure(grid, piece)) return false;
    return CountConnectedBolts(grid, piece) >= definition->minBoltsToPlace;
}

Diagnosis Diagnose(const ScaffoldGrid& grid, PieceType type, Vector3Int cell, uint8_t rotation) {
    if (Validate(grid, type, cell, rotation)) return {};
    ScaffoldPieceData piece = Candidate(type, cell, rotation);
    int connected = CountConnectedBolts(grid, piece), needed = grid.DefinitionOf(piece).minBoltsToPlace;
    if (IsPole(type) || piece.IsGrounded() || connected >= needed || HasOverlappingPiece(grid, piece))
        return {PlacementIssue::CantPlace};
    return {PlacementIssue::NeedsConnections, connected, needed};
}

bool WouldCollapse(const ScaffoldGrid& grid, PieceType type, Vector3Int cell, uint8_t rotation) {
    ScaffoldPieceData piece = Candidate(type, cell, rotation);
    if (piece.IsGrounded()) return false;
    const ScaffoldPieceDefinition& definition = grid.DefinitionOf(piece);
    int holding = 0;
    for (const ConnectionSlotDef& bolt : definition.BoltedSlots()) {
        ConnectionPointId point = piece.SlotToConnectionPoint(bolt, definition.halfCellXZ);
        holding += IsBoltConnected(grid, bolt, point) &&
                   std::ranges::any_of(grid.GetPiecesAtConnection(point),
                                       [&](int id) { return grid.GetPiece(id)->AllBoltsPlaced(); });
    }
    if (holding < definition.minBoltsToFail) return true;
    if (definition.stabilityProduction > 0) return false;
    // Its neighbours would make it stable as soon as one of them has enough to spare.
    return std::ranges::none_of(piece.GetConnectionPoints(definition), [&](ConnectionPointId point) {
        return std::ranges::any_of(grid.GetPiecesAtConnection(point), [&](int id) {
            return StabilityCalculator::GetPieceStability(grid, id) > float(definition.stabilityCost);
        });
    });
}

bool RevalidateExisting(const ScaffoldGrid& grid, const ScaffoldPieceData& piece) {
    if (IsPole(piece.type)) return PoleHasFooting(grid, piece);
    return piece.IsGrounded() || CountConnectedBolts(grid, piece) >= grid.DefinitionOf(piece).minBoltsToPlace;
}

}
