#include "game/terrain/DugLayers.h"

#include "engine/objects/GameObject.h"
#include "game/terrain/TerrainTypeRegistry.h"
#include "game/tunnel/TunnelTerrain.h"

TerrainType* DugLayers::Resolve(int id) {
    TunnelTerrain* tunnel = TunnelTerrain::Instance();
    if (id >= TunnelBase) return tunnel ? tunnel->TypeByIndex(id - TunnelBase) : nullptr;
    auto* registry = GameObject::Find<TerrainTypeRegistry>();
    return registry ? registry->GetType(id).get() : nullptr;
}

int DugLayers::IdOf(const TerrainType* type) {
    TunnelTerrain* tunnel = TunnelTerrain::Instance();
    if (tunnel && tunnel->HasLayer(type)) return TunnelBase + tunnel->IndexOf(type);
    auto* registry = GameObject::Find<TerrainTypeRegistry>();
    return registry ? registry->GetTypeId(type) : -1;
}
