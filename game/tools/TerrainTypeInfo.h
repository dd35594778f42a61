// What tools tell about the flesh that they break.
#pragma once

#include "game/player/items/ItemAttribute.h"
#include "game/terrain/IDiggableTerrain.h"

#include <vector>

namespace TerrainTypeInfo {
using Types = IDiggableTerrain::Types;

bool IsSecret(const TerrainType& type); // never named: it lies in the tunnels

void AddShopLine(std::vector<std::string>& lines, Types breakable);
// Rows that name all of them, or the deepest band that the tool gets to without a gap.
void AddLayerListRow(std::vector<ItemAttribute>& rows, Types breakable);
void AddDeepestLayerRow(std::vector<ItemAttribute>& rows, Types breakable);
const TerrainType* DeepestContiguousBand(Types breakable);
}
