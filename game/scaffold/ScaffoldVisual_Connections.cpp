/*
 * Shows the details where a piece meets its neighbours, and tells its bolts whether they have
 * hold. UpdateConnectionVisuals finds the piece by its id, has ClassifyOccupants look for others
 * at each of its points, and switches the marker's details to match. It only reads the grid, so it
 * has to run after a change has been entered there.
 */
#include "engine/objects/GameObject.h"
#include "game/scaffold/ScaffoldBoltPoint.h"
#include "game/scaffold/ScaffoldBoltVisual.h"
#include "game/scaffold/ScaffoldGrid.h"
#include "game/scaffold/ScaffoldStructuralPoint.h"
#include "game/scaffold/ScaffoldVisual.h"

namespace {
struct Occupants {
    bool sameCell = false, otherCell = false;
};

// Which pieces are connected to this one at the point. Bolts connect to frames, and frames to bolts.
Occupants ClassifyOccupants(const ScaffoldGrid& grid, ConnectionPointId point, const ScaffoldPieceData& own,
                            bool asBolt) {
    Occupants occupants;
    for (int id : grid.GetPiecesAtConnection(point)) {
        const ScaffoldPieceData& other = *grid.GetPiece(id);
        const ScaffoldPieceDefinition& definition = grid.DefinitionOf(other);
        // The other piece must have the opposite kind of point here: a structural one if this side
        // is a bolt, otherwise a bolted one. Two frames that merely share a point do not count.
        auto points = asBolt ? other.GetStructuralPoints(definition) : other.GetBoltedPoints(definition);
        if (id == own.pieceId || std::ranges::find(points, point) == points.end()) continue;
        (other.gridCell == own.gridCell ? occupants.sameCell : occupants.otherCell) = true;
    }
    return occupants;
}

template <class Marker>
void ShowDetails(const Marker& marker, const Occupants& occupants) {
    if (marker.sameCellVisual) marker.sameCellVisual->SetActive(occupants.sameCell);
    if (marker.otherCellVisual) marker.otherCellVisual->SetActive(occupants.otherCell);
}
}

void ScaffoldVisual::UpdateConnectionVisuals(const ScaffoldGrid& grid) {
    const ScaffoldPieceData* piece = grid.GetPiece(_pieceId);
    if (!piece) return;
    const ScaffoldPieceDefinition& definition = grid.DefinitionOf(*piece);
    auto structural = piece->GetStructuralPoints(definition), bolted = piece->GetBoltedPoints(definition);
    // Markers and points are paired by index, and what the longer list has beyond the shorter is
    // left alone.
    for (size_t i = 0; i < std::min(structural.size(), _structuralPoints.size()); ++i)
        ShowDetails(*_structuralPoints[i], ClassifyOccupants(grid, structural[i], *piece, false));
    for (size_t i = 0; i < std::min(bolted.size(), _boltPoints.size()); ++i)
        ShowDetails(*_boltPoints[i], ClassifyOccupants(grid, bolted[i], *piece, true));
    // On a grounded piece each bolt has hold, whatever the grid says about its point.
    for (size_t i = 0; i < std::min(bolted.size(), _bolts.size()); ++i)
        _bolts[i]->SetHold(piece->IsGrounded() || grid.HasHold(*piece, bolted[i]));
}
