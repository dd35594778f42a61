#include "game/tools/Jackhammer.h"

#include "engine/net/NetworkIdentity.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Collider.h"
#include "game/input/ControlGlyphs.h"
#include "game/shell/EggShellChunk.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/EggShellSync.h"
#include "game/tools/TerrainTypeInfo.h"
#include "game/tools/ToolStrike.h"

COMPONENT_CLASS(Jackhammer) {
    FIELDS(hitThreshold, peelStrength, breakableTypes, digStrength, digRadius, tip, tipTravel);
}

void Jackhammer::Awake() {
    Super::Awake();
    if (tip) _tipRest = tip->transform.LocalPosition();
}

SwingOutcome Jackhammer::DoWork(const RaycastHit& hit) {
    if (TryPeel(hit)) return SwingOutcome::Effective;
    return ToolStrike::PickWork(hit, hitThreshold, breakableTypes, digStrength, digRadius);
}

bool Jackhammer::TryPeel(const RaycastHit& hit) {
    auto* chunk = hit.collider->gameObject.Get<EggShellChunk>();
    if (!chunk || !chunk->CanBePeeled() || !chunk->Manager()) return false;
    auto* sync = chunk->Manager()->gameObject.Get<EggShellSync>();
    if (!sync) return false;
    chunk->StartPeelOut();
    sync->RequestPeelHit(chunk->ChunkId(), peelStrength, &Identity());
    return true;
}

SwingOutcome Jackhammer::PredictWork(const RaycastHit& hit) const {
    return ToolStrike::PredictPickWork(hit, breakableTypes, true, digRadius);
}

// Out at the strike, and back in a third of the time.
void Jackhammer::AnimateMechanism(float spin, float strikePhase) {
    constexpr float Back = 0.35f;
    if (!tip) return;
    float way = strikePhase < Back ? 1 - strikePhase / Back : (strikePhase - Back) / (1 - Back);
    float out = way * way * (3 - 2 * way);
    tip->transform.SetLocalPosition(_tipRest + Vector3{0, 0, tipTravel * spin * out});
}

// Descriptions and prompts

void Jackhammer::GetInfoAttributes(std::vector<ItemAttribute>& attributes) const {
    Super::GetInfoAttributes(attributes);
    TerrainTypeInfo::AddLayerListRow(attributes, breakableTypes);
}

void Jackhammer::GetShopDescription(std::vector<std::string>& lines) const {
    Super::GetShopDescription(lines);
    TerrainTypeInfo::AddShopLine(lines, breakableTypes);
}

void Jackhammer::GetActionPrompts(std::vector<std::string>& prompts) const {
    prompts.push_back(ControlGlyphs::Prompt("primary", "Prompt_Drill"));
}
