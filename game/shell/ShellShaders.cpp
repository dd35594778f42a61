// The egg's shell. ShellMesher.h explains the vertex data.
#include "engine/render/Shader.h"

// The layers are mixed in order, each over the last: base and speckles, a skin's picture, chipped
// rims, scars, then the inner surface and finally walls, which hide the rest. Chipping is
// multiplied by `small`, so it is absent where red is 0. Ridges count towards a scar in proportion
// to `min(scar * 8, 1)`: at 0 even the highest ridge shows nothing, and from 0.125 they count
// fully. The glow of loose pieces uses the cube of the outline's mark, so that it hugs the edge:
// halfway in, 0.5 leaves 0.125.
static const Shader s_shell("EggShell", R"glsl(
uniform vec4 _BaseColor = vec4(0.83, 0.76, 0.63, 1);
uniform vec4 _SpeckleColor = vec4(0.4, 0.27, 0.18, 1);
uniform vec4 _WallColor = vec4(0.93, 0.89, 0.8, 1);
uniform vec4 _InnerColor = vec4(0.78, 0.55, 0.5, 1);
uniform vec4 _ScarColor = vec4(0.34, 0.29, 0.24, 1);
uniform float _Loose = 0; // 1: can be peeled
uniform sampler2D _EggTexture; // a skin over the outside
uniform float _EggTextureAmount = 0;

// A spot in some cells of space, so that the surface cuts both large and small ones.
float Spots(vec3 p, float size, float ragged) {
    p = (p + p.yzx * 0.4) / size;
    vec3 cell = floor(p);
    vec3 place = 0.3 + 0.4 * vec3(Hash(cell), Hash(cell + 7.3), Hash(cell + 3.1));
    float radius = 0.6 * Hash(cell + 5.7) - 0.24;
    return 1 - smoothstep(radius - 0.07, radius + 0.01, distance(p - cell, place) + ragged);
}

void Describe(inout Surface s) {
    float wall = s.color.g, inner = s.color.b, scar = s.color.a, small = s.color.r;
    float clouds = Clouds(s.local, 1.4, s.pixelSize), grain = Noise(s.local * 11);
    float near = clamp(1.2 - s.pixelSize * 60, 0, 1);

    vec3 outer = _BaseColor.rgb * (0.86 + 0.24 * clouds);
    float speckles = Spots(s.local, 0.8, 0.15 * grain - 0.05) * (0.35 + 0.4 * clouds);
    speckles = max(speckles, Spots(s.local.zxy, 0.21, 0.12 * grain - 0.5 * clouds + 0.2) * 0.5);
    outer = mix(outer, _SpeckleColor.rgb, speckles);

#ifdef HAS_EggTexture
    outer = mix(outer, texture(_EggTexture, s.uv.xy).rgb * (0.86 + 0.24 * clouds), _EggTextureAmount);
#endif

    // Broken pieces are a little darker, and their rims are chipped.
    float chipped = smoothstep(0.87, 0.97, s.uv.z + 0.3 * (grain - 0.5)) * small * (1 - inner);
    outer = mix(outer * (1 - 0.15 * small), _WallColor.rgb, chipped * 0.7);

    // A scar is a tangle of thick ridges.
    vec3 bent = s.local * 4 + 0.9 * sin(s.local.yzx * 3.7) + 0.5 * sin(s.local.zxy * 8.3);
    float ridges = 1 - abs(Noise(bent) * 2 - 1);
    float scarred = smoothstep(0.15, 0.6, scar + 0.5 * (ridges - 0.6) * min(scar * 8, 1));
    outer = mix(outer, _ScarColor.rgb * (0.6 + 0.9 * ridges * ridges), scarred);

    // The remains of a skin cling to the inside, with veins.
    vec3 skin = _InnerColor.rgb * (0.65 + 0.5 * clouds) * (1 - 0.4 * smoothstep(0.8, 1, ridges) * clouds);

    s.albedo = mix(mix(outer, skin, inner), _WallColor.rgb * (0.75 + 0.3 * grain), wall);
    s.roughness = mix(0.45, 0.85, max(wall, max(scarred, chipped)));

    // Light falls through the gap around a loose piece.
    float gap = max(wall, s.uv.z * s.uv.z * s.uv.z);
    s.albedo = mix(s.albedo, s.albedo * vec3(1.05, 0.86, 0.66), _Loose);
    s.emission = _Loose * vec3(1.0, 0.36, 0.06) * (0.05 + 0.9 * gap) * (0.8 + 0.2 * sin(cameraPosition.w * 3));
    Emboss(s, (scarred * ridges * 0.03 - chipped * 0.004) * (1 - wall) * near);
}
)glsl");
