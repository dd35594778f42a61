// Shaders that only scaffolds need: holograms and the toolbox's window.
#include "engine/render/Shader.h"

// Things that are planned but not built yet: brighter at their edges, with bands that move upwards. The hologram
// fades near the eyes of players standing in it.
static const Shader s_hologram("Hologram", R"glsl(
uniform vec4 _BaseColor = vec4(0.2, 0.7, 1, 0.3);
uniform float _Strength = 1;

void Describe(inout Surface s) {
    float edge = pow(1 - clamp(abs(dot(s.normal, s.toCamera)), 0, 1), 2);
    float band = smoothstep(0.75, 1.0, sin(s.position.y * 18 - cameraPosition.w * 2.5));
    s.emission = _BaseColor.rgb * _Strength * (0.55 + 0.9 * edge + 0.35 * band);
    float clear = smoothstep(0.2, 0.7, distance(cameraPosition.xyz, s.position));
    s.alpha = clamp(_BaseColor.a * (1 + 1.2 * edge + 0.5 * band), 0, 1) * clear;
}
)glsl",
                               {.blend = Blend::Transparent, .isLit = false});

// A window that shows how full something is, from right to left. _Level is the empty part.
static const Shader s_stock("StockWindow", R"glsl(
uniform vec4 _BaseColor = vec4(0.05, 0.08, 0.08, 1);
uniform vec4 _FillColor = vec4(0.95, 0.66, 0.11, 1);
uniform float _Level = 0;
uniform float _Width = 0.3;

void Describe(inout Surface s) {
    float across = s.local.x / _Width + 0.5;
    float mark = step(0.12, fract(across * 10));
    s.albedo = _BaseColor.rgb;
    s.roughness = 0.25;
    s.emission = _FillColor.rgb * mark * step(across, 1 - _Level) * 1.4;
}
)glsl");
