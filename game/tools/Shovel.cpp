#include "game/tools/Shovel.h"

#include "engine/objects/GameObject.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "game/input/ControlGlyphs.h"
#include "game/shell/EggShellChunk.h"
#include "game/tools/TerrainTypeInfo.h"
#include "game/tools/ToolStrike.h"

COMPONENT_CLASS(Shovel) { FIELDS(digStrength, digRadius, breakableTypes); }

// When digging through a narrow hole, players aim close past the shell, which a blade can't dig.
bool Shovel::TryGetHitWithin(float range, RaycastHit& hit) const {
    constexpr float Thin = 0.005f;
    if (!Super::TryGetHitWithin(range, hit)) return false;
    RaycastHit exact;
    if (hit.collider->gameObject.Get<EggShellChunk>() &&
        ToolStrike::TryGetAimHit(*this, Thin, range, exact) && WouldAffect(exact))
        hit = exact;
    return true;
}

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
