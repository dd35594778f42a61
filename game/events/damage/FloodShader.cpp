// What comes out of burst pipes: murky, and never quite still
#include "engine/render/Shader.h"

static const Shader s_flood("Flood", R"glsl(
uniform vec4 _BaseColor = vec4(0.20, 0.24, 0.12, 0.8);
uniform float _Clear = 0.5; // metres of water that let a third of the light through

void Describe(inout Surface s) {
    float time = cameraPosition.w;
    vec2 at = s.position.xz;
    float waves = Noise(vec3(at * 0.9 + time * 0.12, time * 0.35)) * 0.05 + Noise(vec3(at * 3.7 - time * 0.2, time * 0.8)) * 0.008;
    Emboss(s, waves);
    float distance = dot(s.position - cameraPosition.xyz, cameraForward.xyz);
    float through = max(SceneDistance() - distance, 0);
    float edge = pow(1 - clamp(dot(s.normal, s.toCamera), 0, 1), 4);
    float scum = smoothstep(0.62, 0.8, Noise(vec3(at * 0.55 + time * 0.05, 3)));
    s.albedo = mix(_BaseColor.rgb, vec3(0.45, 0.47, 0.33), scum * 0.5);
    s.alpha = clamp(mix(_BaseColor.a * (1 - exp(-through / _Clear)), 1, edge * 0.7), 0, 0.97);
    s.roughness = mix(0.06, 0.5, scum);
}
)glsl",
                            {.blend = Blend::Transparent, .isTwoSided = true});
