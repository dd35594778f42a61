// A shoring spike's light, and the ball that it keeps open
#include "engine/render/Shader.h"

static const Shader s_glow("Glow", R"glsl(
uniform vec4 _BaseColor = vec4(1, 0.6, 0.2, 1);
uniform float _Intensity = 0; // 0 dark, 1 lit

void Describe(inout Surface s) {
    s.albedo = _BaseColor.rgb * 0.3, s.roughness = 0.3;
    s.emission = _BaseColor.rgb * (0.02 + 2.5 * _Intensity);
}
)glsl");

// Visible only at grazing angles, like the skin of a bubble
static const Shader s_bubble("Bubble", R"glsl(
uniform vec4 _BaseColor = vec4(1, 0.7, 0.35, 1);
uniform float _Strength = 0.12;

void Describe(inout Surface s) {
    float edge = pow(1 - clamp(abs(dot(s.normal, s.toCamera)), 0, 1), 3);
    s.emission = _BaseColor.rgb * s.color.rgb;
    s.alpha = s.color.a * _Strength * edge;
}
)glsl",
                             {.blend = Blend::Additive, .isLit = false, .isTwoSided = true});
