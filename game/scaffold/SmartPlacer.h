// Works out what players want when they aim somewhere with a piece of scaffolding: which cell it should go into, and
// its rotation. It tries every way in which the piece can be attached to something near the aim, and picks the
// closest one. The previous result is kept while it is nearly as good, so that nothing flickers.
//
// The server decides again when the piece is placed.
//
//     SmartPlacer.cpp          poles
//     SmartPlacer_Joining.cpp  everything that is bolted to others
#pragma once

#include "game/scaffold/PlacementIssue.h"
#include "game/scaffold/ScaffoldGrid.h"

#include <functional>

namespace SmartPlacer {

enum class PlacementState { Invalid, Warning, Valid };

struct Result {
    Vector3Int cell;
    uint8_t rotation = 0;
    int score = 0;                     // how many bolts are attached to something
    bool found = false, valid = false; // there is something to show; it can be placed
    PlacementState state = PlacementState::Invalid;
    PlacementIssue issue = PlacementIssue::NothingToAttach;
    int connected = 0, needed = 0; // bolts, if there are too few
};

// Checks whether anything other than the scaffold itself rules out a place.
using Placeable = std::function<PlacementIssue(Vector3Int cell, uint8_t rotation)>;

struct Search {
    const ScaffoldGrid& grid;
    PieceType type;
    Vector3 aim = {}, eye = {};          // in world space: where the player is aiming, and from where
    std::optional<Result> previous = {}; // the last valid one
    Placeable placeable = {};
};
Result FindBest(const Search& search);

// The middle of the points that are compared with the player's aim.
Vector3 MiddleOf(const ScaffoldGrid& grid, const ScaffoldPieceData& piece);

// Used by both kinds of search.
Result FindBestPole(const Search& search);
Result FindBestJoining(const Search& search);
Result ValidResult(const Search& search, Vector3Int cell, uint8_t rotation, int score);
Result BlockedResult(Vector3Int cell, uint8_t rotation, PlacementIssue issue);
Result InvalidResult(const Search& search, Vector3Int cell, uint8_t rotation);
PlacementIssue Check(const Search& search, Vector3Int cell, uint8_t rotation);
// The previous result, if it is still valid and less than this far from the aim.
std::optional<Result> KeepPrevious(const Search& search, const Result& best, float lessThan,
                                   const std::function<float(const Result&)>& distanceOf);
// The cell in which a piece's slot is at that point.
Vector3Int ReverseSolveCell(ConnectionPointId point, Vector3 slotOffset, uint8_t rotation, bool halfCellXZ);
std::vector<ConnectionPointId> FindNearbyOccupied(const ScaffoldGrid& grid, Vector3 aimLocal);

}
