// What the egg is made of inside. The patterns lie in the egg's space and run on through every cut.
#include "engine/render/Shader.h"

// Wet tissue: soft clouds, marbled with another colour, and a slow swell.
static const Shader s_flesh("Flesh", R"glsl(
uniform vec4 _BaseColor = vec4(1);
uniform vec4 _FibreColor = vec4(0.5, 0.1, 0.1, 1);
uniform float _Size = 0.7; // of the clouds
uniform float _Fibres = 0.5;
uniform float _Roughness = 0.35;
uniform float _Glow = 0;

void Describe(inout Surface s) {
    vec3 p = s.local / _Size;
    vec3 bent = p + 1.1 * vec3(Noise(p * 0.8 + 3), Noise(p * 0.8 + 17), Noise(p * 0.8 + 31)); // nothing grows straight
    float clouds = Noise(bent * 1.3), pixel = s.pixelSize / _Size;
    float thick = abs(Noise(bent * 1.9 + 7) * 2 - 1), thin = abs(Noise(bent * 5.3 + 11) * 2 - 1);
    float fibre = (1 - smoothstep(0.02, 0.2 + pixel * 4, thick)) * min(1, 0.25 / (pixel * 4 + 0.05));
    fibre = max(fibre, 0.5 * (1 - smoothstep(0.02, 0.22 + pixel * 10, thin)) * clamp(1 - pixel * 12, 0, 1));
    fibre *= _Fibres;
    s.albedo = mix(_BaseColor.rgb * (0.7 + 0.55 * clouds), _FibreColor.rgb, fibre) * s.color.rgb;
    s.roughness = _Roughness + 0.35 * fibre;
    float edge = pow(1 - clamp(dot(s.normal, s.toCamera), 0, 1), 2);
    s.emission = _BaseColor.rgb * _Glow * (0.3 + clouds * clouds + edge * 0.6) * (1 - 0.7 * fibre);
    Emboss(s, (clouds * 0.06 + thick * 0.02) * _Size * clamp(1 - pixel * 10, 0, 1));
}
)glsl");

// Overlapping plates, each of its own shade, with bright seams. It cuts the same way however it is dug.
static const Shader s_plating("Plating", R"glsl(
uniform vec4 _BaseColor = vec4(0.1, 0.12, 0.13, 1);
uniform vec4 _SeamColor = vec4(0.6, 0.4, 0.15, 1);
uniform float _Size = 0.34;
uniform float _Roughness = 0.35;

void Describe(inout Surface s) {
    // The nearest two of points strewn over space: between them runs a seam.
    vec3 p = s.local / _Size, cell = floor(p);
    float first = 9, second = 9, own = 0;
    for (int i = 0; i < 27; ++i) {
        vec3 at = cell + vec3(i % 3, i / 3 % 3, i / 9) - 1;
        vec3 point = at + 0.15 + 0.7 * vec3(Hash(at), Hash(at + 7.3), Hash(at + 13.7));
        float d = distance(p, point);
        if (d < first) second = first, first = d, own = Hash(at + 3.1);
        else second = min(second, d);
    }
    float pixel = s.pixelSize / _Size, seam = 1 - smoothstep(0.04, 0.1 + pixel * 2, second - first);
    s.albedo = mix(_BaseColor.rgb * (0.6 + 0.8 * own), _SeamColor.rgb, seam) * s.color.rgb;
    s.roughness = _Roughness + 0.25 * own;
    s.metalness = 0.6;
    Emboss(s, min(second - first, 0.3) * 0.12 * _Size * clamp(1 - pixel * 8, 0, 1));
}
)glsl");

// Grown in flat faces that catch the light one by one, and lit from within.
static const Shader s_crystal("Crystal", R"glsl(
uniform vec4 _BaseColor = vec4(0.2, 0.7, 0.7, 1);
uniform float _Size = 0.16;
uniform float _Glow = 0.25;

void Describe(inout Surface s) {
    vec3 p = s.local / _Size;
    vec3 cell = floor(p + 1.4 * vec3(Noise(p * 0.4), Noise(p * 0.4 + 9), Noise(p * 0.4 + 21)) + p.yzx * 0.45);
    vec3 lean = vec3(Hash(cell), Hash(cell + 5.1), Hash(cell + 9.7)) - 0.5;
    s.normal = normalize(s.normal + lean * 1.1);
    float own = Hash(cell + 2.3), deep = clamp(dot(s.normal, s.toCamera), 0, 1);
    s.albedo = _BaseColor.rgb * (0.45 + 0.9 * own) * s.color.rgb;
    s.roughness = 0.12;
    s.emission = _BaseColor.rgb * _Glow * (0.2 + own * deep * deep);
}
)glsl");
