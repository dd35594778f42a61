// Irregular cells that tile the unit square: the pieces into which something flat breaks.
#pragma once

#include "engine/math/Vector.h"

#include <span>
#include <vector>

class Random;

struct ShardPattern {
    using Shard = std::vector<Vector2>; // convex, counter-clockwise
    std::vector<Shard> shards;
    // Some pieces need several shards, one after the other. None: each shard is a piece.
    std::vector<size_t> pieceEnds;

    std::vector<std::span<const Shard>> Pieces() const;

    // Cells around jittered centres. Those with more weight take room from their neighbours.
    static ShardPattern BakeVoronoi(int columns, int rows, float jitter, float sizeVariation, Random& random);
    // About as large on a rectangle of that size, whatever its shape.
    static ShardPattern ForSize(Vector2 size, Random& random);
};
