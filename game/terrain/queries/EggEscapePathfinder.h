// The nearest way out of the egg through what has been dug, for creatures that hatch inside. Works on a copy of the
// flesh's samples.
#pragma once

#include "engine/math/Vector.h"

#include <span>
#include <vector>

class EggEscapePathfinder {
public:
    EggEscapePathfinder(std::span<const float> density, Vector3Int size, float isoLevel)
        : _density(density), _size(size), _isoLevel(isoLevel) {}

    // From the start to the edge of the samples: both ends and the turns between them, or empty if there is no way out.
    // `clearance` is how many samples on each side must be free of flesh too.
    std::vector<Vector3Int> FindPath(Vector3Int start, int clearance) const;

    // Cuts every corner.
    static std::vector<Vector3> ChaikinSmooth(std::vector<Vector3> points, int iterations);

private:
    bool Contains(Vector3Int at) const;
    bool OnBorder(Vector3Int at) const;
    size_t Index(Vector3Int at) const;
    bool IsAir(Vector3Int at) const { return _density[Index(at)] >= _isoLevel; }
    bool Passable(Vector3Int at, int clearance) const;
    bool TryFindNearbyAir(Vector3Int centre, Vector3Int& found) const;
    static std::vector<Vector3Int> Simplify(const std::vector<Vector3Int>& path);

    std::span<const float> _density;
    Vector3Int _size;
    float _isoLevel;
};
