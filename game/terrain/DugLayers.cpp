#include "game/terrain/DugLayers.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/terrain/TerrainTypeRegistry.h"

TerrainType* DugLayers::Resolve(int id) {
    if (id >= TunnelBase) {
        NOT_BUILT("the tunnels' earth");
        return nullptr;
    }
    auto* registry = GameObject::Find<TerrainTypeRegistry>();
    return registry ? registry->GetType(id).get() : nullptr;
}

int DugLayers::IdOf(const TerrainType* type) {
    auto* registry = GameObject::Find<TerrainTypeRegistry>();
    return registry ? registry->GetTypeId(type) : -1;
}
