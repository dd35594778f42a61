#include "game/tools/Shovel.h"

#include "game/input/ControlGlyphs.h"
#include "game/tools/TerrainTypeInfo.h"
#include "game/tools/ToolStrike.h"

COMPONENT_CLASS(Shovel) { FIELDS(digStrength, digRadius, breakableTypes); }

SwingOutcome Shovel::OnSwingHit(const RaycastHit& hit) {
    return ToolStrike::BladeWork(hit, breakableTypes, digStrength, digRadius);
}

bool Shovel::WouldAffect(const RaycastHit& hit) const {
    return ToolStrike::PredictBladeWork(hit, breakableTypes, digRadius) == SwingOutcome::Effective;
}

void Shovel::GetActionPrompts(std::vector<std::string>& prompts) const {
    prompts.push_back(ControlGlyphs::Prompt("primary", "Prompt_Dig"));
}

void Shovel::GetInfoAttributes(std::vector<ItemAttribute>& attributes) const {
    Super::GetInfoAttributes(attributes);
    TerrainTypeInfo::AddDeepestLayerRow(attributes, breakableTypes);
}

void Shovel::GetShopDescription(std::vector<std::string>& lines) const {
    Super::GetShopDescription(lines);
    TerrainTypeInfo::AddShopLine(lines, breakableTypes);
}
