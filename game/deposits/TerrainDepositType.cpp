#include "game/deposits/TerrainDepositType.h"

#include "game/deposits/FreedDeposit.h"
#include "game/terrain/TerrainTypeRegistry.h"

DESCRIBE_RECORD(TerrainDepositType, name, resourceType, scanColor, scannable, minScale, maxScale, baseUnits,
                count, minDepth, maxDepth, minHeight, staticFixture, physicsOnFree, canDislodge, mineOnFree,
                mineOnPlace, freedDepositPrefab, allowedTerrainTypesList)

uint8_t TerrainDepositType::GetAllowedTerrainMask(const TerrainTypeRegistry* registry) const {
    if (allowedTerrainTypesList.empty() || !registry) return 255;
    uint8_t mask = 0;
    for (auto& type : allowedTerrainTypesList)
        if (int id = registry->GetTypeId(type.get()); id >= 0) mask |= uint8_t(1 << id);
    return mask;
}

int TerrainDepositType::UnitsAt(float scale) const {
    return std::max(1, RoundToInt(scale * float(baseUnits)));
}
