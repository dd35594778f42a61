// The plain surface: colour, a picture on it, roughness, metalness, and its own glow.
#include "engine/render/Shader.h"

static const Shader s_lit("Lit", R"glsl(
uniform vec4 _BaseColor = vec4(1);
uniform sampler2D _BaseMap;
uniform vec4 _BaseMapScale = vec4(1, 1, 0, 0); // and offset
uniform float _Roughness = 0.6;
uniform float _Metalness = 0;
uniform vec4 _EmissionColor = vec4(0, 0, 0, 1);
uniform float _EmissionStrength = 1;

void Describe(inout Surface s) {
    vec4 base = _BaseColor * s.color;
#ifdef HAS_BaseMap
    base *= texture(_BaseMap, s.uv.xy * _BaseMapScale.xy + _BaseMapScale.zw);
#endif
    s.albedo = base.rgb, s.alpha = base.a;
    s.roughness = _Roughness, s.metalness = _Metalness;
    s.emission = _EmissionColor.rgb * _EmissionStrength;
}
)glsl");
