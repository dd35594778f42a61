// The materials of buildings. Patterns are fixed in the world, so that they continue from wall to wall.
#include "engine/render/Shader.h"

// Cast slabs with joints and the small holes left by their moulds, darker where water has run.
static const Shader s_concrete("Concrete", R"glsl(
uniform vec4 _BaseColor = vec4(1);
uniform float _Roughness = 0.85;
uniform vec4 _PanelSize = vec4(2.4, 1.2, 0, 0);

void Describe(inout Surface s) {
    vec2 at = Flatten(s.position, s.normal);
    float clouds = Clouds(s.position, 0.9, s.pixelSize);
    float joint = Lines(at, _PanelSize.xy, 0.012, s.pixelSize);
    vec2 hole = (fract(at / _PanelSize.xy + 0.5) - 0.5) * _PanelSize.xy;
    hole = abs(hole) - _PanelSize.xy * vec2(0.25, 0.25);
    float dent = clamp((0.016 - length(hole)) / s.pixelSize + 0.5, 0, 1) * min(0.03 / s.pixelSize, 1);
    s.albedo = _BaseColor.rgb * s.color.rgb * (0.72 + 0.56 * clouds) * (1 - 0.55 * max(joint, dent));
    s.roughness = _Roughness;
    Emboss(s, clouds * 0.004 - joint * 0.002);
}
)glsl");

// Painted walls.
static const Shader s_plaster("Plaster", R"glsl(
uniform vec4 _BaseColor = vec4(1);
uniform float _Roughness = 0.8;

void Describe(inout Surface s) {
    float clouds = Clouds(s.position, 0.35, s.pixelSize);
    s.albedo = _BaseColor.rgb * s.color.rgb * (0.92 + 0.16 * clouds);
    s.roughness = _Roughness;
    Emboss(s, clouds * 0.003);
}
)glsl");

// Square or long tiles with joints, each a little different.
static const Shader s_tiles("Tiles", R"glsl(
uniform vec4 _BaseColor = vec4(1);
uniform vec4 _JointColor = vec4(0.16, 0.15, 0.14, 1);
uniform vec4 _TileSize = vec4(0.4, 0.4, 0, 0);
uniform float _Roughness = 0.3;

void Describe(inout Surface s) {
    vec2 at = Flatten(s.position, s.normal);
    float joint = Lines(at, _TileSize.xy, 0.008, s.pixelSize);
    float own = Hash(vec3(floor(at / _TileSize.xy), 3)), wear = Noise(s.position * 1.3);
    vec3 color = mix(_BaseColor.rgb * (0.88 + 0.2 * own), _JointColor.rgb, joint);
    s.albedo = color * s.color.rgb * (0.85 + 0.25 * wear);
    s.roughness = mix(_Roughness + 0.25 * wear * wear, 0.9, joint);
    Emboss(s, -joint * 0.0015);
}
)glsl");

// Natural rock: bending layers, with cracks.
static const Shader s_rock("Rock", R"glsl(
uniform vec4 _BaseColor = vec4(1);
uniform float _Roughness = 0.95;

void Describe(inout Surface s) {
    float clouds = Clouds(s.position, 1.4, s.pixelSize), grains = Clouds(s.position, 0.16, s.pixelSize);
    float layers = Noise(vec3(clouds * 2, s.position.y * 5 + clouds * 4, 3));
    s.albedo = _BaseColor.rgb * s.color.rgb * (0.5 + 0.45 * clouds + 0.25 * layers + 0.25 * grains);
    s.roughness = _Roughness;
    Emboss(s, layers * 0.03 + grains * 0.015);
}
)glsl");
