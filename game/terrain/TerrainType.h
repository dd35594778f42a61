// One kind of flesh: how it looks, where it is in the egg, whether it grows back, what it is worth
//
// Bands are layers by depth, from the outside in. Veins run through them: sheets, tubes and blobs cut from
// noise, and clusters of round lumps. Lengths are in the egg's local space.
#pragma once

#include "engine/data/Type.h"
#include "engine/objects/References.h"
#include "engine/render/Material.h"
#include "game/words/ResourceType.h"

#include <memory>
#include <string>

enum class VeinShape : int32_t { Sheets, Tubes, Blobs, Clusters };
ENUM(VeinShape);

struct TerrainType {
    std::string name;
    std::shared_ptr<Material> material;
    bool isVein = false;
    std::shared_ptr<TerrainType> paintAs; // a vein can look and count as another type

    VeinShape veinShape = VeinShape::Tubes;
    float veinFrequency = 0.3f, veinThickness = 0.15f; // for the noise
    float clusterSpacing = 6, clusterChance = 0.3f;    // of a grid whose cells can each hold a cluster
    int clusterPiecesMin = 2, clusterPiecesMax = 5;
    float clusterRadiusMin = 0.3f, clusterRadiusMax = 0.7f, clusterLength = 1.5f;
    float veinMinDepth = 0.15f, veinMaxDepth = 1, veinMinHeight = 0; // shares of the whole
    float veinSeed = 1;

    float depthThreshold = 0; // where a band begins
    float boundaryNoiseFrequency = 0, boundaryNoiseAmplitude = 0;
    bool sealedFromVeins = false;

    float vertexMotion = 1; // how much it stirs, 0 to 1
    Color scanColor;
    Ref<GameObject> fleshVisualPrefab;
    bool hard = false; // a job for pickaxes
    std::string refusedTip;
    bool heals = true;
    ResourceType resourceType = ResourceType::EggTissue;

    // How far a cluster's lumps can be from its centre. Its cells mustn't be smaller.
    float ClusterReach() const {
        return clusterRadiusMax + clusterLength * 0.5f + clusterRadiusMin * 0.5f * 1.7321f;
    }
    void OnValidate(); // corrects settings that contradict each other

    RECORD(TerrainType);
};
