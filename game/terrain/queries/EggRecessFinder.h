// Finds the pockets that the crew has dug into the egg's flesh: open to the outside through a mouth, and deep and wide
// enough to hold a ball. The egg's natural caves don't count. Works on copies of the flesh's samples.
#pragma once

#include "engine/data/Type.h"
#include "engine/math/Vector.h"

#include <span>
#include <string>
#include <vector>

// What counts as a pocket. Lengths are the terrain's own, ranges can be given either way round.
struct EggRecessQuery {
    Vector2 fitRadiusRange{0.4f, 2.5f};
    int fitProbeSteps = 6;                // radii tried between the two
    float neighbourhood = 1.6f;           // how far around a pocket to look, in its radii
    Vector2 occlusionRange{0.62f, 0.94f}; // share of flesh around it
    float minMouthFocus = 0.3f;           // how much its air is concentrated on one side
    float minClearance = 0.5f;            // free air straight out of the mouth
    float minDugFraction = 0.5f;          // share of its air that used to be flesh
    float maxProtrusion = 0.5f;           // share of the ball outside the untouched surface
    float minSeparation = 2;              // between two pockets
    int maxSpots = 24;                    // 0: all
    bool requireOpenAir = true;           // there must be a way out of the egg
    bool surfaceMode = false;             // any dug place will do
    RECORD(EggRecessQuery);
};

struct EggRecessSpot {
    Vector3Int voxel;      // air, at the pocket's bottom
    Vector3 position;      // the same in world space
    Vector3 outward;       // from there through the mouth
    float fitRadius = 0;   // of the largest ball that fits there
    float pocketScale = 0; // the radius that it was found with
    float occlusion = 0, focus = 0, dugFraction = 0;
    float score = 0;
};

// How many samples were left after each test.
struct EggRecessStats {
    int probeScales = 0, dugAir = 0, openAir = 0, seated = 0, occlusion = 0, focus = 0, dugFraction = 0,
        clearance = 0, separated = 0, fitted = 0;
    std::string ToString() const;
};

class EggRecessFinder {
public:
    // `virgin` holds the samples of the untouched egg. Returns the best spots first, in the terrain's own space and
    // without a position.
    EggRecessFinder(std::span<const float> density, std::span<const float> virgin, Vector3Int size,
                    Vector3 boundsSize, float isoLevel, const EggRecessQuery& query);

    std::vector<EggRecessSpot> Find(EggRecessStats& stats);

private:
    struct Scale { // a ball of samples to examine
        float radius;
        std::vector<Vector3Int> offsets;
        std::vector<Vector3> directions;
    };
    enum Stage { Occlusion, Focus, DugFraction, Clearance, Passed };

    bool Contains(Vector3Int at) const;
    size_t Index(Vector3Int at) const;
    bool IsAir(Vector3Int at) const { return !Contains(at) || _density[Index(at)] >= _isoLevel; }
    bool WasSolid(Vector3Int at) const { return Contains(at) && _virgin[Index(at)] < _isoLevel; }
    Vector3Int Along(Vector3Int from, Vector3 way, float distance) const;
    float SmallestSpacing() const { return Min(_spacing.x, Min(_spacing.y, _spacing.z)); }
    float ProbeStep() const { return Max(SmallestSpacing(), 1e-4f) / 2; }

    void BuildScales();
    Scale BuildBall(float pocketRadius, float radius) const;
    std::vector<bool> FloodOpenAir() const;
    bool TouchesFlesh(Vector3Int at) const;
    Stage Probe(Vector3Int at, const Scale& scale, EggRecessSpot& spot) const;
    bool HasClearance(Vector3Int at, Vector3 outward) const;
    std::vector<EggRecessSpot> Separate(const std::vector<EggRecessSpot>& sorted, int most) const;
    bool MeasureFit(EggRecessSpot& spot) const;
    float VirginCover(const EggRecessSpot& spot, float farthest) const;
    float LargestFittingSphere(const EggRecessSpot& spot, float least, float most) const;
    bool SphereIsClear(const EggRecessSpot& spot, float radius) const;

    std::span<const float> _density, _virgin;
    Vector3Int _size;
    Vector3 _spacing;
    float _isoLevel;
    const EggRecessQuery& _query;
    std::vector<Scale> _scales; // the largest first
};
