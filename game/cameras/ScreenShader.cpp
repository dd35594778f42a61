// A small tube screen: the picture's rows, and a glass that darkens towards its edges.
#include "engine/render/Shader.h"

static const Shader s_screen("CameraScreen", R"glsl(
uniform sampler2D _BaseMap;
uniform vec4 _Area = vec4(-0.38, -0.285, 0.76, 0.57); // of the glass in the mesh: its corner and its size
uniform vec4 _BaseColor = vec4(0.9, 1, 0.92, 1);
uniform float _Rows = 120;
uniform float _Strength = 1;

void Describe(inout Surface s) {
    s.albedo = vec3(0.01), s.roughness = 0.15;
    if (s.localNormal.z < 0.5) return;
    vec2 at = (s.local.xy - _Area.xy) / _Area.zw;
    at.x = 1 - at.x;
    vec2 side = at * 2 - 1;
    float edge = clamp(1.15 - 0.35 * dot(side * side, side * side), 0, 1);
    float fades = clamp(s.pixelSize * _Rows / _Area.w, 0, 1);
    float row = mix(0.8 + 0.2 * cos(at.y * _Rows * 6.2832), 0.8, fades);
#ifdef HAS_BaseMap
    s.emission = texture(_BaseMap, at).rgb * _BaseColor.rgb * (_Strength * edge * row);
#endif
}
)glsl");
