// A kind of buried deposit: what it yields, how often it lies where, and how it comes free.
//
// Saved worlds know deposits by their place in the list, which follows from the types in their order, their counts,
// scales and shapes. Changing one of these moves other deposits than those that a saved crew has dug out.
#pragma once

#include "engine/data/Type.h"
#include "engine/objects/References.h"
#include "game/words/ResourceType.h"

class FreedDeposit;
class TerrainTypeRegistry;
struct TerrainType;

struct TerrainDepositType {
    std::string name;
    ResourceType resourceType = ResourceType::EggCalcifiedNodule;
    Color scanColor;
    bool scannable = true;
    float minScale = 0.7f, maxScale = 1.3f;
    int baseUnits = 5; // of one of scale 1
    int count = 10;
    float minDepth = 0, maxDepth = 1, minHeight = 0;                   // shares of the whole
    std::vector<std::shared_ptr<TerrainType>> allowedTerrainTypesList; // none: all

    bool staticFixture = false; // never comes free
    bool physicsOnFree = false; // falls out of the wall, else stays where it is
    bool canDislodge = true;    // by a tool's blow
    bool mineOnFree = true;     // flesh around it goes as soon as it is dug out far enough
    bool mineOnPlace = false;   // lies in a hole from the start
    Ref<FreedDeposit> freedDepositPrefab;

    uint8_t GetAllowedTerrainMask(const TerrainTypeRegistry* registry) const;
    int UnitsAt(float scale) const;

    RECORD(TerrainDepositType);
};
