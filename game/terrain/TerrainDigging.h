// What a tool's strike does to the flesh or earth it hits: whether it digs, or why not.
#pragma once

#include "engine/physics/Physics.h"
#include "game/terrain/IDiggableTerrain.h"

namespace TerrainDigging {
enum class Result : int32_t { NotTerrain, Refused, Dug };

using Types = IDiggableTerrain::Types;

// Digs if the tool can break what is just behind the surface. An empty list means that it breaks everything, or
// nothing. When refused, `refusedType` is the type that refused, if there is one.
Result TryDig(const RaycastHit& hit, Types breakable, bool emptyMeansAll, float strength, float radius,
              TerrainType*& refusedType);
Result Check(const RaycastHit& hit, Types breakable, bool emptyMeansAll, float radius); // without digging

TerrainType* StruckType(const RaycastHit& hit); // just behind the surface

// Call this for each refusal: now and then, it tells the player what to do about it.
void ShowRefusedTip(const TerrainType* refused, bool pickTool);
}
