// One piece of a scaffold: what it is, where it is, and how tight its bolts are. It is pending until all its bolts
// have been inserted.
#pragma once

#include "engine/data/Type.h"
#include "engine/math/Quaternion.h"
#include "game/scaffold/ConnectionPointId.h"
#include "game/scaffold/PieceType.h"

struct ConnectionSlotDef;
struct ScaffoldPieceDefinition;

// A bool that lists can store like any other value.
struct BoltFlag {
    bool value = false;
    constexpr BoltFlag(bool value = false) : value(value) {}
    constexpr operator bool() const { return value; }
};
inline const Type& DescribeType(const BoltFlag*) { return TypeOf<bool>(); }

struct ScaffoldPieceData {
    int pieceId = 0;
    PieceType type = PieceType::Pole;
    Vector3Int gridCell;  // y counts rows of 1.5 m; x and z cells of 3 m, or 1.5 m for half-cell pieces
    uint8_t rotation = 0; // quarter turns
    std::vector<float> boltTightness; // from 0 (loose) to 1 (tight) for each bolt
    std::vector<BoltFlag> boltPlaced;

    void InitBolts(int count);
    bool AllBoltsPlaced() const;
    bool IsGrounded() const { return gridCell.y == 0; }
    bool HasBolt(int boltIndex) const { return boltIndex >= 0 && boltIndex < int(boltTightness.size()); }
    float Tightness(int boltIndex) const; // 0 for a bolt that doesn't exist

    Quaternion RotationQuaternion() const;
    Vector3 Facing() const;                          // its rotated forward axis
    Vector3 GetWorldPosition(bool halfCellXZ) const; // of its anchor, relative to the grid's origin

    ConnectionPointId SlotToConnectionPoint(const ConnectionSlotDef& slot, bool halfCellXZ) const;
    std::vector<ConnectionPointId> GetConnectionPoints(const ScaffoldPieceDefinition& definition) const;
    std::vector<ConnectionPointId> GetStructuralPoints(const ScaffoldPieceDefinition& definition) const;
    std::vector<ConnectionPointId> GetBoltedPoints(const ScaffoldPieceDefinition& definition) const;

    RECORD(ScaffoldPieceData);
};
