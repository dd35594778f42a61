// The rules of where a piece may stand. Every peer has the same: the server decides by them, and clients show
// players beforehand what it would say.
#pragma once

#include "game/scaffold/PlacementIssue.h"
#include "game/scaffold/ScaffoldGrid.h"

namespace PlacementValidator {

// The cell lies inside the grid; ScaffoldGrid::ValidatePlacement looks at that first.
bool Validate(const ScaffoldGrid& grid, PieceType type, Vector3Int cell, uint8_t rotation);

// The counts of bolts belong to NeedsConnections.
struct Diagnosis {
    PlacementIssue issue = PlacementIssue::None;
    int connected = 0, needed = 0;
};
Diagnosis Diagnose(const ScaffoldGrid& grid, PieceType type, Vector3Int cell, uint8_t rotation);

// It may stand there, but would fall as soon as it is bolted.
bool WouldCollapse(const ScaffoldGrid& grid, PieceType type, Vector3Int cell, uint8_t rotation);

// A piece that stands already still has what it was placed on.
bool RevalidateExisting(const ScaffoldGrid& grid, const ScaffoldPieceData& piece);

bool IsPole(PieceType type);
bool FullHeightOnly(PieceType type); // stands on even rows only
bool HasOverlappingPiece(const ScaffoldGrid& grid,
                         const ScaffoldPieceData& piece); // the same kind, just there
bool IsBoltConnected(const ScaffoldGrid& grid, const ConnectionSlotDef& bolt, ConnectionPointId point);
int CountConnectedBolts(const ScaffoldGrid& grid, const ScaffoldPieceData& piece);
bool IsAlignedWithStructure(const ScaffoldGrid& grid, const ScaffoldPieceData& piece);

}
