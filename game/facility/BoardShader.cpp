// A whiteboard and what is drawn on it: colour numbers, whose edges are softened here.
#include "engine/render/Shader.h"

static const Shader s_whiteboard("Whiteboard", R"glsl(
uniform sampler2D _DrawTex;
uniform vec4 _Area = vec4(0, 0, 1, 1); // the board's area in the mesh: its corner and its size
uniform vec4 _BoardColor = vec4(0.86, 0.87, 0.84, 1);

const vec3 inks[16] = vec3[16](
    vec3(0), vec3(0.02), vec3(0.6, 0.03, 0.02), vec3(0.02, 0.1, 0.5),
    vec3(0.03, 0.3, 0.06), vec3(0.85, 0.25, 0.02), vec3(0.3, 0.05, 0.35), vec3(0.35, 0.17, 0.06),
    vec3(0.02, 0.4, 0.42), vec3(0.8, 0.2, 0.35), vec3(0.9, 0.6, 0.05), vec3(0.25), vec3(0.3, 0.5, 0.75),
    vec3(0.45, 0.65, 0.2), vec3(0.5, 0.02, 0.1), vec3(0.5));

vec3 ColorAt(ivec2 pixel, ivec2 size) {
    int ink = int(texelFetch(_DrawTex, clamp(pixel, ivec2(0), size - 1), 0).r * 15 + 0.5);
    return ink == 0 ? _BoardColor.rgb : inks[ink];
}

void Describe(inout Surface s) {
    s.roughness = 0.25;
    s.albedo = _BoardColor.rgb;
    if (s.localNormal.z < 0.5) return;
    ivec2 size = textureSize(_DrawTex, 0);
    vec2 place = (s.local.xy - _Area.xy) / _Area.zw;
    vec2 at = vec2(1 - place.x, place.y) * vec2(size);
    ivec2 corner = ivec2(floor(at - 0.5));
    vec2 share = at - 0.5 - vec2(corner);
    s.albedo = mix(mix(ColorAt(corner, size), ColorAt(corner + ivec2(1, 0), size), share.x),
                   mix(ColorAt(corner + ivec2(0, 1), size), ColorAt(corner + 1, size), share.x), share.y);
}
)glsl");
