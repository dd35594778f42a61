#include "game/menus/VazirTracer.h"

#include "engine/render/Image.h"

#include <algorithm>

namespace {

using Outline = std::vector<Vector2>;

// The drawing in cells, each of which is in a crack or in a numbered region between cracks.
class Cells {
public:
    static constexpr int Crack = -1;
    const int width, height;

    Cells(const Image& drawing, const VazirTracer::Options& options)
        : width(Count(drawing, drawing.width, options)), height(Count(drawing, drawing.height, options)),
          _regions(size_t(width) * size_t(height)) {
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) {
                Vector2 place((float(x) + 0.5f) / float(width), (float(y) + 0.5f) / float(height));
                float value = Sample(drawing, place, options.sampleAlpha);
                bool isCrack =
                    options.cracksAreBright ? value > options.threshold : value < options.threshold;
                At(x, y) = isCrack ? Crack : 0;
            }
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x)
                if (At(x, y) == 0) Flood(x, y, int(sizes.size()) + 1);
    }
    std::vector<int> sizes; // of the regions, which are numbered from 1

    bool Is(int x, int y, int region) const {
        return x >= 0 && y >= 0 && x < width && y < height &&
               _regions[size_t(y) * size_t(width) + size_t(x)] == region;
    }

    // Around a region, starting at its lowest cell. Each step looks for the next cell starting from the last
    // direction.
    Outline OutlineOf(int region) const {
        static constexpr int Ways[8][2] = {{1, 0},  {1, -1}, {0, -1}, {-1, -1},
                                           {-1, 0}, {-1, 1}, {0, 1},  {1, 1}};
        size_t first = size_t(std::ranges::find(_regions, region) - _regions.begin());
        int startX = int(first % size_t(width)), startY = int(first / size_t(width));
        int x = startX, y = startY, back = 4;
        Outline outline{{float(x), float(y)}};
        for (int left = sizes[size_t(region) - 1] + 4 * (width + height); left > 0; --left) {
            int turn = 1;
            auto way = [&] { return Ways[(back + turn) % 8]; };
            while (turn <= 8 && !Is(x + way()[0], y + way()[1], region)) ++turn;
            if (turn > 8) break;
            x += way()[0], y += way()[1];
            if (x == startX && y == startY) break;
            outline.push_back({float(x), float(y)});
            back = (back + turn + 4) % 8;
        }
        return outline;
    }

private:
    static int Count(const Image& drawing, int length, const VazirTracer::Options& options) {
        float scale = Min(1, float(options.maxRes) / float(std::max(drawing.width, drawing.height)));
        return std::max(8, RoundToInt(scale * float(length)));
    }
    static float Sample(const Image& drawing, Vector2 place, bool alpha) {
        auto value = [&](int x, int y) {
            const uint8_t* pixel =
                drawing.At(std::clamp(x, 0, drawing.width - 1), std::clamp(y, 0, drawing.height - 1));
            return (alpha ? float(pixel[3])
                          : 0.299f * float(pixel[0]) + 0.587f * float(pixel[1]) + 0.114f * float(pixel[2])) /
                   255;
        };
        float x = place.x * float(drawing.width) - 0.5f, y = place.y * float(drawing.height) - 0.5f;
        int left = FloorToInt(x), low = FloorToInt(y);
        float across = x - float(left), up = y - float(low);
        return Lerp(Lerp(value(left, low), value(left + 1, low), across),
                    Lerp(value(left, low + 1), value(left + 1, low + 1), across), up);
    }
    int& At(int x, int y) { return _regions[size_t(y) * size_t(width) + size_t(x)]; }
    void Flood(int x, int y, int region) {
        std::vector<std::pair<int, int>> next{{x, y}};
        int size = 0;
        while (!next.empty()) {
            auto [atX, atY] = next.back();
            next.pop_back();
            if (!Is(atX, atY, 0)) continue;
            At(atX, atY) = region;
            ++size;
            next.insert(next.end(), {{atX + 1, atY}, {atX - 1, atY}, {atX, atY + 1}, {atX, atY - 1}});
        }
        sizes.push_back(size);
    }

    std::vector<int> _regions; // 0: not yet known
};

float DistanceToLine(Vector2 point, Vector2 a, Vector2 b) {
    Vector2 way = b - a, aside = point - a;
    return way.SqrLength() < 1e-6f ? aside.Length() : Abs(way.x * aside.y - way.y * aside.x) / way.Length();
}

// Keeps the corners that the outline needs to stay within the tolerance.
void Simplify(const Outline& outline, size_t from, size_t to, float tolerance, Outline& kept) {
    size_t farthest = from;
    float most = tolerance;
    for (size_t i = from + 1; i < to; ++i)
        if (float distance = DistanceToLine(outline[i], outline[from], outline[to]); distance > most)
            farthest = i, most = distance;
    if (farthest == from) return kept.push_back(outline[to]);
    Simplify(outline, from, farthest, tolerance, kept);
    Simplify(outline, farthest, to, tolerance, kept);
}

float Turn(Vector2 a, Vector2 b, Vector2 c) { return (b.x - a.x) * (c.y - b.y) - (b.y - a.y) * (c.x - b.x); }

float AreaOf(const Outline& outline) {
    float area = 0;
    for (size_t i = 0; i < outline.size(); ++i) {
        Vector2 a = outline[i], b = outline[(i + 1) % outline.size()];
        area += (a.x * b.y - a.y * b.x) / 2;
    }
    return area;
}

// Cuts off one corner after the other. An outline that touches itself may leave a remainder.
std::vector<ShardPattern::Shard> Triangulate(Outline outline) {
    std::vector<ShardPattern::Shard> triangles;
    while (outline.size() >= 3) {
        size_t count = outline.size(), ear = 0;
        auto isEar = [&](size_t i) {
            Vector2 a = outline[(i + count - 1) % count], b = outline[i], c = outline[(i + 1) % count];
            return Turn(a, b, c) > 0 && std::ranges::none_of(outline, [&](Vector2 point) {
                       bool isCorner = point == a || point == b || point == c;
                       return !isCorner && Turn(a, b, point) >= 0 && Turn(b, c, point) >= 0 &&
                              Turn(c, a, point) >= 0;
                   });
        };
        while (ear < count && !isEar(ear)) ++ear;
        if (ear == count) break;
        triangles.push_back({outline[(ear + count - 1) % count], outline[ear], outline[(ear + 1) % count]});
        outline.erase(outline.begin() + ptrdiff_t(ear));
    }
    return triangles;
}
}

ShardPattern VazirTracer::Trace(const Image& drawing, const Options& options) {
    ShardPattern pattern;
    if (drawing.IsEmpty()) return pattern;
    Cells cells(drawing, options);
    for (int region = 1; region <= int(cells.sizes.size()); ++region) {
        if (cells.sizes[size_t(region) - 1] < options.minRegionPixels) continue;
        Outline traced = cells.OutlineOf(region), outline{traced[0]};
        if (traced.size() > 3)
            Simplify(traced, 0, traced.size() - 1, options.simplifyTol, outline);
        else
            outline = traced;
        for (Vector2& corner : outline)
            corner = {(corner.x + 0.5f) / float(cells.width), (corner.y + 0.5f) / float(cells.height)};
        if (AreaOf(outline) < 0) std::ranges::reverse(outline);
        auto triangles = Triangulate(std::move(outline));
        if (triangles.empty()) continue;
        pattern.shards.insert(pattern.shards.end(), triangles.begin(), triangles.end());
        pattern.pieceEnds.push_back(pattern.shards.size());
    }
    return pattern;
}
