/*
 * Works out where a piece's slots lie on the grid of connection points, and keeps its bolt state.
 * A slot's offset is rounded to whole steps, turned with the piece and added to its anchor; pieces
 * meet where the resulting points are equal. The quaternion, the facing table and the slot
 * rotation must agree on the direction of a turn.
 */
#include "game/scaffold/ScaffoldPieceData.h"

#include "game/scaffold/ScaffoldPieceDefinition.h"

DESCRIBE_RECORD(ScaffoldPieceData, pieceId, type, gridCell, rotation, boltTightness, boltPlaced)

void ScaffoldPieceData::InitBolts(int count) {
    // Discards earlier state. Both lists get the same length, so HasBolt, which looks at one,
    // holds for both.
    boltTightness.assign(size_t(count), 0);
    boltPlaced.assign(size_t(count), false);
}

bool ScaffoldPieceData::AllBoltsPlaced() const {
    // True for an empty list, so a piece without bolts is never pending.
    return std::ranges::all_of(boltPlaced, [](BoltFlag placed) { return bool(placed); });
}

float ScaffoldPieceData::Tightness(int boltIndex) const {
    return HasBolt(boltIndex) ? boltTightness[size_t(boltIndex)] : 0;
}

Quaternion ScaffoldPieceData::RotationQuaternion() const {
    return Quaternion::Euler(0, float(rotation) * 90, 0);
}

Vector3 ScaffoldPieceData::Facing() const {
    static constexpr Vector3 facings[] = {{0, 0, 1}, {1, 0, 0}, {0, 0, -1}, {-1, 0, 0}};
    // Rotations beyond 3 wrap round: 5 faces the same way as 1, along +x.
    return facings[rotation % 4];
}

static Vector3Int AnchorPoint(Vector3Int cell, bool halfCellXZ) {
    // A full cell is two steps wide and anchored at its centre: cell 2 gives step 5, or 7.5 m,
    // midway between 6 and 9. Half cells already count in steps, as does y.
    return halfCellXZ ? cell : Vector3Int{cell.x * 2 + 1, cell.y, cell.z * 2 + 1};
}

Vector3 ScaffoldPieceData::GetWorldPosition(bool halfCellXZ) const {
    Vector3Int anchor = AnchorPoint(gridCell, halfCellXZ);
    return ConnectionPointId{anchor.x, anchor.y, anchor.z}.WorldPosition();
}

// Slots are on whole steps, so that quarter turns keep them there.
ConnectionPointId ScaffoldPieceData::SlotToConnectionPoint(const ConnectionSlotDef& slot,
                                                           bool halfCellXZ) const {
    Vector3 steps = slot.localOffset / ConnectionPointId::Step;
    int x = RoundToInt(steps.x), z = RoundToInt(steps.z);
    // The pair copies both old values before either is overwritten. One turn takes (0, 1) to (1,
    // 0), matching Facing.
    for (int turn = 0; turn < rotation % 4; ++turn) std::tie(x, z) = std::pair(z, -x);
    Vector3Int anchor = AnchorPoint(gridCell, halfCellXZ);
    return {anchor.x + x, anchor.y + RoundToInt(steps.y), anchor.z + z};
}

// Keeps the order of the slots, so a point's index is its slot's index. FindBoltsConnectedTo
// relies on this for bolt numbers.
static std::vector<ConnectionPointId> PointsOf(const ScaffoldPieceData& piece, bool halfCellXZ,
                                               std::span<const ConnectionSlotDef> slots) {
    std::vector<ConnectionPointId> points;
    points.reserve(slots.size());
    for (const ConnectionSlotDef& slot : slots)
        points.push_back(piece.SlotToConnectionPoint(slot, halfCellXZ));
    return points;
}

std::vector<ConnectionPointId>
ScaffoldPieceData::GetConnectionPoints(const ScaffoldPieceDefinition& definition) const {
    return PointsOf(*this, definition.halfCellXZ, definition.connectionSlots());
}
std::vector<ConnectionPointId>
ScaffoldPieceData::GetStructuralPoints(const ScaffoldPieceDefinition& definition) const {
    return PointsOf(*this, definition.halfCellXZ, definition.StructuralSlots());
}
std::vector<ConnectionPointId>
ScaffoldPieceData::GetBoltedPoints(const ScaffoldPieceDefinition& definition) const {
    return PointsOf(*this, definition.halfCellXZ, definition.BoltedSlots());
}
