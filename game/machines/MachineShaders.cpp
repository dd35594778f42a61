// Glass that fills from the bottom with something glowing.
#include "engine/render/Shader.h"

// Maps local y onto a height from 0 to 1, so 0.05 with a radius of 0.1 gives 0.75, and compares it
// with _Fill. At 0 nothing glows.
static const Shader s_gauge("Gauge", R"glsl(
uniform vec4 _BaseColor = vec4(0.06, 0.12, 0.12, 1);
uniform vec4 _FillColor = vec4(0.95, 0.66, 0.11, 1);
uniform float _Fill = 0;
uniform float _Radius = 0.1;

void Describe(inout Surface s) {
    float height = s.local.y / _Radius * 0.5 + 0.5;
    float filled = _Fill > 0 ? smoothstep(0.02, -0.02, height - _Fill) : 0;
    s.albedo = _BaseColor.rgb;
    s.roughness = 0.2;
    s.emission = _FillColor.rgb * filled * 1.5;
}
)glsl");
