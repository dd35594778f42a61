// Describes one kind of piece: content/Scaffolding has a file for each. Where it meets others follows from the
// markers in its template.
#pragma once

#include "engine/objects/References.h"
#include "engine/ui/canvas/Sprite.h"
#include "game/scaffold/ConnectionSlotDef.h"
#include "game/scaffold/PieceType.h"

#include <span>

struct ScaffoldPieceDefinition {
    std::string name; // its file's
    PieceType type = PieceType::Pole;
    std::string nameId; // the key of its displayed name
    int minBoltsToPlace = 1, minBoltsToFail = 1;
    int stabilityProduction = 0, groundProductionBoost = 0, stabilityCost = 1;
    Ref<GameObject> visualPrefab;
    std::shared_ptr<Sprite> icon;
    bool halfCellXZ = false; // its cells are half as wide

    // The frame's points first, then the bolts, each in the template's order.
    std::span<const ConnectionSlotDef> connectionSlots() const { return Slots().all; }
    std::span<const ConnectionSlotDef> StructuralSlots() const;
    std::span<const ConnectionSlotDef> BoltedSlots() const;
    int BoltedSlotCount() const { return int(BoltedSlots().size()); }
    ConnectionSlotDef GetBoltSlot(int boltIndex) const; // an empty one if there is none
    const std::vector<Vector3>& placementRefOffsets() const { return Slots().placementRefOffsets; }

    RECORD(ScaffoldPieceDefinition);

private:
    struct SlotCache {
        bool isBuilt = false;
        std::vector<ConnectionSlotDef> all;
        size_t structural = 0;
        std::vector<Vector3> placementRefOffsets;
    };
    const SlotCache& Slots() const;
    void BuildSlots() const;

    mutable SlotCache _slots;
};
