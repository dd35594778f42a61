// What changes the egg's flesh: brushes, crumbling, healing. The same call on the same field has the same result on
// every peer, however many workers take part.
#pragma once

#include "game/terrain/CarvePrimitive.h"
#include "game/terrain/TerrainField.h"

#include <span>

// A sphere or a shape that removes flesh, or adds some with a negative weight. A weight of 1 cuts it out at once;
// weaker ones only move each sample part of the way.
struct TerrainBrush {
    Vector3 point;
    float weight = 1;
    float radius = 0;
    std::span<const CarvePrimitive> shape; // empty: the sphere
    uint8_t allowedTypeMask = 255;
    float carveGradient = 1; // how steep the density of a fresh cut is
};

// What a brush removed, in thousandths of a voxel
struct TerrainRemoval {
    int perType[8] = {}, perBand[8] = {};
};

// Both mark each chunk with a changed sample.
TerrainRemoval ApplyBrush(TerrainField& field, const TerrainBrush& brush,
                          std::vector<uint8_t>& changedChunks);
// Turns solid samples with few solid ones among their six neighbours into air, repeatedly.
void Erode(TerrainField& field, Vector3Int min, Vector3Int max, int minSolidNeighbors, int iterations,
           std::vector<uint8_t>& changedChunks);

// Moves chunks back toward the untouched egg.
struct TerrainHeal {
    float amount = 1; // the share of the way
    uint8_t healMask = 255;
    Vector3 centre;
    float radius = 0; // 0: everywhere in the chunks
    // Above 0, flesh within the radius only grows this many metres from its surface, whatever the amount.
    float growth = 0;
    std::span<const Vector4> protect; // spheres that stay open
    std::span<const CarvePrimitive> pockets;
    float protectBand = 0, snapEpsilon = 0, maxAirDensity = TerrainField::Limit;
    float carveGradient = 1;
};
void Heal(TerrainField& field, const TerrainHeal& heal, std::span<const int> chunks);
