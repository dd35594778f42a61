#include "game/menus/ShardPattern.h"

#include "engine/math/Random.h"

#include <algorithm>

// The part of a polygon on the side of a line that its normal points away from.
static ShardPattern::Shard Clip(const ShardPattern::Shard& shard, Vector2 normal, float limit) {
    ShardPattern::Shard kept;
    for (size_t i = 0; i < shard.size(); ++i) {
        Vector2 a = shard[i], b = shard[(i + 1) % shard.size()];
        float outA = Dot(normal, a) - limit, outB = Dot(normal, b) - limit;
        if (outA <= 0) kept.push_back(a);
        if ((outA <= 0) != (outB <= 0)) kept.push_back(a + (b - a) * (outA / (outA - outB)));
    }
    return kept;
}

ShardPattern ShardPattern::BakeVoronoi(int columns, int rows, float jitter, float sizeVariation,
                                       Random& random) {
    Vector2 size(float(std::max(columns, 1)), float(std::max(rows, 1)));
    struct Site {
        Vector2 place;
        float weight;
    };
    std::vector<Site> sites;
    for (float y = 0.5f; y < size.y; ++y)
        for (float x = 0.5f; x < size.x; ++x) {
            Vector2 shift = Vector2(random.Float(-0.5f, 0.5f), random.Float(-0.5f, 0.5f)) * Max(jitter, 0);
            sites.push_back({{Clamp(x + shift.x, 0.0f, size.x), Clamp(y + shift.y, 0.0f, size.y)},
                             Max(sizeVariation, 0) * random.Value()});
        }

    ShardPattern pattern;
    for (const Site& site : sites) {
        Shard shard{{0, 0}, {size.x, 0}, size, {0, size.y}};
        for (const Site& other : sites) {
            if (&other == &site || shard.size() < 3) continue;
            Vector2 way = other.place - site.place, middle = (site.place + other.place) * 0.5f;
            shard = Clip(shard, way, Dot(way, middle) + (site.weight - other.weight) / 2);
        }
        if (shard.size() < 3) continue;
        for (Vector2& corner : shard) corner = {corner.x / size.x, corner.y / size.y};
        pattern.shards.push_back(std::move(shard));
    }
    return pattern;
}

ShardPattern ShardPattern::ForSize(Vector2 size, Random& random) {
    constexpr float ShardSize = 55, MostShards = 80, Jitter = 1.4f, SizeVariation = 0.5f;
    auto count = [](float length, float cell) { return std::max(2, RoundToInt(length / cell)); };
    float cell = Min(size.x / float(count(size.x, ShardSize)), size.y / float(count(size.y, ShardSize)));
    float shards = float(count(size.x, cell) * count(size.y, cell));
    if (shards > MostShards) cell *= Sqrt(shards / MostShards);
    return BakeVoronoi(count(size.x, cell), count(size.y, cell), Jitter, SizeVariation, random);
}

std::vector<std::span<const ShardPattern::Shard>> ShardPattern::Pieces() const {
    std::vector<std::span<const Shard>> pieces;
    for (size_t from = 0; from < shards.size(); from += pieces.back().size()) {
        size_t end = pieceEnds.empty() ? from + 1 : pieceEnds[pieces.size()];
        pieces.emplace_back(&shards[from], end - from);
    }
    return pieces;
}
