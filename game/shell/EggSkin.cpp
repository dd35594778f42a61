/*
 * Keeps the requests in the order they were made, at most one per owner, and after each change
 * writes the last one to the global material.
 */
#include "game/shell/EggSkin.h"

#include "engine/base/Log.h"
#include "engine/render/Material.h"
#include "engine/render/Texture.h"

COMPONENT_CLASS(EggSkin) {}

void EggSkin::Wear(Object& owner, std::shared_ptr<Texture> texture) {
    if (!texture) return LogError("[EggSkin] asked for a skin with no texture");
    std::erase_if(_requests, [&](const Request& request) { return request.owner == &owner; });
    _requests.push_back({&owner, std::move(texture)});
    Apply();
}

void EggSkin::TakeOff(const Object& owner) {
    std::erase_if(_requests, [&](const Request& request) { return request.owner == &owner; });
    Apply();
}

std::shared_ptr<Texture> EggSkin::Worn() const { return IsWorn() ? _requests.back().texture : nullptr; }

void EggSkin::Apply() {
    if (IsWorn()) Material::Global().Set("_EggTexture", Worn());
    Material::Global().Set("_EggTextureAmount", IsWorn() ? 1.0f : 0.0f);
}

// Apply() won't do here: with requests still in the list it would set the amount to 1 again.
void EggSkin::OnDestroy() { Material::Global().Set("_EggTextureAmount", 0.0f); }
