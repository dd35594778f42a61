#include "game/tools/Shovel.h"

#include "game/terrain/TerrainDigging.h"
#include "game/terrain/TerrainTypeInfo.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(Shovel) { FIELDS(digStrength, digRadius, breakableTypes); }

SwingOutcome Shovel::OnSwingHit(const RaycastHit& hit) {
    TerrainType* refused = nullptr;
    auto result = TerrainDigging::TryDig(hit, breakableTypes, true, digStrength, digRadius, refused);
    if (result == TerrainDigging::Result::Refused) TerrainDigging::ShowRefusedTip(refused, false);
    return result == TerrainDigging::Result::Dug ? SwingOutcome::Effective : SwingOutcome::Ineffective;
}

bool Shovel::WouldAffect(const RaycastHit& hit) const {
    return TerrainDigging::Check(hit, breakableTypes, true, digRadius) == TerrainDigging::Result::Dug;
}

void Shovel::GetInfoAttributes(std::vector<ItemAttribute>& attributes) const {
    Super::GetInfoAttributes(attributes);
    TerrainTypeInfo::AddDeepestLayerRow(attributes, breakableTypes);
}

std::string Shovel::GetShopDescription() const {
    std::string text = Super::GetShopDescription(), layers = TerrainTypeInfo::LayerNames(breakableTypes);
    if (layers.empty()) return text;
    return text + (text.empty() ? "" : "\n") + LocalizationManager::Get("Item_Stat_Digs", {layers});
}
