#include "game/effects/FlashingLightController.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/render/Renderer.h"
#include "engine/render/Shader.h"

DESCRIBE_RECORD(FlashingLightController::Preset, name, cycleSpeed, step, duration)
COMPONENT_CLASS(FlashingLightController) { FIELDS(renderers, cycleSpeedProperty, stepProperty, idle); }

// Bulbs are this far apart in any direction, and each has its turn in the round.
static const Shader s_flashing("FlashingLights", R"glsl(
uniform vec4 _BaseColor = vec4(1, 0.8, 0.4, 1);
uniform float _CycleSpeed = 1;
uniform float _Step = 0.5;
uniform float _Spacing = 0.2; // metres
uniform float _Strength = 4;

void Describe(inout Surface s) {
    float bulb = floor(dot(s.local, vec3(1 / _Spacing)) + 0.5);
    float phase = fract(cameraPosition.w * _CycleSpeed - bulb * _Step);
    float glow = smoothstep(0.5, 0.42, phase) * smoothstep(0, 0.06, phase);
    s.albedo = _BaseColor.rgb * s.color.rgb * 0.4;
    s.roughness = 0.3;
    s.emission = _BaseColor.rgb * s.color.rgb * _Strength * (0.04 + glow);
}
)glsl");

void FlashingLightController::Awake() {
    if (renderers.empty())
        for (Renderer* renderer : gameObject.GetAllInChildren<Renderer>(true)) renderers.push_back(renderer);
    Apply(idle);
}

void FlashingLightController::Play(const Preset& preset) {
    Apply(preset);
    _untilIdle = Max(0, preset.duration);
}

void FlashingLightController::PlayIdle() { Play(idle); }

void FlashingLightController::Update() {
    if (_untilIdle <= 0) return;
    _untilIdle -= Time::Delta();
    if (_untilIdle <= 0) Apply(idle);
}

void FlashingLightController::Apply(const Preset& preset) {
    constexpr float Fastest = 3; // rounds a second: more flashes can cause seizures
    for (const Ref<Renderer>& renderer : renderers) {
        if (!renderer) continue;
        renderer->Overrides().Set(cycleSpeedProperty, Min(preset.cycleSpeed, Fastest));
        renderer->Overrides().Set(stepProperty, preset.step);
    }
}
