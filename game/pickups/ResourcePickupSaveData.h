// Pickups as saves store them and joiners get them.
#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/math/Quaternion.h"
#include "game/words/ResourceType.h"

struct PickupEntry {
    int id = 0;
    ResourceType type = ResourceType::EggShell;
    int sourceId = 0, units = 1;
    float scale = 1;
    Vector3 position;
    Quaternion rotation;
    RECORD(PickupEntry);
};

// The cells of a piece of shell, from which it can be rebuilt. Other pickups have none.
struct PickupGeometry {
    int splitDepth = 0;
    std::vector<int> cellKeys, cellPaths;
    float scar = 0;
    RECORD(PickupGeometry);
};

// All pickups. Their geometries follow one another in flat lists.
struct ResourcePickupSaveData {
    std::vector<PickupEntry> pickups;
    int nextId = 0;
    std::vector<int> shellGeoPickupId, shellGeoSplitDepth, shellGeoCellCount; // one for each geometry
    std::vector<int> shellGeoCellKey, shellGeoCellPath;                       // one for each of its cells
    std::vector<int> shellGeoScar;                                            // thousandths

    void AddGeometry(int pickupId, const PickupGeometry& geometry);
    // As much of them as can be read; contradictions are logged as errors.
    OrderedMap<int, PickupGeometry> Geometries() const;
    RECORD(ResourcePickupSaveData);
};
