// Numbers for all that can be dug, as peers exchange them: those of the egg's types, and from 100 on those of
// the tunnels'.
#pragma once

struct TerrainType;

namespace DugLayers {
constexpr int TunnelBase = 100;
TerrainType* Resolve(int id);      // none if there is none
int IdOf(const TerrainType* type); // -1 if it is in neither
}
