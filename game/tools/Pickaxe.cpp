#include "game/tools/Pickaxe.h"

#include "game/input/ControlGlyphs.h"
#include "game/tools/TerrainTypeInfo.h"
#include "game/tools/ToolStrike.h"

COMPONENT_CLASS(Pickaxe) { FIELDS(hitThreshold, breakableTypes, digStrength, digRadius); }

SwingOutcome Pickaxe::OnSwingHit(const RaycastHit& hit) {
    return ToolStrike::PickWork(hit, hitThreshold, breakableTypes, digStrength, digRadius);
}

bool Pickaxe::WouldAffect(const RaycastHit& hit) const {
    return ToolStrike::PredictPickWork(hit, breakableTypes, false, digRadius) == SwingOutcome::Effective;
}

void Pickaxe::GetActionPrompts(std::vector<std::string>& prompts) const {
    prompts.push_back(ControlGlyphs::Prompt("primary", "Prompt_SplitShell"));
}

void Pickaxe::GetInfoAttributes(std::vector<ItemAttribute>& attributes) const {
    Super::GetInfoAttributes(attributes);
    TerrainTypeInfo::AddLayerListRow(attributes, breakableTypes);
}
