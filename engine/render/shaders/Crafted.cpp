// The materials of things. Patterns belong to the thing and move with it.
#include "engine/render/Shader.h"

// Boards with grain: along x when seen from above or below, upright elsewhere.
static const Shader s_wood("Wood", R"glsl(
uniform vec4 _BaseColor = vec4(1);
uniform float _Roughness = 0.55;
uniform float _BoardWidth = 0.14;

void Describe(inout Surface s) {
    vec3 n = abs(s.localNormal), p = n.y > 0.7 ? s.local : s.local.yxz;
    float across = (n.x > 0.7 || n.y > 0.7 ? p.z : p.y) / _BoardWidth;
    float board = Hash(vec3(floor(across), 7, 1));
    float grain = Noise(vec3(p.x * 1.5 + board * 40, p.y * 28, p.z * 28));
    float fine = mix(Noise(vec3(p.x * 6, p.yz * 130)), 0.5, clamp(s.pixelSize * 200, 0, 1));
    float gap = Lines(vec2(0.5, across * _BoardWidth), vec2(1, _BoardWidth), 0.004, s.pixelSize);
    float shade = 0.62 + 0.3 * board + 0.3 * grain + 0.16 * fine;
    s.albedo = _BaseColor.rgb * s.color.rgb * shade * (1 - 0.6 * gap);
    s.roughness = _Roughness + 0.15 * grain;
    Emboss(s, grain * 0.0006 - gap * 0.002);
}
)glsl");

// Bare or painted metal, brushed along x, with worn places.
static const Shader s_metal("Metal", R"glsl(
uniform vec4 _BaseColor = vec4(1);
uniform float _Roughness = 0.4;
uniform float _Metalness = 1;
uniform float _Wear = 0.3;

void Describe(inout Surface s) {
    float brushed = mix(Noise(vec3(s.local.x * 3, s.local.yz * 160)), 0.5, clamp(s.pixelSize * 240, 0, 1));
    float worn = Clouds(s.local, 0.25, s.pixelSize);
    s.albedo = _BaseColor.rgb * s.color.rgb * (1 - _Wear * (0.5 * worn + 0.2 * brushed));
    s.roughness = _Roughness + _Wear * (worn - 0.35) * 0.6;
    s.metalness = _Metalness;
}
)glsl");

static const Shader s_glass("Glass", R"glsl(
uniform vec4 _BaseColor = vec4(0.6, 0.75, 0.75, 0.12);
uniform float _Roughness = 0.08;

void Describe(inout Surface s) {
    float edge = pow(1 - clamp(abs(dot(s.normal, s.toCamera)), 0, 1), 3);
    s.albedo = _BaseColor.rgb * s.color.rgb;
    s.alpha = mix(_BaseColor.a, 1, edge * 0.6);
    s.roughness = _Roughness;
}
)glsl",
                            {.blend = Blend::Transparent});

// Glows and isn't lit: screens, signs, marks.
static const Shader s_unlit("Unlit", R"glsl(
uniform vec4 _BaseColor = vec4(1);
uniform sampler2D _BaseMap;

void Describe(inout Surface s) {
    vec4 c = _BaseColor * s.color;
#ifdef HAS_BaseMap
    c *= texture(_BaseMap, s.uv.xy);
#endif
    s.emission = c.rgb, s.alpha = c.a;
}
)glsl",
                            {.isLit = false});

// Woven or tufted, soft at its edges.
static const Shader s_fabric("Fabric", R"glsl(
uniform vec4 _BaseColor = vec4(1);
uniform float _Thread = 0.006; // its width

void Describe(inout Surface s) {
    vec2 at = Flatten(s.local, s.localNormal) / _Thread;
    float fades = clamp(s.pixelSize / _Thread, 0, 1);
    float weave = mix(Hash(vec3(floor(at), 2)), 0.5, fades);
    float worn = Clouds(s.local, 0.6, s.pixelSize);
    float edge = pow(1 - clamp(dot(s.normal, s.toCamera), 0, 1), 3);
    s.albedo = _BaseColor.rgb * s.color.rgb * (0.72 + 0.3 * weave + 0.2 * worn + 0.5 * edge);
    s.roughness = 1;
}
)glsl");
