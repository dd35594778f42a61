// Finds out what a player means who aims somewhere with a piece of scaffolding: in which cell it shall stand, and
// how it is turned. It tries every way in which the piece can join what is near the aim, and takes the one closest
// to it. What it found a moment ago keeps its place while that is nearly as good, so that nothing flickers.
//
// The server decides again when the piece is placed.
//
//     SmartPlacer.cpp         poles
//     SmartPlacer_Joining.cpp all that is bolted to others
#pragma once

#include "game/scaffold/PlacementIssue.h"
#include "game/scaffold/ScaffoldGrid.h"

#include <functional>

namespace SmartPlacer {

enum class PlacementState { Invalid, Warning, Valid };

struct Result {
    Vector3Int cell;
    uint8_t rotation = 0;
    int score = 0;                     // how many bolts meet something
    bool found = false, valid = false; // there is something to show; it may be placed
    PlacementState state = PlacementState::Invalid;
    PlacementIssue issue = PlacementIssue::NothingToAttach;
    int connected = 0, needed = 0; // bolts, when there are too few
};

// Whether anything but the scaffold itself speaks against a place.
using Placeable = std::function<PlacementIssue(Vector3Int cell, uint8_t rotation)>;

struct Search {
    const ScaffoldGrid& grid;
    PieceType type;
    Vector3 aim = {}, eye = {};          // in the world: where the player aims, and from where
    std::optional<Result> previous = {}; // the last valid one
    Placeable placeable = {};
};
Result FindBest(const Search& search);

// The middle of the points that count when players aim.
Vector3 MiddleOf(const ScaffoldGrid& grid, const ScaffoldPieceData& piece);

// For the two kinds of search.
Result FindBestPole(const Search& search);
Result FindBestJoining(const Search& search);
Result ValidResult(const Search& search, Vector3Int cell, uint8_t rotation, int score);
Result BlockedResult(Vector3Int cell, uint8_t rotation, PlacementIssue issue);
Result InvalidResult(const Search& search, Vector3Int cell, uint8_t rotation);
PlacementIssue Check(const Search& search, Vector3Int cell, uint8_t rotation);
// The previous result, if it still holds and lies less than this far from the aim.
std::optional<Result> KeepPrevious(const Search& search, const Result& best, float lessThan,
                                   const std::function<float(const Result&)>& distanceOf);
// The cell in which a piece has that slot at that point.
Vector3Int ReverseSolveCell(ConnectionPointId point, Vector3 slotOffset, uint8_t rotation, bool halfCellXZ);
std::vector<ConnectionPointId> FindNearbyOccupied(const ScaffoldGrid& grid, Vector3 aimLocal);

}
