// What tools and blasts dig, whatever it is made of. Strength is 0 to 1, lengths are in world space.
#pragma once

#include "engine/math/Vector.h"

#include <cstdint>
#include <memory>
#include <span>

struct TerrainType;

class IDiggableTerrain {
public:
    using Types = std::span<const std::shared_ptr<TerrainType>>; // empty: all

    virtual ~IDiggableTerrain() = default;
    virtual float VoxelSize() const = 0;
    virtual TerrainType* TypeAt(Vector3 worldPoint) const = 0; // or null
    virtual void RequestDig(Vector3 worldPoint, float strength, float radius, Vector3 hitNormal,
                            Types breakable) = 0;
    // On the server. The player with that id gets the credit.
    virtual void ServerExplode(Vector3 worldCentre, float strength, float radius, float maxVolumePerPickup,
                               Types breakable, uint64_t creditSteamId) = 0;
};
