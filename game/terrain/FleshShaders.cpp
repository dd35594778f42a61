// What the egg's inside is made of. The patterns are fixed in the egg's space and continue through every cut. Fine
// detail is computed in a loop that runs only near the camera, where it shows.
#include "engine/render/Shader.h"

// Flesh on the egg breathes and shudders, controlled by EggVitals, as far as its vertices allow: the w of their texture
// coordinates is how much. Loose pieces have 0 there.
static constexpr const char* Breathe = R"glsl(
uniform vec4 _EggVitalsCentre;
uniform float _EggBreathAmplitude = 0;
uniform float _EggBreathOutward = 0;
uniform vec4 _EggBreathPhases;
uniform vec4 _EggPulses[8];
uniform float _EggPulseAmplitude = 0;
uniform float _EggPulseReach = 3;
uniform float _EggPulseWidth = 1;
uniform float _EggPulseLife = 1;

void Move(inout Vertex v) {
    if (v.uv.w <= 0) return;
    vec3 away = v.position - _EggVitalsCentre.xyz;
    vec3 waves = sin(_EggBreathPhases.xyz + vec3(dot(away, vec3(0.5, 0.3, 0.2)), dot(away, vec3(-0.4, 0.7, 0.5)), dot(away, vec3(0.3, -0.5, 0.9))));
    float swell = _EggBreathAmplitude * (waves.x + waves.y + waves.z) / 3;
    for (int i = 0; i < 8; ++i) {
        if (_EggPulses[i].w < 0) continue;
        float age = _EggPulses[i].w / _EggPulseLife;
        float off = (distance(v.position, _EggPulses[i].xyz) - age * _EggPulseReach) / _EggPulseWidth;
        swell += _EggPulseAmplitude * max(0, 1 - off * off) * (1 - age);
    }
    // This is only visual. Within reach the flesh holds still, or it would swallow items there, and the camera.
    swell *= smoothstep(1.5, 5, distance(v.position, cameraPosition.xyz));
    v.position += mix(v.normal, normalize(away), _EggBreathOutward) * swell * v.uv.w;
}
)glsl";

// Wet tissue: soft clouds, marbled with another colour, with fine hairs visible up close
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
    float fine = Noise(bent * 5.3 + 11), thick = abs(Noise(bent * 1.9 + 7) * 2 - 1), thin = abs(fine * 2 - 1);
    float fibre = (1 - smoothstep(0.02, 0.2 + pixel * 4, thick)) * min(1, 0.25 / (pixel * 4 + 0.05));
    fibre = max(fibre, 0.5 * (1 - smoothstep(0.02, 0.22 + pixel * 10, thin)) * clamp(1 - pixel * 12, 0, 1));
    fibre *= _Fibres;

    float hairs = 0, near = clamp(1.4 - pixel * 110, 0, 1), lumps = near * (fine - 0.5);
    for (int i = int(ceil(near)); i > 0; --i)
        hairs = near * (1 - smoothstep(0, 0.35 + pixel * 20, abs(Noise(bent * 13 + fine * 2) * 2 - 1)));
    s.albedo = mix(_BaseColor.rgb * (0.7 + 0.55 * clouds), _FibreColor.rgb, fibre) * s.color.rgb;
    s.albedo *= 1 - 0.16 * hairs + 0.25 * lumps;
    s.roughness = clamp(_Roughness + 0.35 * fibre - 0.4 * lumps, 0.15, 1);
    float edge = pow(1 - clamp(dot(s.normal, s.toCamera), 0, 1), 2);
    s.emission = _BaseColor.rgb * _Glow * (0.3 + clouds * clouds + edge * 0.6) * (1 - 0.7 * fibre);
    Emboss(s, (clouds * 0.06 + thick * 0.02 + lumps * 0.02 - hairs * 0.003) * _Size * clamp(1 - pixel * 10, 0, 1));
}
)glsl",
                            {.vertexCode = Breathe});

// Pieces with straight edges grown together, each with its own shade: plates with bright seams, or crystals whose faces
// lean every way and catch the light one by one
static const Shader s_pieces("Pieces", R"glsl(
uniform vec4 _BaseColor = vec4(0.1, 0.12, 0.13, 1);
uniform vec4 _SeamColor = vec4(0.6, 0.4, 0.15, 1);
uniform float _Size = 0.34;
uniform float _Seam = 0.1;
uniform float _Lean = 0;
uniform float _Roughness = 0.35;
uniform float _Metalness = 0;
uniform float _Glow = 0;

void Describe(inout Surface s) {
    // The nearest two of the points scattered in space: a seam runs between them.
    vec3 p = s.local / _Size, cell = floor(p), own = vec3(0);
    float first = 9, second = 9;
    for (int i = 0; i < 27; ++i) {
        vec3 at = cell + vec3(i % 3, i / 3 % 3, i / 9) - 1;
        vec3 point = at + 0.15 + 0.7 * vec3(Hash(at), Hash(at + 7.3), Hash(at + 13.7));
        float d = distance(p, point);
        if (d < first) second = first, first = d, own = at;
        else second = min(second, d);
    }
    float shade = Hash(own + 3.1), pixel = s.pixelSize / _Size;
    float seam = 1 - smoothstep(_Seam * 0.4, _Seam + pixel * 2, second - first);
    s.normal = normalize(s.normal + (vec3(shade, Hash(own + 5.1), Hash(own + 9.7)) - 0.5) * _Lean);
    s.albedo = mix(_BaseColor.rgb * (0.6 + 0.8 * shade), _SeamColor.rgb, seam) * s.color.rgb;
    s.roughness = _Roughness + 0.25 * shade;
    s.metalness = _Metalness;
    float facing = clamp(dot(s.normal, s.toCamera), 0, 1);
    s.emission = s.albedo * _Glow * (0.2 + shade * facing * facing);
    Emboss(s, min(second - first, 0.3) * 0.12 * _Size * clamp(1 - pixel * 8, 0, 1));
}
)glsl",
                             {.vertexCode = Breathe});

// Chalk that grew in layers around a core, like a pearl
static const Shader s_nodule("Nodule", R"glsl(
uniform vec4 _BaseColor = vec4(0.9, 0.85, 0.7, 1);
uniform vec4 _RingColor = vec4(0.5, 0.4, 0.25, 1);
uniform float _Size = 0.5;
uniform float _Rings = 9;
uniform float _Roughness = 0.8;

void Describe(inout Surface s) {
    vec3 p = s.local / _Size;
    float pixel = s.pixelSize / _Size, growth = Noise(p) + 0.25 * Noise(p * 2.7 + 3) + 0.05 * Noise(p * 9 + 8);
    float wave = abs(fract(growth * _Rings) * 2 - 1);
    float ring = mix(smoothstep(0.55, 0.95, wave), 0.3, clamp(pixel * _Rings * 3, 0, 1));
    float clouds = Noise(p * 1.7 + 21), grains = mix(Noise(p * 22), 0.5, clamp(pixel * 40, 0, 1));
    s.albedo = mix(_BaseColor.rgb, _RingColor.rgb, ring * (0.35 + 0.4 * clouds)) * s.color.rgb;
    s.albedo *= 0.65 + 0.45 * clouds + 0.2 * grains;
    s.roughness = _Roughness;
    Emboss(s, (grains * 0.004 - ring * 0.014) * _Size * clamp(1 - pixel * 10, 0, 1));
}
)glsl",
                             {.vertexCode = Breathe});
