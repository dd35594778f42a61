// The kinds of flesh in one egg, at most eight: first the bands from the outside in, then the veins. A type's number is
// its position here; masks of types have a bit for each.
//
// The type at a point depends only on the point and the world's seed, so that all peers agree and nobody has to send
// it.
#pragma once

#include "engine/objects/Component.h"
#include "game/terrain/TerrainShape.h"
#include "game/terrain/TerrainType.h"

#include <algorithm>
#include <string>
#include <vector>

class TerrainTypeRegistry : public Component {
    COMPONENT(TerrainTypeRegistry, Component);

public:
    std::vector<std::shared_ptr<TerrainType>> types;

    int TypeCount() const;
    int BandCount() const;
    int BoundaryCount() const { return BandCount() > 1 ? BandCount() - 1 : 0; }
    int FirstVeinId() const { return BandCount(); }
    int VeinCount() const { return TypeCount() - BandCount(); }
    int SealedBandMask() const;
    int HealMask() const;

    const std::shared_ptr<TerrainType>& GetType(int typeId) const; // null if there is none
    int GetTypeId(const TerrainType* type) const;                  // -1 if it isn't here
    int OutputTypeId(int typeId) const;                            // what its samples are stored as
    bool IsSealedBand(int typeId) const;
    std::vector<std::shared_ptr<Material>> GetMaterials() const; // for each type, the material of the type it paints as

    int CPUBandType(float normalizedDepth, Vector3 localPos) const;
    int CPUTerrainType(float normalizedDepth, float normalizedHeight, Vector3 localPos,
                       const TerrainShape& shape) const;

    // For filling a whole field faster: isInCluster(vein's number) answers for veins of that shape.
    template <class IsInCluster>
    int TypeInBand(int band, float depth, float height, Vector3 localPos, IsInCluster&& isInCluster) const {
        if (IsSealedBand(band)) return band;
        for (int id = FirstVeinId(), end = TypeCount(); id < end; ++id) {
            const TerrainType* vein = types[size_t(id)].get();
            if (!vein || !vein->isVein) continue;
            if (vein->veinShape == VeinShape::Clusters ? isInCluster(id)
                                                       : InVein(*vein, depth, height, localPos))
                return std::min(OutputTypeId(id), TypeCount() - 1); // it could paint as one beyond the eighth
        }
        return band;
    }
    bool InVein(const TerrainType& type, float depth, float height, Vector3 localPos) const;
    bool InCluster(const TerrainType& type, Vector3 localPos, const TerrainShape& shape) const;

    // One of the round lumps that make up a cluster
    struct ClusterLump {
        Vector3 centre;
        float radius;
        Vector3Int groupCell;
        uint32_t typeId; // the one it paints as

        // Whether this lump makes the point part of its vein: lumps only count in their own cell and the ones next to
        // it.
        bool Contains(Vector3 p, float spacing) const;
    };
    // All lumps of a vein that could reach into the box
    std::vector<ClusterLump> BuildClusterLumps(int veinTypeId, Vector3 min, Vector3 max,
                                               const TerrainShape& shape) const;

    // Whether the depth is at least that far from the boundaries between bands, or only from those between a band in
    // the mask and one outside it
    bool IsDepthSafeFromBoundaries(float normalizedDepth, float margin) const;
    bool IsDepthSafeForMask(float normalizedDepth, float margin, uint8_t allowedMask) const;

    // Veins shift with the world's seed. The terrain calls this once the seed is known; after that, everything else
    // here can be called on any thread.
    void SetVeinShift(float shift) { _veinShift = shift; }
    std::string Settings() const; // everything that determines which type is where

protected:
    void Awake() override;

private:
    struct Group {
        Vector3 centre;
        int count = 0;
        Vector4 lumps[8]; // centre and radius
    };
    Group GroupLumps(const TerrainType& type, Vector3Int cell) const;
    bool HoldsGroup(const TerrainType& type, const Group& group, const TerrainShape& shape) const;
    bool IsBoundaryNear(int boundary, float depth, float margin) const;
    void ValidateOrder() const;

    float _veinShift = 0;
};
