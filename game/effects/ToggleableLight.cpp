#include "game/effects/ToggleableLight.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/render/Renderer.h"
#include "game/day/GamePause.h"

#include <algorithm>

DESCRIBE_RECORD(ToggleableLight::EmissiveTarget, renderer, materialIndex)
COMPONENT_CLASS(ToggleableLight) {
    FIELDS(lightObjects, emissiveTargets, emissionColor, emissionIntensity, emissionColorProperty,
           emissionKeyword, flickerChance, flickerWindow, flickerDurationRange, flickerBlinkLength,
           flickerDarkBias, dyingStartDarkBias, dyingEndDarkBias, sputterDarkBias, sputterBlinkLength,
           flickerSeed);
}

namespace {

// From 0 to 1, the same on every peer.
float Hash01(uint32_t a, uint32_t b, uint32_t c) {
    uint32_t h = a * 747796405u + b * 2891336453u + c * 2246822519u;
    h = (h ^ h >> 15) * 2246822519u;
    h = (h ^ h >> 13) * 3266489917u;
    h ^= h >> 16;
    return float(h & 0xffffff) / 0x1000000;
}

size_t SlotCount(const Renderer& renderer) {
    const std::shared_ptr<Mesh>& mesh = renderer.GetMesh();
    return mesh ? std::max<size_t>(1, mesh->subMeshes.size()) : renderer.materials.size();
}

uint32_t SlotOf(double time, float length) { return uint32_t(int64_t(time / double(length))); }
}

void ToggleableLight::Awake() {
    if (lightObjects.empty()) LogError("[ToggleableLight] '{}' has no light objects", gameObject.name);
    for (size_t i = 0; i < lightObjects.size(); ++i)
        if (!lightObjects[i])
            LogError("[ToggleableLight] '{}' light object {} is empty.", gameObject.name, i);
    for (size_t i = 0; i < emissiveTargets.size(); ++i) {
        const auto& [renderer, index] = emissiveTargets[i];
        size_t slots = renderer ? SlotCount(*renderer) : 0;
        if (!renderer)
            LogError("[ToggleableLight] '{}' emissive target {} has no renderer.", gameObject.name, i);
        else if (index < 0 || size_t(index) >= slots)
            LogError(
                "[ToggleableLight] '{}' emissive target {} material index {} out of range on '{}' (has {})",
                gameObject.name, i, index, renderer->gameObject.name, slots);
    }
    RefreshVisual();
}

void ToggleableLight::SetOn(bool on) {
    if (on == _on) return;
    _on = on;
    _flickerDark = false;
    RefreshVisual();
}

void ToggleableLight::SetDying(double deadline, float leadSeconds) {
    _dyingDeadline = deadline;
    _dyingLead = leadSeconds;
}

void ToggleableLight::Update() {
    bool dark = _on && IsDarkAt(GameTime::Now());
    if (dark == _flickerDark) return;
    _flickerDark = dark;
    RefreshVisual();
}

bool ToggleableLight::IsDarkAt(double time) const {
    if (_dyingDeadline != 0 && _dyingLead > 0 && _dyingDeadline - time <= double(_dyingLead)) {
        float progress = Clamp01(1 - float(_dyingDeadline - time) / _dyingLead);
        return Hash01(flickerSeed, SlotOf(time, flickerBlinkLength), 7) <
               Lerp(dyingStartDarkBias, dyingEndDarkBias, progress);
    }
    if (_sputtering) return Hash01(flickerSeed, SlotOf(time, sputterBlinkLength), 11) < sputterDarkBias;
    return flickerChance > 0 && IsInFlicker(time);
}

bool ToggleableLight::IsInFlicker(double time) const {
    uint32_t window = SlotOf(time, flickerWindow);
    if (Hash01(flickerSeed, window, 0) >= flickerChance) return false;
    float length = Lerp(flickerDurationRange.x, flickerDurationRange.y, Hash01(flickerSeed, window, 1));
    float start = Hash01(flickerSeed, window, 2) * Max(0, flickerWindow - length);
    float since = float(time - double(flickerWindow) * double(int64_t(time / double(flickerWindow)))) - start;
    return since >= 0 && since < length &&
           Hash01(flickerSeed ^ window, SlotOf(double(since), flickerBlinkLength), 3) < flickerDarkBias;
}

void ToggleableLight::RefreshVisual() {
    bool lit = _on && !_flickerDark;
    if (_appliedLit == lit) return;
    _appliedLit = lit;
    for (const Ref<GameObject>& light : lightObjects)
        if (light) light->SetActive(lit);
    WriteEmission(lit);
}

void ToggleableLight::WriteEmission(bool lit) {
    Color glow = lit ? emissionColor * emissionIntensity : Color(0, 0, 0);
    for (const auto& [renderer, index] : emissiveTargets) {
        if (!renderer || index < 0 || size_t(index) >= SlotCount(*renderer)) continue;
        MaterialValues& values = renderer->Overrides(size_t(index));
        if (!emissionKeyword.empty()) values.SetKeyword(emissionKeyword, lit);
        if (!emissionColorProperty.empty()) values.Set(emissionColorProperty, glow);
    }
}
