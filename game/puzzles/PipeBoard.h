// Pieces of pipe that can be turned, between a source on one edge of a board and a sink on the opposite one. Cells
// are numbered row by row from the top left, sides clockwise from the top.
#pragma once

#include "engine/data/Type.h"

#include <vector>

class Random;

struct PipePiece {
    // Open at the top and bottom, at the top and right, or at the top.
    enum Type : uint8_t { Straight, Curve, End };
    Type type = Straight;
    int turns = 0; // quarter turns clockwise

    static PipePiece Unpack(uint8_t packed);
    uint8_t Pack() const { return uint8_t(type | turns << 2); }
    bool IsOpen(int side) const;
};

struct PipeBoard {
    int width = 0, height = 0;
    int source = 0, sink = 0;
    std::vector<uint8_t> pieces; // packed
    RECORD(PipeBoard);

    static PipeBoard Deal(int width, int height, Random& random); // always solvable

    PipePiece At(int cell) const { return PipePiece::Unpack(pieces[size_t(cell)]); }
    bool CanTurn(int cell) const;
    void Turn(int cell);
    std::vector<bool> Filled() const; // which cells are connected to the source
    bool IsSolved() const { return Filled()[size_t(sink)]; }
    void Check() const; // throws for a board that can't have been dealt

private:
    int Neighbor(int cell, int side) const; // -1 beyond the edge
    int SideTowards(int from, int to) const;
    bool FindRoute(int from, int to, std::vector<bool>& visited, std::vector<int>& route,
                   Random& random) const;
    void TurnAway(int cell, int side);
};
