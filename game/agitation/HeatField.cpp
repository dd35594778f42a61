/*
 * Keeps heat in a flat list of cells and reads it back blended, ranked or as a radius. Make comes
 * first, since it fixes the box, the grid and the limit to which Heat and SetCells clamp. Heat and
 * Cool reach their cells through ForNear and ForBox, while CentreOf and CellSpace convert between
 * cells and places. _isCold lets Fade skip an empty field, so whatever adds heat must clear it.
 */
#include "game/agitation/HeatField.h"

#include "engine/math/ForEachCell.h"

#include <algorithm>
#include <limits>
#include <numeric>
#include <optional>

void HeatField::Make(Vector3 size, float cellSize, float hottest) {
    // Rounding means that a cell's real length can differ from cellSize: 10 metres at a cellSize
    // of 3 make 3 cells of 3.33. CentreOf, CellSpace and ForNear therefore work from size and
    // count.
    auto cells = [&](float length) { return std::max(1, RoundToInt(length / cellSize)); };
    _size = size;
    _cellSize = cellSize;
    _hottest = hottest;
    _grid = {cells(size.x), cells(size.y), cells(size.z)};
    _cells.assign(size_t(_grid.x) * size_t(_grid.y) * size_t(_grid.z), 0);
}

// Expects the order of IndexOf, with x running fastest. Missing or non-finite values become 0 and
// surplus ones are ignored.
void HeatField::SetCells(std::span<const float> cells) {
    for (size_t i = 0; i < _cells.size(); ++i)
        _cells[i] = i < cells.size() && IsFinite(cells[i]) ? Clamp(cells[i], 0.0f, _hottest) : 0;
    _isCold = false;
}

// With a size of 10 and 5 cells, cell 0 lies at -5 + 10 * 0.5 / 5 = -4 and cell 4 at 4.
Vector3 HeatField::CentreOf(Vector3Int cell) const {
    auto along = [](float size, int place, int count) {
        return -size / 2 + size * (float(place) + 0.5f) / float(count);
    };
    return {along(_size.x, cell.x, _grid.x), along(_size.y, cell.y, _grid.y),
            along(_size.z, cell.z, _grid.z)};
}

// Undoes CentreOf: with the same numbers -4 gives 0.1 * 5 - 0.5 = 0. Places outside the box are
// pulled to its border, so results run from -0.5 to count - 0.5.
Vector3 HeatField::CellSpace(Vector3 point) const {
    auto along = [](float size, float place, int count) {
        return Clamp01((size / 2 + place) / size) * float(count) - 0.5f;
    };
    return {along(_size.x, point.x, _grid.x), along(_size.y, point.y, _grid.y),
            along(_size.z, point.z, _grid.z)};
}

// Cuts the box to the grid, so visit may index the cells without checking.
template <class Visit>
void HeatField::ForBox(Vector3 point, Vector3Int reach, Visit visit) const {
    Vector3 place = CellSpace(point);
    Vector3Int middle{RoundToInt(place.x), RoundToInt(place.y), RoundToInt(place.z)};
    Vector3Int from = middle - reach, to = middle + reach;
    ForEachCell({std::max(from.x, 0), std::max(from.y, 0), std::max(from.z, 0)},
                {std::min(to.x, _grid.x - 1), std::min(to.y, _grid.y - 1), std::min(to.z, _grid.z - 1)},
                visit);
}

template <class Change>
void HeatField::ForNear(Vector3 point, float radius, Change change) {
    if (!Exists() || radius <= 0) return;
    auto cells = [&](float size, int count) { return CeilToInt(radius / Max(1e-4f, size / float(count))); };
    Vector3Int reach{cells(_size.x, _grid.x), cells(_size.y, _grid.y), cells(_size.z, _grid.z)};
    ForBox(point, reach, [&](Vector3Int cell) {
        // Falls from 1 at the point to 0 at the radius. With a radius of 4, a cell 1 away weighs
        // 0.75, and a peak of 2 adds 1.5 there. Corners of the box beyond the radius drop out.
        float weight = 1 - Distance(CentreOf(cell), point) / radius;
        if (weight > 0) change(_cells[size_t(IndexOf(cell))], weight);
    });
}

void HeatField::Heat(Vector3 point, float peak, float radius) {
    ForNear(point, radius, [&](float& heat, float weight) { heat = Min(_hottest, heat + peak * weight); });
    _isCold = false;
}

void HeatField::Cool(Vector3 point, float radius, float share) {
    ForNear(point, radius, [&](float& heat, float weight) { heat *= 1 - Clamp01(share) * weight; });
}

void HeatField::Scale(float factor) {
    for (float& heat : _cells) heat *= factor;
}

