// The plain model of all scaffolding round the egg: which pieces stand where, and who meets whom. It knows no
// network and shows nothing; the ScaffoldManager owns one on each peer and gives all of them the same pieces.
//
// Pieces meet at connection points. A piece whose bolts are all in offers the points of its frame. A bolt counts
// at a point as soon as somebody's frame is there. So who is registered where follows from the pieces alone, in
// whatever order they came.
#pragma once

#include "engine/base/OrderedMap.h"
#include "game/scaffold/ScaffoldPieceDefinition.h"
#include "game/scaffold/ScaffoldSaveData.h"

#include <optional>

struct ScaffoldCell {
    Vector3Int position;
    std::vector<int> pieceIds; // in the order they came
    bool isGrounded = false;
};

class ScaffoldGrid {
public:
    using Definitions = OrderedMap<PieceType, std::shared_ptr<const ScaffoldPieceDefinition>>;

    ScaffoldGrid(Vector3Int gridSize, std::shared_ptr<const Definitions> definitions);
    static Vector3 OriginFor(Vector3Int gridSize);

    // For all to read; only the functions below change them.
    const Vector3Int gridSize;
    Vector3 worldOrigin; // its lowest corner
    OrderedMap<int, ScaffoldPieceData> pieces;
    OrderedMap<Vector3Int, ScaffoldCell> cells;
    OrderedMap<ConnectionPointId, std::vector<int>> connectionMap;
    OrderedMap<int, float> pieceStability; // see StabilityCalculator
    int nextPieceId = 0;

    Vector3 CellToWorld(Vector3Int cell, bool halfCellXZ = false) const;
    Vector3Int WorldToCell(Vector3 world) const; // a full cell
    Vector3 ConnectionToWorld(ConnectionPointId point) const { return worldOrigin + point.WorldPosition(); }
    Vector3 AnchorOf(const ScaffoldPieceData& piece) const;

    const ScaffoldPieceDefinition* GetDefinition(PieceType type) const; // none for an unknown type
    const ScaffoldPieceDefinition& DefinitionOf(const ScaffoldPieceData& piece) const;
    const ScaffoldPieceData* GetPiece(int id) const;
    const std::vector<int>& GetPiecesAtConnection(ConnectionPointId point) const;
    bool HasPieceAtConnection(ConnectionPointId point) const { return connectionMap.Contains(point); }

    // Callers ask first whether it may stand there.
    bool ValidatePlacement(PieceType type, Vector3Int cell, uint8_t rotation) const;
    bool IsInside(PieceType type, Vector3Int cell) const;
    int PlacePiece(PieceType type, Vector3Int cell, uint8_t rotation); // gives its id
    void PlacePieceWithId(ScaffoldPieceData piece);
    std::optional<ScaffoldPieceData> RemovePiece(int id);

    bool PlaceBolt(int id, int boltIndex); // true when all bolts of the piece are in now
    void SetBoltTightness(int id, int boltIndex, float tightness);
    void UnplaceBolt(int id, int boltIndex);
    int CountTightBolts(int id) const;
    int CountFirm() const;                        // pieces that are more than a plan
    const ScaffoldPieceData* FindPlanned() const; // one that lacks bolts, if any does
    // Whether another, finished piece has its frame where that bolt is.
    bool HasHold(const ScaffoldPieceData& piece, ConnectionPointId bolt) const;
    // The piece is still a plan, though all bolts that have hold are tight.
    bool LacksOnlyIdleBolts(const ScaffoldPieceData& piece) const;
    // Those that fasten the piece to such a frame.
    int CountConnectedTightBolts(int id) const;
    // The piece is finished, and its frame has that point. Points on the ground join nothing.
    bool OffersStructure(const ScaffoldPieceData& piece, ConnectionPointId point) const;

    void Clear();

private:
    void Register(int id, ConnectionPointId point);
    void Unregister(int id, ConnectionPointId point);
    void RegisterStructure(const ScaffoldPieceData& piece);
    void ActivatePendingBolts(std::span<const ConnectionPointId> occupied);
    void DeactivateOrphanedBolts(std::span<const ConnectionPointId> left);

    std::shared_ptr<const Definitions> _definitions;
};
