#include "game/tools/Chainsaw.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/render/Renderer.h"
#include "engine/render/Shader.h"
#include "game/input/ControlGlyphs.h"
#include "game/tools/TerrainTypeInfo.h"
#include "game/tools/ToolStrike.h"

COMPONENT_CLASS(Chainsaw) { FIELDS(breakableTypes, digStrength, digRadius, chainRenderer, chainSpeed); }

// Dark links with bright teeth, along the first texture axis.
static const Shader s_chain("Chain", R"glsl(
uniform float _LinkLength = 0.024;
uniform float _Offset = 0;

void Describe(inout Surface s) {
    float at = fract(s.uv.x / _LinkLength - _Offset);
    float link = step(0.12, at) * step(at, 0.88), tooth = step(0.3, at) * step(at, 0.62);
    s.albedo = mix(vec3(0.03), mix(vec3(0.16), vec3(0.75), tooth), link);
    s.roughness = 0.35, s.metalness = 0.8;
}
)glsl");

SwingOutcome Chainsaw::DoWork(const RaycastHit& hit) {
    return ToolStrike::BladeWork(hit, breakableTypes, digStrength, digRadius);
}

SwingOutcome Chainsaw::PredictWork(const RaycastHit& hit) const {
    return ToolStrike::PredictBladeWork(hit, breakableTypes, digRadius);
}

void Chainsaw::AnimateMechanism(float spin, float) {
    _chainOffset = Repeat(_chainOffset + chainSpeed * spin * Time::Delta(), 1);
    if (chainRenderer) chainRenderer->Overrides().Set("_Offset", _chainOffset);
}

// Descriptions and prompts

void Chainsaw::GetInfoAttributes(std::vector<ItemAttribute>& attributes) const {
    Super::GetInfoAttributes(attributes);
    TerrainTypeInfo::AddDeepestLayerRow(attributes, breakableTypes);
}

void Chainsaw::GetShopDescription(std::vector<std::string>& lines) const {
    Super::GetShopDescription(lines);
    TerrainTypeInfo::AddShopLine(lines, breakableTypes);
}

void Chainsaw::GetActionPrompts(std::vector<std::string>& prompts) const {
    prompts.push_back(ControlGlyphs::Prompt("primary", "Prompt_Cut"));
}
