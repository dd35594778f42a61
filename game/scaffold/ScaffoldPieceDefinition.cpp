/*
 * Turns the marker components in a piece's template into connection slots and hands them out as
 * spans. The accessors reach the data through Slots(), which runs BuildSlots on the first call and
 * keeps the result in a mutable cache, so later changes to the template go unnoticed. Structural
 * and bolted slots share one vector, split by a stored count.
 */
#include "game/scaffold/ScaffoldPieceDefinition.h"

#include "engine/objects/GameObject.h"
#include "game/scaffold/ConnectionPointId.h"
#include "game/scaffold/ScaffoldBoltPoint.h"
#include "game/scaffold/ScaffoldPlacementRef.h"
#include "game/scaffold/ScaffoldStructuralPoint.h"

DESCRIBE_RECORD(ScaffoldPieceDefinition, name, type, nameId, minBoltsToPlace, minBoltsToFail,
                stabilityProduction, groundProductionBoost, stabilityCost, visualPrefab, icon, halfCellXZ)

static Vector3 SnapToGrid(Vector3 offset) {
    // Rounds to whole steps, which removes small errors left by the transform. If the step were
    // 0.5, 1.26 would be 2.52 steps, round to 3 and come out as 1.5.
    constexpr float step = ConnectionPointId::Step;
    return Vector3{Round(offset.x / step), Round(offset.y / step), Round(offset.z / step)} * step;
}

const ScaffoldPieceDefinition::SlotCache& ScaffoldPieceDefinition::Slots() const {
    if (!_slots.isBuilt) BuildSlots();
    return _slots;
}

void ScaffoldPieceDefinition::BuildSlots() const {
    // Marked as built before the template is checked, so a piece without one keeps empty slots and
    // isn't built again on each call.
    _slots = {.isBuilt = true};
    if (!visualPrefab) return;
    auto offsetOf = [&](const Component& marker) {
        return SnapToGrid(visualPrefab->transform.ToLocalPoint(marker.transform.Position()));
    };
    for (const auto* point : visualPrefab->GetAllInChildren<ScaffoldStructuralPoint>(true))
        _slots.all.push_back({.slotType = ConnectionSlotType::Structural,
                              .localOffset = offsetOf(*point),
                              .connectionAxis = point->connectionAxis,
                              .connectionAxis2 = point->connectionAxis2,
                              .connectionTag = point->connectionTag});
    // Must be counted between the two loops: what is in the vector now is structural, and what
    // follows is bolts.
    _slots.structural = _slots.all.size();
    // The order found here gives each bolt its index, so moving markers within the template
    // changes which bolt an index means.
    for (const auto* point : visualPrefab->GetAllInChildren<ScaffoldBoltPoint>(true))
        _slots.all.push_back({.localOffset = offsetOf(*point), .acceptTags = point->acceptTags});
    for (const auto* reference : visualPrefab->GetAllInChildren<ScaffoldPlacementRef>(true))
        _slots.placementRefOffsets.push_back(reference->transform.LocalPosition());
}

std::span<const ConnectionSlotDef> ScaffoldPieceDefinition::StructuralSlots() const {
    return connectionSlots().first(Slots().structural);
}
std::span<const ConnectionSlotDef> ScaffoldPieceDefinition::BoltedSlots() const {
    return connectionSlots().subspan(Slots().structural);
}

ConnectionSlotDef ScaffoldPieceDefinition::GetBoltSlot(int boltIndex) const {
    auto bolts = BoltedSlots();
    // The sign is tested before the cast to size_t, which would turn -1 into a huge index.
    return boltIndex >= 0 && boltIndex < int(bolts.size()) ? bolts[size_t(boltIndex)] : ConnectionSlotDef();
}
