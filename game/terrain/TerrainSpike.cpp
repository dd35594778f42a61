#include "game/terrain/TerrainSpike.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"

COMPONENT_CLASS(TerrainSpike) {}

Vector4 TerrainSpike::ProtectSphere() const { return {transform.Position(), 1}; }
void TerrainSpike::ServerTickAnchor() { NOT_BUILT("shoring spikes"); }
