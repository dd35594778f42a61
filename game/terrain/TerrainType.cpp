/*
 * Lists a terrain type's fields by name and repairs its ranges: a maximum below its minimum is
 * raised, and a cluster grid too fine for its lumps is widened.
 */
#include "game/terrain/TerrainType.h"

#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/objects/GameObject.h"

#include <algorithm>

DESCRIBE_ENUM(VeinShape, Sheets, Tubes, Blobs, Clusters)

DESCRIBE_RECORD(TerrainType, name, material, isVein, paintAs, veinShape, veinFrequency, veinThickness,
                clusterSpacing, clusterChance, clusterPiecesMin, clusterPiecesMax, clusterRadiusMin,
                clusterRadiusMax, clusterLength, veinMinDepth, veinMaxDepth, veinMinHeight, veinSeed,
                depthThreshold, boundaryNoiseFrequency, boundaryNoiseAmplitude, sealedFromVeins, vertexMotion,
                scanColor, fleshVisualPrefab, hard, refusedTip, heals, resourceType)

void TerrainType::OnValidate() {
    clusterPiecesMax = std::max(clusterPiecesMax, clusterPiecesMin);
    // Must come before ClusterReach, which reads the larger radius.
    clusterRadiusMax = std::max(clusterRadiusMax, clusterRadiusMin);
    if (float reach = ClusterReach(); clusterSpacing < reach) {
        LogWarning(
            "{}",
            FormatText("[TerrainType] '{0}': cluster spacing {1:0.##} m < group reach {2:0.##} m, raised",
                       {name, clusterSpacing, reach}));
        // Rounded up to a tenth, so that it doesn't fall short of the reach: 1.7098 gives 17.098,
        // then 18, then 1.8.
        clusterSpacing = float(CeilToInt(reach * 10)) / 10;
    }
}
