// The rules for where pieces can be placed. They are the same on every peer: the server applies them, and clients
// show players in advance what it would decide.
#pragma once

#include "game/scaffold/PlacementIssue.h"
#include "game/scaffold/ScaffoldGrid.h"

namespace PlacementValidator {

// Expects a cell inside the grid; ScaffoldGrid::ValidatePlacement checks that first.
bool Validate(const ScaffoldGrid& grid, PieceType type, Vector3Int cell, uint8_t rotation);

// The numbers of bolts are for NeedsConnections.
struct Diagnosis {
    PlacementIssue issue = PlacementIssue::None;
    int connected = 0, needed = 0;
};
Diagnosis Diagnose(const ScaffoldGrid& grid, PieceType type, Vector3Int cell, uint8_t rotation);

// It can be placed there, but would fall as soon as it is bolted.
bool WouldCollapse(const ScaffoldGrid& grid, PieceType type, Vector3Int cell, uint8_t rotation);

// Whether an existing piece still has what it was placed on.
bool RevalidateExisting(const ScaffoldGrid& grid, const ScaffoldPieceData& piece);

bool IsPole(PieceType type);
bool FullHeightOnly(PieceType type); // can only be placed on even rows
bool HasOverlappingPiece(const ScaffoldGrid& grid,
                         const ScaffoldPieceData& piece); // of the same kind, in the same place
bool IsBoltConnected(const ScaffoldGrid& grid, const ConnectionSlotDef& bolt, ConnectionPointId point);
int CountConnectedBolts(const ScaffoldGrid& grid, const ScaffoldPieceData& piece);
bool IsAlignedWithStructure(const ScaffoldGrid& grid, const ScaffoldPieceData& piece);

}
