// The shaders of particles without a mesh: "Puff" for lit ones, "Spark" and "Flame" for glowing ones.
#include "engine/render/Shader.h"

namespace {

// Turns pictures to the camera, around their flight, or not at all: see ParticleSystem::FillSwarm.
constexpr const char* Turn = R"glsl(
void Move(inout Vertex v) {
    vec3 center = v.position - v.pose * v.local, mode = v.pose[2];
    vec3 right = normalize(vec3(viewProjection[0][0], viewProjection[1][0], viewProjection[2][0]));
    vec3 up = normalize(vec3(viewProjection[0][1], viewProjection[1][1], viewProjection[2][1]));
    vec2 size = vec2(length(v.pose[0]), length(v.pose[1]));
    if (mode == vec3(0)) {
        vec3 at = v.pose * v.local;
        v.position = center + right * at.x + up * at.y;
    } else if (mode == vec3(0, 0, -1)) {
        vec3 side = cross(v.pose[1], cameraPosition.xyz - center);
        side = dot(side, side) > 1e-12 ? normalize(side) : right;
        float width = v.pose[0].x, stretched = max(size.y, width);
        v.position = center + side * (width * v.local.x) + normalize(v.pose[1] + up * 1e-6) * (stretched * v.local.y);
    }
    v.normal = -cameraForward.xyz;
}
)glsl";

// A soft ball of dust, smoke or steam. It fades where it meets something solid, and close to the camera.
const Shader s_puff("Puff", R"glsl(
uniform vec4 _BaseColor = vec4(1);
uniform sampler2D _BaseMap;
uniform float _Ragged = 0.6;    // how uneven its edge is
uniform float _Softness = 0.25; // metres over which it fades

void Describe(inout Surface s) {
    vec2 at = s.uv.xy * 2 - 1;
    float distance = dot(s.position - cameraPosition.xyz, cameraForward.xyz);
    float cloud = Noise(vec3(at * 2.2, s.color.a * 3 + 7));
    float body = clamp(1 - dot(at, at) - _Ragged * cloud, 0, 1);
    vec4 base = _BaseColor * s.color;
#ifdef HAS_BaseMap
    base *= texture(_BaseMap, s.uv.xy);
    body = 1;
#endif
    s.albedo = base.rgb;
    s.alpha = base.a * body * clamp((SceneDistance() - distance) / _Softness, 0, 1) *
              clamp(distance * 2 - 0.3, 0, 1);
    s.normal = normalize(s.toCamera + vec3(0, 0.6, 0));
    s.roughness = 1;
}
)glsl",
                    {.blend = Blend::Transparent, .isTwoSided = true, .vertexCode = Turn});

const Shader s_spark("Spark", R"glsl(
uniform vec4 _BaseColor = vec4(1);
uniform float _Strength = 4;

void Describe(inout Surface s) {
    vec2 at = s.uv.xy * 2 - 1;
    float body = clamp(1 - dot(at, at), 0, 1);
    s.emission = _BaseColor.rgb * s.color.rgb * _Strength;
    s.alpha = _BaseColor.a * s.color.a * body * body;
}
)glsl",
                     {.blend = Blend::Additive, .isLit = false, .isTwoSided = true, .vertexCode = Turn});

// Fire: glows like sparks, and is soft and uneven like puffs.
const Shader s_flame("Flame", R"glsl(
uniform vec4 _BaseColor = vec4(1);
uniform float _Strength = 2;
uniform float _Ragged = 0.5;
uniform float _Softness = 0.4;

void Describe(inout Surface s) {
    vec2 at = s.uv.xy * 2 - 1;
    float distance = dot(s.position - cameraPosition.xyz, cameraForward.xyz);
    float cloud = Noise(vec3(at * 2.6, s.color.a * 5 + 3));
    float body = clamp(1 - dot(at, at) - _Ragged * cloud, 0, 1);
    s.emission = _BaseColor.rgb * s.color.rgb * _Strength;
    s.alpha = _BaseColor.a * s.color.a * body * clamp((SceneDistance() - distance) / _Softness, 0, 1);
}
)glsl",
                     {.blend = Blend::Additive, .isLit = false, .isTwoSided = true, .vertexCode = Turn});
}
