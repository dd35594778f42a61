// The data model of all scaffolding around the egg: which pieces are where, and which ones meet. It has no networking
// and shows nothing; the ScaffoldManager owns one on each peer and gives them all the same pieces.
//
// Pieces meet at connection points. A piece whose bolts are all inserted offers the points of its frame. A bolt
// counts at a point as soon as another piece's frame is there. The registrations therefore depend only on the pieces,
// whatever order they were added in.
#pragma once

#include "engine/base/OrderedMap.h"
#include "game/scaffold/ScaffoldPieceDefinition.h"
#include "game/scaffold/ScaffoldSaveData.h"

#include <optional>

struct ScaffoldCell {
    Vector3Int position;
    std::vector<int> pieceIds; // in the order they were added
    bool isGrounded = false;
};

class ScaffoldGrid {
public:
    using Definitions = OrderedMap<PieceType, std::shared_ptr<const ScaffoldPieceDefinition>>;

    ScaffoldGrid(Vector3Int gridSize, std::shared_ptr<const Definitions> definitions);
    static Vector3 OriginFor(Vector3Int gridSize);

    // Read-only for others; only the functions below change them.
    const Vector3Int gridSize;
    Vector3 worldOrigin; // its lowest corner
    OrderedMap<int, ScaffoldPieceData> pieces;
    OrderedMap<Vector3Int, ScaffoldCell> cells;
    OrderedMap<ConnectionPointId, std::vector<int>> connectionMap;
    OrderedMap<int, float> pieceStability; // see StabilityCalculator
    int nextPieceId = 0;

    Vector3 CellToWorld(Vector3Int cell, bool halfCellXZ = false) const;
    Vector3Int WorldToCell(Vector3 world) const; // a full-size cell
    Vector3 ConnectionToWorld(ConnectionPointId point) const { return worldOrigin + point.WorldPosition(); }
    Vector3 AnchorOf(const ScaffoldPieceData& piece) const;

    const ScaffoldPieceDefinition* GetDefinition(PieceType type) const; // null for an unknown type
    const ScaffoldPieceDefinition& DefinitionOf(const ScaffoldPieceData& piece) const;
    const ScaffoldPieceData* GetPiece(int id) const;
    const std::vector<int>& GetPiecesAtConnection(ConnectionPointId point) const;
    bool HasPieceAtConnection(ConnectionPointId point) const { return connectionMap.Contains(point); }

    // Callers first check whether it can be placed there.
    bool ValidatePlacement(PieceType type, Vector3Int cell, uint8_t rotation) const;
    bool IsInside(PieceType type, Vector3Int cell) const;
    int PlacePiece(PieceType type, Vector3Int cell, uint8_t rotation); // returns its id
    void PlacePieceWithId(ScaffoldPieceData piece);
    std::optional<ScaffoldPieceData> RemovePiece(int id);

    bool PlaceBolt(int id, int boltIndex); // returns whether all bolts of the piece are now inserted
    void SetBoltTightness(int id, int boltIndex, float tightness);
    void UnplaceBolt(int id, int boltIndex);
    int CountTightBolts(int id) const;
    int CountFirm() const;                        // pieces that are no longer just planned
    const ScaffoldPieceData* FindPlanned() const; // one that lacks bolts, if any
    // Whether another, finished piece has a point of its frame where that bolt is.
    bool HasHold(const ScaffoldPieceData& piece, ConnectionPointId bolt) const;
    // The piece is still only planned, although all bolts that have something to hold are tight.
    bool LacksOnlyIdleBolts(const ScaffoldPieceData& piece) const;
    // The bolts that attach the piece to such a frame.
    int CountConnectedTightBolts(int id) const;
    // The piece is finished, and its frame includes that point. Points on the ground don't connect anything.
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
