// What tools say about the flesh that they can break.
#pragma once

#include "game/player/items/ItemAttribute.h"
#include "game/terrain/IDiggableTerrain.h"

#include <vector>

namespace TerrainTypeInfo {
using Types = IDiggableTerrain::Types;

bool IsSecret(const TerrainType& type); // never named, as it is found in the tunnels

void AddShopLine(std::vector<std::string>& lines, Types breakable);
// Rows that name all of them, or the deepest layer that the tool can reach without a gap.
void AddLayerListRow(std::vector<ItemAttribute>& rows, Types breakable);
void AddDeepestLayerRow(std::vector<ItemAttribute>& rows, Types breakable);
const TerrainType* DeepestContiguousBand(Types breakable);
}
