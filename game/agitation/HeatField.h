// How much each place of the egg has been worked on: a grid of cells over a box round the origin. Heating one place
// also heats those around it, less and less with distance.
#pragma once

#include "engine/math/Vector.h"

#include <span>
#include <vector>

class HeatField {
public:
    struct Spot {
        Vector3 point;
        float heat01 = 0;
    };

    void Make(Vector3 size, float cellSize,
              float hottest); // no cell gets hotter than this, which counts as 1
    bool Exists() const { return !_cells.empty(); }
    bool IsCold() const { return _isCold; } // there is no heat anywhere
    Vector3Int Grid() const { return _grid; }

    std::span<const float> Cells() const { return _cells; }
    void SetCells(std::span<const float> cells);

    void Heat(Vector3 point, float peak, float radius);
    void Cool(Vector3 point, float radius, float share);
    void Scale(float factor);
    void Fade(float factor); // the same, until nothing is left

    float At(Vector3 point) const;
    float MeanOfHottest(int cells) const;
    std::vector<Spot> Hottest(int count, float least, float separation) const; // the hottest first
    // How far the heat round a point reaches: until it falls below a share of the heat at the point, or below `least`.
    float ZoneRadius(Vector3 centre, float edgeShare, float least, float maxRadius) const;

private:
    int IndexOf(Vector3Int cell) const { return cell.x + _grid.x * (cell.y + _grid.y * cell.z); }
    Vector3 CentreOf(Vector3Int cell) const;
    Vector3 CellSpace(Vector3 point) const; // whole numbers are the middles of cells
    template <class Visit>
    void ForBox(Vector3 point, Vector3Int reach, Visit visit) const;
    template <class Change>
    void ForNear(Vector3 point, float radius, Change change);

    Vector3 _size;
    float _cellSize = 1, _hottest = 1;
    Vector3Int _grid{1, 1, 1};
    std::vector<float> _cells;
    bool _isCold = true;
};
