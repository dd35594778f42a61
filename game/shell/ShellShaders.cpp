// The egg's shell. What its vertices tell is written in ShellMesher.h.
#include "engine/render/Shader.h"

static const Shader s_shell("EggShell", R"glsl(
uniform vec4 _BaseColor = vec4(0.83, 0.76, 0.62, 1);
uniform vec4 _SpeckleColor = vec4(0.42, 0.3, 0.2, 1);
uniform vec4 _WallColor = vec4(0.9, 0.86, 0.76, 1);
uniform vec4 _InnerColor = vec4(0.78, 0.55, 0.5, 1);
uniform vec4 _ScarColor = vec4(0.46, 0.5, 0.52, 1);
uniform float _Loose = 0; // 1: can be peeled

void Describe(inout Surface s) {
    float wall = s.color.g, inner = s.color.b, scar = s.color.a;
    float pores = Noise(s.local * 18), clouds = Clouds(s.local, 1.4, s.pixelSize);
    float speckles = smoothstep(0.66, 0.78, Clouds(s.local + 40, 0.34, s.pixelSize));

    // Small pieces are a little darker, so that one sees how far the shell is broken.
    vec3 outer = _BaseColor.rgb * (0.82 + 0.3 * clouds) * (1 - 0.25 * s.color.r);
    outer = mix(outer, _SpeckleColor.rgb, speckles * 0.55);
    // A scar is rough and grey, and the fresh shell shows between its ridges.
    float ridges = Clouds(s.local + 9, 0.16, s.pixelSize);
    outer = mix(outer, _ScarColor.rgb * (0.55 + 0.9 * ridges), smoothstep(0.05, 0.7, scar + 0.3 * (ridges - 0.5)));

    s.albedo = mix(mix(outer, _InnerColor.rgb, inner), _WallColor.rgb * (0.75 + 0.3 * pores), wall);
    s.roughness = mix(0.5, 0.85, max(wall, scar));
    float edge = pow(1 - clamp(dot(s.normal, s.toCamera), 0, 1), 3);
    s.emission = _Loose * vec3(1.0, 0.55, 0.2) * (0.10 + 0.35 * edge + 0.35 * wall);
    s.albedo = mix(s.albedo, s.albedo * vec3(1.15, 0.85, 0.6), _Loose);
    Emboss(s, (scar * ridges * 0.05 + pores * 0.002) * (1 - wall) * clamp(1 - s.pixelSize * 20, 0, 1));
}
)glsl");
