// Numbers for everything that can be dug, as peers exchange them: the egg's types, and from 100 on the tunnels'.
#pragma once

struct TerrainType;

namespace DugLayers {
constexpr int TunnelBase = 100;
TerrainType* Resolve(int id);      // null if there is none
int IdOf(const TerrainType* type); // -1 if it is in neither
}
