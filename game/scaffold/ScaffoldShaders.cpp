// What is planned but not yet there: brighter at its edges, with bands that wander up.
#include "engine/render/Shader.h"

static const Shader s_hologram("Hologram", R"glsl(
uniform vec4 _BaseColor = vec4(0.2, 0.7, 1, 0.3);
uniform float _Strength = 1;

void Describe(inout Surface s) {
    float edge = pow(1 - clamp(abs(dot(s.normal, s.toCamera)), 0, 1), 2);
    float band = smoothstep(0.75, 1.0, sin(s.position.y * 18 - cameraPosition.w * 2.5));
    s.emission = _BaseColor.rgb * _Strength * (0.55 + 0.9 * edge + 0.35 * band);
    s.alpha = clamp(_BaseColor.a * (1 + 1.2 * edge + 0.5 * band), 0, 1);
}
)glsl",
                               {.blend = Blend::Transparent, .isLit = false});
