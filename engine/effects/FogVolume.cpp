#include "engine/effects/FogVolume.h"

#include "engine/effects/InnerBox.h"
#include "engine/render/Quality.h"
#include "engine/render/Shader.h"

COMPONENT_CLASS(FogVolume) { FIELDS(density, color, glow); }

FogVolume::FogVolume() {
    castShadows = false;
    renderingLayers = FogLayer;
}

const std::shared_ptr<Mesh>& FogVolume::GetMesh() const { return InnerBox(); }

const std::shared_ptr<Mesh>& FogVolume::DrawnMesh() {
    static const auto &simple = *new std::shared_ptr<Material>(std::make_shared<Material>("SimpleFog")),
                      &full = *new std::shared_ptr<Material>(std::make_shared<Material>("Fog"));
    static const ValueName Density("_Density"), BaseColor("_BaseColor"), Glow("_Glow");
    materials = {Quality::Current().fog.octaves > 1 ? full : simple};
    Overrides().Set(Density, density);
    Overrides().Set(BaseColor, color);
    Overrides().Set(Glow, glow);
    return InnerBox();
}

// The density falls with the square of the distance from the middle, so that there is a formula for how much
// of it is in front of what a pixel shows.
#define FOG_CODE                                                                                             \
    R"glsl(
uniform vec4 _BaseColor = vec4(1);
uniform float _Density = 1;
uniform float _Glow = 0;

// How much fog the view passes through, in metres of full density; `middle` is where most of it is, as a
// share of the distance to `s.position`.
float Amount(Surface s, out float middle) {
    vec3 way = s.position - cameraPosition.xyz;
    float metres = length(way), seen = SceneDistance() / dot(way, cameraForward.xyz);
    vec3 from = s.uv.xyz * 2, d = (s.local - s.uv.xyz) * 2;
    float dd = dot(d, d), fd = dot(from, d), inside = 1 - dot(from, from);
    float root = sqrt(max(fd * fd + dd * inside, 0));
    float a = clamp((-fd - root) / dd, 0, seen), b = clamp((-fd + root) / dd, 0, seen);
    middle = (a + b) / 2;
    return max(inside * (b - a) - fd * (b * b - a * a) - dd * (b * b * b - a * a * a) / 3, 0) * metres;
}
)glsl"

static const Shader
    s_simple("SimpleFog", FOG_CODE R"glsl(
void Describe(inout Surface s) {
    float middle;
    s.alpha = _BaseColor.a * s.color.a * (1 - exp(-_Density * Amount(s, middle)));
    s.emission = _BaseColor.rgb * ((skyLight.rgb + groundLight.rgb) * 0.6 + _Glow);
}
)glsl",
             {.blend = Blend::Transparent, .isLit = false, .testsDepth = false, .vertexCode = SeeInside});

// Lamps shine into it, and it drifts.
static const Shader s_full("Fog", FOG_CODE R"glsl(
void Describe(inout Surface s) {
    float middle, amount = Amount(s, middle);
    vec3 way = s.position - cameraPosition.xyz;
    s.position = cameraPosition.xyz + way * middle;
    vec3 drift = vec3(0.05, -0.12, 0.03) * cameraPosition.w;
    float clouds = 0;
    for (int i = 0; i < 3; ++i)
        clouds += Noise((s.position + way * middle * (float(i) - 1) * 0.06) * 2.3 + drift * (float(i) + 1)) / 3;
    clouds = clamp(clouds * 2.4 - 0.4, 0.15, 2);
    s.alpha = _BaseColor.a * s.color.a * (1 - exp(-_Density * amount * clouds));
    s.albedo = _BaseColor.rgb;
    s.emission = _BaseColor.rgb * _Glow;
    s.normal = normalize(s.toCamera + vec3(0, 0.7, 0));
    s.roughness = 1;
}
)glsl",
                           {.blend = Blend::Transparent, .testsDepth = false, .vertexCode = SeeInside});
