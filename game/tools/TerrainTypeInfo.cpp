#include "game/tools/TerrainTypeInfo.h"

#include "engine/objects/GameObject.h"
#include "game/economy/ResourceTypeNames.h"
#include "game/terrain/TerrainTypeRegistry.h"
#include "game/tunnel/TunnelTerrain.h"
#include "game/words/LocalizationManager.h"
#include "game/words/LocalizedFormat.h"

#include <algorithm>

namespace TerrainTypeInfo {

static std::string NameOf(const TerrainType& type) {
    return LocalizationManager::Get(ResourceTypeNames::NameKey(type.resourceType));
}

bool IsSecret(const TerrainType& type) {
    TunnelTerrain* tunnel = TunnelTerrain::Instance();
    return tunnel && tunnel->HasLayer(&type);
}

// As a list; empty if none can be named.
static std::string LayerNames(Types breakable) {
    std::vector<std::string> names;
    for (auto& type : breakable)
        if (type && !IsSecret(*type)) names.push_back(NameOf(*type));
    return LocalizedFormat::List(names);
}

void AddShopLine(std::vector<std::string>& lines, Types breakable) {
    if (std::string names = LayerNames(breakable); !names.empty())
        lines.push_back(LocalizationManager::Get("Item_Stat_Digs", {names}));
}

void AddLayerListRow(std::vector<ItemAttribute>& rows, Types breakable) {
    if (std::string names = LayerNames(breakable); !names.empty())
        rows.push_back(ItemAttribute::Text("Attr_Reaches", names));
}

const TerrainType* DeepestContiguousBand(Types breakable) {
    auto* registry = GameObject::Find<TerrainTypeRegistry>();
    if (!registry) return nullptr;
    std::vector<const TerrainType*> bands;
    for (int i = 0; i < registry->BandCount(); ++i)
        if (auto& type = registry->GetType(i); type && !type->isVein) bands.push_back(type.get());
    std::stable_sort(bands.begin(), bands.end(),
                     [](auto* a, auto* b) { return a->depthThreshold < b->depthThreshold; });

    const TerrainType* deepest = nullptr;
    for (const TerrainType* band : bands) {
        if (std::none_of(breakable.begin(), breakable.end(), [&](auto& type) { return type.get() == band; }))
            break;
        deepest = band;
    }
    return deepest;
}

void AddDeepestLayerRow(std::vector<ItemAttribute>& rows, Types breakable) {
    const TerrainType* deepest = nullptr;
    for (auto& type : breakable) {
        if (!type || type->isVein || IsSecret(*type)) continue;
        if (!deepest || type->depthThreshold > deepest->depthThreshold) deepest = type.get();
    }
    if (!deepest) return;
    const TerrainType* reached = DeepestContiguousBand(breakable);
    if (reached && reached->depthThreshold < deepest->depthThreshold) deepest = reached;
    rows.push_back(ItemAttribute::Text("Attr_Reaches", NameOf(*deepest)));
}
}
