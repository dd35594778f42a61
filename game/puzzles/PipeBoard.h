// Pieces of pipe between a source on one edge of a board and a sink on the opposite one; each can be turned. Cells
// count row by row from the upper left, sides clockwise from the top.
#pragma once

#include "engine/data/Type.h"

#include <vector>

class Random;

struct PipePiece {
    // Open upwards and downwards, or upwards and right, or upwards.
    enum Type : uint8_t { Straight, Curve, End };
    Type type = Straight;
    int turns = 0; // before its quarter turns clockwise

    static PipePiece Unpack(uint8_t packed);
    uint8_t Pack() const { return uint8_t(type | turns << 2); }
    bool IsOpen(int side) const;
};

struct PipeBoard {
    int width = 0, height = 0;
    int source = 0, sink = 0;
    std::vector<uint8_t> pieces; // packed
    RECORD(PipeBoard);

    static PipeBoard Deal(int width, int height, Random& random); // can always be solved

    PipePiece At(int cell) const { return PipePiece::Unpack(pieces[size_t(cell)]); }
    bool CanTurn(int cell) const;
    void Turn(int cell);
    std::vector<bool> Filled() const; // which cells are joined to the source
    bool IsSolved() const { return Filled()[size_t(sink)]; }
    void Check() const; // throws for one that nobody can have dealt

private:
    int Neighbor(int cell, int side) const; // -1 beyond the edge
    int SideTowards(int from, int to) const;
    bool FindRoute(int from, int to, std::vector<bool>& visited, std::vector<int>& route,
                   Random& random) const;
    void TurnAway(int cell, int side);
};
