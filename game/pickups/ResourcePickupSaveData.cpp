/*
 * Packs the geometries of shell pieces into flat lists and cuts them apart again. No offsets are
 * stored: a piece's cells begin where those of the piece before it end, so reading must go in
 * order and add up the counts. One bad count therefore makes everything after it unreadable, while
 * what came before is kept.
 */
#include "game/pickups/ResourcePickupSaveData.h"

#include "engine/base/Log.h"
#include "engine/math/Scalar.h"

DESCRIBE_RECORD(PickupEntry, id, type, sourceId, units, scale, position, rotation)
DESCRIBE_RECORD(PickupGeometry, splitDepth, cellKeys, cellPaths, scar)
DESCRIBE_RECORD(ResourcePickupSaveData, pickups, nextId, shellGeoPickupId, shellGeoSplitDepth,
                shellGeoCellCount, shellGeoCellKey, shellGeoCellPath, shellGeoScar)

void ResourcePickupSaveData::AddGeometry(int pickupId, const PickupGeometry& geometry) {
    shellGeoPickupId.push_back(pickupId);
    shellGeoSplitDepth.push_back(geometry.splitDepth);
    // One count serves both cell lists, so cellKeys and cellPaths must be equally long. Pieces of
    // 3 and 5 cells give the counts 3 and 5 and two lists of 8.
    shellGeoCellCount.push_back(int(geometry.cellKeys.size()));
    shellGeoCellKey.insert(shellGeoCellKey.end(), geometry.cellKeys.begin(), geometry.cellKeys.end());
    shellGeoCellPath.insert(shellGeoCellPath.end(), geometry.cellPaths.begin(), geometry.cellPaths.end());
    // Three decimals survive: 0.2344 is stored as 234 and read back as 0.234.
    shellGeoScar.push_back(RoundToInt(geometry.scar * 1000));
}

OrderedMap<int, PickupGeometry> ResourcePickupSaveData::Geometries() const {
    OrderedMap<int, PickupGeometry> geometries;
    size_t begin = 0, cells = std::min(shellGeoCellKey.size(), shellGeoCellPath.size());
    for (size_t i = 0; i < shellGeoPickupId.size(); ++i) {
        bool known = i < shellGeoCellCount.size() && i < shellGeoSplitDepth.size();
        // Comparing with the cells that remain avoids a sum that could overflow. begin never
        // exceeds cells, so the subtraction cannot wrap around.
        if (!known || shellGeoCellCount[i] < 0 || size_t(shellGeoCellCount[i]) > cells - begin) {
            LogError("[ResourcePickupManager] inconsistent geometry slices at entry {}", i);
            break;
        }
        size_t end = begin + size_t(shellGeoCellCount[i]);
        auto slice = [&](const std::vector<int>& list) {
            return std::vector<int>(list.begin() + ptrdiff_t(begin), list.begin() + ptrdiff_t(end));
        };
        // A missing scar costs no more than the scar itself, since no slice depends on it.
        float scar = i < shellGeoScar.size() ? float(shellGeoScar[i]) / 1000 : 0;
        geometries[shellGeoPickupId[i]] = {shellGeoSplitDepth[i], slice(shellGeoCellKey),
                                           slice(shellGeoCellPath), scar};
        begin = end;
    }
    return geometries;
}
