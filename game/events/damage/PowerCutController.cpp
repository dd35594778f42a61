#include "game/events/damage/PowerCutController.h"

#include "engine/base/Log.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/Light.h"
#include "engine/render/Renderer.h"
#include "game/daycycle/BreakManager.h"
#include "game/terrain/SpikeLightBudget.h"

DESCRIBE_RECORD(PowerCutController::EmissiveOverride, material, blackoutEmission)

COMPONENT_CLASS(PowerCutController) {
    FIELDS(mainLights, emergencyLights, emissiveOverrides, powerOffTag, powerDownSound, powerUpSound,
           cueFadeOut);
}

bool PowerCutController::IsPowerCut() { return *s_instance && (*s_instance)->_reasons != 0; }

void PowerCutController::SetReason(PowerCutReason reason, bool on) {
    PowerCutController* mains = Instance();
    if (!mains) return;
    uint32_t before = mains->_reasons, now = on ? before | uint32_t(reason) : before & ~uint32_t(reason);
    mains->_reasons = now;
    if ((before != 0) == (now != 0)) return;
    mains->Apply(now != 0);
    mains->_cue.Stop(mains->cueFadeOut);
    mains->_cue = SoundFX::PlayOneShotWithHandle(now ? mains->powerDownSound : mains->powerUpSound);
}

void PowerCutController::Awake() {
    *s_instance = this;
    if (mainLights.empty()) LogError("PowerCutController: 'mainLights' is empty.");
    if (emissiveOverrides.empty()) LogError("PowerCutController: 'emissiveOverrides' is empty.");
}

void PowerCutController::Start() {
    FindLamps();
    Apply(false);
    BreakManager::ClientOnPhase().Add(this, [](BreakManager::State phase) {
        SetReason(PowerCutReason::Sleep, phase == BreakManager::State::Sleep);
    });
    SetReason(PowerCutReason::Sleep, BreakManager::IsSleepPhase());
}

// Materials are shared, so each glowing surface is darkened individually.
void PowerCutController::FindLamps() {
    auto lampsBelow = [](const std::vector<Ref<GameObject>>& places) {
        std::vector<Lamp> lamps;
        for (const Ref<GameObject>& place : places)
            if (place)
                for (Light* light : place->GetAllInChildren<Light>(true))
                    lamps.push_back({light, light->intensity});
        return lamps;
    };
    _lamps = lampsBelow(mainLights);
    _emergencyLamps = lampsBelow(emergencyLights);

    std::vector<Renderer*> renderers = GameObject::FindAll<Renderer>(true);
    for (const auto& [material, emission] : emissiveOverrides) {
        const std::string path = Assets::PathOf(material.get());
        for (Renderer* renderer : renderers) {
            const auto& own = renderer->materials;
            const std::shared_ptr<Mesh>& mesh = renderer->GetMesh();
            for (size_t slot = 0; mesh && slot < mesh->subMeshes.size(); ++slot)
                if (own.empty() ? mesh->subMeshes[slot].material == path
                                : own[std::min(slot, own.size() - 1)] == material)
                    _glows.push_back({renderer, slot, emission});
        }
    }
}

void PowerCutController::Apply(bool dark) {
    SwitchLights(dark);
    if (auto* ambient = GameObject::Find<AmbientLight>()) ambient->level = dark ? 0 : 1;
    for (GameObject* object : GameObject::FindAllByTag(powerOffTag, true)) object->SetActive(dark);
    for (const Glow& glow : _glows) {
        if (!glow.renderer) continue;
        if (dark)
            glow.renderer->Overrides(glow.slot).Set("_EmissionColor", glow.blackoutEmission);
        else
            glow.renderer->Overrides(glow.slot).Remove("_EmissionColor");
    }
}

void PowerCutController::SwitchLights(bool dark) {
    for (const Lamp& lamp : _lamps)
        if (lamp.light) lamp.light->SetEnabled(!dark);
    for (const Lamp& lamp : _emergencyLamps)
        if (lamp.light) lamp.light->SetEnabled(dark);
}

void PowerCutController::Update() {
    bool flickers = SpikeLightBudget::IsFlickering();
    if (!flickers && !_flickering) return;
    _flickering = flickers;
    for (size_t i = 0; i < _lamps.size(); ++i)
        if (_lamps[i].light)
            _lamps[i].light->intensity =
                _lamps[i].intensity * SpikeLightBudget::FlickerFactor(float(i) * 7.3f);
}
