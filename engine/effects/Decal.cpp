#include "engine/effects/Decal.h"

#include "engine/effects/InnerBox.h"
#include "engine/render/Shader.h"

COMPONENT_CLASS(Decal) { FIELDS(fade, textureScale, textureOffset); }

const std::shared_ptr<Mesh>& Decal::GetMesh() const { return InnerBox(); }

const std::shared_ptr<Mesh>& Decal::DrawnMesh() {
    static const ValueName Fade("_Fade"), Part("_Part");
    Overrides().Set(Fade, fade);
    Overrides().Set(Part, Vector4(textureScale.x, textureScale.y, textureOffset.x, textureOffset.y));
    return InnerBox();
}

// Without a picture it is a blot with a ragged edge, or `_Cracks` cracks. Texture offsets vary the blot.
static const Shader s_decal("Decal", R"glsl(
uniform vec4 _BaseColor = vec4(0.1, 0.08, 0.07, 0.8);
uniform sampler2D _BaseMap;
uniform float _Roughness = 0.8;
uniform float _Cracks = 0;
uniform float _Fade = 1;
uniform vec4 _Part = vec4(1, 1, 0, 0);

void Describe(inout Surface s) {
    // From the camera through this pixel to what is seen there.
    vec3 way = s.position - cameraPosition.xyz;
    float share = SceneDistance() / dot(way, cameraForward.xyz);
    vec3 at = mix(s.uv.xyz, s.local, share);
    s.position = cameraPosition.xyz + way * share;
    vec3 n = cross(dFdx(s.position), dFdy(s.position));
    s.normal = normalize(n * sign(dot(n, s.toCamera)) + s.toCamera * 1e-9);

    vec4 c = _BaseColor * s.color;
#ifdef HAS_BaseMap
    c *= texture(_BaseMap, (at.xy + 0.5) * _Part.xy + _Part.zw);
#else
    vec2 p = at.xy * 2;
    float r = length(p), seed = dot(_Part.zw, vec2(17, 31));
    float rough = Noise(vec3(p * 9, seed));
    float blot = clamp((1 - r - 0.55 * Noise(vec3(p * 3, seed)) - 0.2 * rough) * 5, 0, 1);
    // Each crack has a slice of the circle, in which it goes outward in a zigzag.
    float slices = max(_Cracks, 1), turn = (atan(p.y, p.x) / 6.2832 + 0.5) * slices;
    float own = Hash(vec3(floor(turn), seed, 3)), zigzag = Noise(vec3(r * 11, floor(turn) * 5, seed));
    float off = abs(fract(turn) - 0.2 - 0.1 * own - 0.6 * zigzag) * 6.2832 / slices * r;
    float crack = clamp((0.03 * (1 - r / (0.45 + 0.55 * own)) - off) * 80, 0, 1);
    float pit = clamp((0.01 + 0.08 * rough - r) * 25, 0, 1);
    c.a *= _Cracks > 0 ? max(crack, pit) : blot;
#endif
    vec3 inside = step(abs(at), vec3(0.5));
    inside.x *= step(0.3, SceneDistance()); // not the brim of one's own hat
    // On surfaces that lead away from it, it would smear.
    float facing = abs(normalize(cross(dFdx(at), dFdy(at)) + 1e-12).z);
    s.albedo = c.rgb, s.roughness = _Roughness;
    s.alpha = c.a * _Fade * inside.x * inside.y * inside.z * smoothstep(0.2, 0.45, facing);
}
)glsl",
                            {.blend = Blend::Transparent, .testsDepth = false, .vertexCode = SeeInside});
