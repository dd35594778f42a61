// A kind of buried deposit: what it yields, how many there are, where, and how it comes free
//
// Saved worlds identify deposits by their position in the list, which depends on the order of the types, their counts,
// scales and shapes. After changing any of these, other deposits are missing than the ones that a saved crew has dug
// out.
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
    int baseUnits = 5; // at scale 1
    int count = 10;
    float minDepth = 0, maxDepth = 1, minHeight = 0;                   // shares of the whole
    std::vector<std::shared_ptr<TerrainType>> allowedTerrainTypesList; // if empty, all

    bool staticFixture = false; // never comes free
    bool physicsOnFree = false; // it falls out of the wall; otherwise it stays in place
    bool canDislodge = true;    // with a blow from a tool
    bool mineOnFree = true;     // the flesh around it disappears once it has been dug out far enough
    bool mineOnPlace = false;   // it is in a hole from the start
    Ref<FreedDeposit> freedDepositPrefab;

    uint8_t GetAllowedTerrainMask(const TerrainTypeRegistry* registry) const;
    int UnitsAt(float scale) const;

    RECORD(TerrainDepositType);
};
