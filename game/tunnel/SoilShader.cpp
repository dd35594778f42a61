// Earth with stones in it. The pattern continues through every cut.
#include "engine/render/Shader.h"

// Nothing is stored for the stones: hashes of the grid cell decide whether it has one, where and
// how wide, so equal positions give equal stones. At a _Stones of 0.25, about one cell in four has
// one. A second layer at 1.7 times the frequency adds smaller stones, and the higher of the two
// shows. Stones fade out between 0.25 and 0.75 cells per pixel, as finer detail would flicker in
// the distance.
static const Shader s_soil("Soil", R"glsl(
uniform vec4 _BaseColor = vec4(0.4, 0.28, 0.18, 1);
uniform vec4 _StoneColor = vec4(0.55, 0.5, 0.45, 1);
uniform float _Stones = 0.25; // the share of grid cells with a stone
uniform float _Size = 0.2;    // of the largest stone

// How far the stone in a grid cell sticks out here, and its shade.
vec2 Stone(vec3 p, float rough) {
    vec3 cell = floor(p), middle = 0.5 + 0.3 * (vec3(Hash(cell), Hash(cell + 7.3), Hash(cell + 13.7)) - 0.5);
    float shade = Hash(cell + 3.1), width = 0.22 + 0.2 * shade;
    vec3 away = (fract(p) - middle) * vec3(1, 1.4, 1);
    return vec2(Hash(cell + 21.7) < _Stones ? 1 - smoothstep(0.6, 1, length(away) / width + 0.5 * (rough - 0.5)) : 0, shade);
}

void Describe(inout Surface s) {
    vec3 p = s.local / _Size;
    float pixel = s.pixelSize / _Size, clouds = Noise(s.local * 1.3), clods = Noise(p * 1.9 + 5);
    float fine = mix(Noise(p * 7), 0.5, clamp(pixel * 9, 0, 1));
    vec2 stone = Stone(p, clods), other = Stone(p * 1.7 + 0.5, clods);
    if (other.x > stone.x) stone = other;
    stone.x *= clamp(1.5 - pixel * 2, 0, 1);
    vec3 soil = _BaseColor.rgb * (0.5 + 0.4 * clouds + 0.35 * clods + 0.25 * fine);
    s.albedo = mix(soil, _StoneColor.rgb * (0.65 + 0.5 * stone.y + 0.2 * (fine - 0.5)), stone.x) * s.color.rgb;
    s.roughness = 1 - 0.2 * stone.x;
    Emboss(s, (stone.x * 0.12 + clods * 0.1 + fine * 0.05) * _Size * clamp(1 - pixel * 3, 0, 1));
}
)glsl");