void HeatField::Fade(float factor) {
    constexpr float Least = 0.01f;
    if (_isCold) return;
    // Assumes the field is cold until a cell with heat left proves otherwise. Setting tiny values
    // to 0 lets that happen soon, where multiplying alone would drag on.
    _isCold = true;
    for (float& heat : _cells) {
        heat *= factor;
        if (heat < Least) heat = 0;
        if (heat > 0) _isCold = false;
    }
}

float HeatField::At(Vector3 point) const {
    if (!Exists() || _hottest <= 0) return 0;
    Vector3 place = CellSpace(point);
    Vector3Int low{FloorToInt(place.x), FloorToInt(place.y), FloorToInt(place.z)};
    Vector3 share = place - Vector3(float(low.x), float(low.y), float(low.z));
    auto cell = [&](int x, int y, int z) {
        return _cells[size_t(IndexOf({Clamp(low.x + x, 0, _grid.x - 1), Clamp(low.y + y, 0, _grid.y - 1),
                                      Clamp(low.z + z, 0, _grid.z - 1)}))];
    };
    auto row = [&](int y, int z) { return Lerp(cell(0, y, z), cell(1, y, z), share.x); };
    auto layer = [&](int z) { return Lerp(row(0, z), row(1, z), share.y); };
    return Clamp01(Lerp(layer(0), layer(1), share.z) / _hottest);
}

float HeatField::MeanOfHottest(int cells) const {
    size_t count = size_t(std::max(1, cells));
    std::vector<float> sorted = _cells;
    auto end = sorted.begin() + ptrdiff_t(std::min(count, sorted.size()));
    std::partial_sort(sorted.begin(), end, sorted.end(), std::greater());
    // Divides by the count asked for, even if the grid has fewer cells. The result is raw heat,
    // unlike that of At.
    return std::accumulate(sorted.begin(), end, 0.0f) / float(count);
}

std::vector<HeatField::Spot> HeatField::Hottest(int count, float least, float separation) const {
    std::vector<Spot> spots;
    if (_hottest <= 0) return spots;
    // The smallest positive number keeps cold cells out even when least is 0.
    float threshold = Max(Clamp01(least) * _hottest, std::numeric_limits<float>::min());
    while (int(spots.size()) < count) {
        float best = threshold;
        std::optional<Vector3> choice;
        for (size_t i = 0; i < _cells.size(); ++i) {
            if (_cells[i] < best) continue;
            // Undoes IndexOf: in a grid 4 wide and 3 high, index 17 is x 1, y 1, z 1.
            Vector3 centre =
                CentreOf({int(i) % _grid.x, int(i) / _grid.x % _grid.y, int(i) / _grid.x / _grid.y});
            if (std::ranges::any_of(spots, [&](const Spot& spot) {
                    return (spot.point - centre).SqrLength() < separation * separation;
                }))
                continue;
            best = _cells[i];
            choice = centre;
        }
        if (!choice) break;
        spots.push_back({*choice, Clamp01(best / _hottest)});
    }
    return spots;
}

// Sorts the cells round the centre into rings one cellSize wide and goes outwards until a ring's
// mean heat drops below the edge.
float HeatField::ZoneRadius(Vector3 centre, float edgeShare, float least, float maxRadius) const {
    float heat = At(centre) * _hottest;
    if (heat <= 0 || maxRadius <= 0) return 0;
    struct Ring {
        float heat = 0;
        int cells = 0;
    };
    int reach = CeilToInt(maxRadius / _cellSize);
    std::vector<Ring> rings(size_t(std::max(1, reach)));
    ForBox(centre, {reach + 1, reach + 1, reach + 1}, [&](Vector3Int cell) {
        float distance = Distance(CentreOf(cell), centre);
        if (distance > maxRadius) return;
        Ring& ring = rings[std::min(rings.size() - 1, size_t(distance / _cellSize))];
        ring.heat += _cells[size_t(IndexOf(cell))];
        ++ring.cells;
    });
    // With a heat of 8 at the centre, a share of 0.5, a limit of 10 and a least of 0.3, the edge
    // is the larger of 4 and 3.
    float edge = Max(Clamp01(edgeShare) * heat, Clamp01(least) * _hottest), radius = 0;
    for (size_t i = 0; i < rings.size(); ++i) {
        // A ring may hold no cell centre, which says nothing about the heat, so it does not end
        // the zone.
        if (rings[i].cells == 0) continue;
        if (rings[i].heat / float(rings[i].cells) < edge) break;
        radius = _cellSize * float(i + 1);
    }
    // The last ring can stick out: a cellSize of 2 and a maxRadius of 5 make 3 rings, reaching 6.
    return Min(radius, maxRadius);
}
