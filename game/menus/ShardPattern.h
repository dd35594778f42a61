// Irregular cells that tile the unit square: the pieces that something flat breaks into.
#pragma once

#include "engine/math/Vector.h"

#include <span>
#include <vector>

class Random;

struct ShardPattern {
    using Shard = std::vector<Vector2>; // convex, counter-clockwise
    std::vector<Shard> shards;
    // Where each piece ends, if some need several consecutive shards. Empty: each shard is a piece.
    std::vector<size_t> pieceEnds;

    std::vector<std::span<const Shard>> Pieces() const;

    // Cells around jittered centres. Those with more weight take space from their neighbours.
    static ShardPattern BakeVoronoi(int columns, int rows, float jitter, float sizeVariation, Random& random);
    // Shards of about the same size on any rectangle, whatever its shape.
    static ShardPattern ForSize(Vector2 size, Random& random);
};
