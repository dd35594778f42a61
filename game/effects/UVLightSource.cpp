#include "game/effects/UVLightSource.h"

#include "engine/base/Log.h"
#include "engine/objects/FrameOrder.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/Light.h"
#include "engine/render/Material.h"
#include "engine/render/Shader.h"
#include "game/effects/LightFlicker.h"

COMPONENT_CLASS(UVLightSource) { FIELDS(strength, rangeScale); }

struct UVLights {
    std::vector<UVLightSource*> active; // in the order they were switched on
    bool warnedOverCap = false;

    inline static const FrameHook s_push{FrameStep::Present, "UVLights", &UVLightSource::Push, -100};
};

namespace {
PeerLocal<UVLights> s_lights;

const Shader s_ink("UVInk", R"glsl(
uniform vec4 _BaseColor = vec4(0.35, 0.6, 1, 1);
uniform sampler2D _BaseMap;
uniform vec4 _UVLightPos[4];
uniform vec4 _UVLightDir[4];
uniform vec4 _UVLightParams[4];
uniform float _UVLightCount = 0;

void Describe(inout Surface s) {
    float seen = 0;
    for (int i = 0; i < int(_UVLightCount); ++i) {
        vec3 way = s.position - _UVLightPos[i].xyz;
        float distance = length(way), reach = clamp(1 - distance / _UVLightPos[i].w, 0, 1);
        float cone = smoothstep(_UVLightDir[i].w, _UVLightParams[i].x, dot(way / distance, _UVLightDir[i].xyz));
        seen += cone * reach * _UVLightParams[i].y;
    }
    vec4 ink = _BaseColor * s.color;
#ifdef HAS_BaseMap
    ink *= texture(_BaseMap, s.uv.xy);
#endif
    s.emission = ink.rgb;
    s.alpha = ink.a * clamp(seen, 0, 1);
}
)glsl",
                   {.blend = Blend::Transparent, .isLit = false});
}

void UVLightSource::Awake() {
    _light = gameObject.Get<Light>();
    _flicker = gameObject.Get<LightFlicker>();
    if (_light && _light->kind != Light::Spot)
        LogError("[UVLightSource] '{}' is a {} light, needs Spot", gameObject.name,
                 _light->kind == Light::Point ? "Point" : "Directional");
}

void UVLightSource::OnEnable() { s_lights->active.push_back(this); }

void UVLightSource::OnDisable() { std::erase(s_lights->active, this); }

// Tells all shaders where the lights shine.
void UVLightSource::Push() {
    std::vector<Vector4> places(MaxLights), directions(MaxLights), params(MaxLights);
    size_t count = 0;
    for (const UVLightSource* source : s_lights->active) {
        const Light* light = source->_light.Get();
        if (!light) continue;
        if (count == MaxLights) {
            if (!std::exchange(s_lights->warnedOverCap, true))
                LogWarning("[UVLightSource] more than {} UV lights on at once", MaxLights);
            break;
        }
        float outer = light->angle / 2 * DegToRad,
              inner = Min(light->innerAngle / 2 * DegToRad, outer - 0.001f);
        places[count] = Vector4(source->transform.Position(), light->range * source->rangeScale);
        directions[count] = Vector4(source->transform.Forward(), Cos(outer));
        params[count].x = Cos(inner);
        params[count].y = (source->_flicker ? source->_flicker->Factor() : 1) * source->strength;
        ++count;
    }
    MaterialValues& all = Material::Global();
    if (count == 0 && all.GetFloat("_UVLightCount") == 0) return;
    all.Set("_UVLightPos", std::move(places));
    all.Set("_UVLightDir", std::move(directions));
    all.Set("_UVLightParams", std::move(params));
    all.Set("_UVLightCount", float(count));
}
