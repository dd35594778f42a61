/*
 * Wraps a short Paint function into a complete shader for interface graphics. The vertex code
 * hands on the point's place, box, border and clip. Describe then works out coverage for one of
 * three kinds of vertex, chosen by `uv.z`: a round box, a picture or a letter. It makes everything
 * outside the clip transparent, and lets Paint have the last word on the colour.
 */
#include "engine/ui/canvas/InterfaceShader.h"

namespace {

// uv[0] holds texture coordinates and the kind of vertex, the others hold the rest of UiVertex and the clip,
// see Canvas::Join.
constexpr const char* VertexCode = R"glsl(
out vec2 place;
out vec4 box, border, clip;
void Move(inout Vertex v) {
    place = inPosition.xy;
    box = inUv[1], border = inUv[2], clip = inUv[3];
}
)glsl";

constexpr const char* Head = R"glsl(
in vec2 place;
in vec4 box, border, clip;
uniform sampler2D _Texture;
)glsl";

// For a box with half size 10 and radius 2, a point at (11, 0) has `away` (3, -8) and so the
// distance 3 + 0 - 2 = 1. The border lies inside the outline. Its colour and the filling's are
// mixed multiplied by their alpha, so that a transparent one doesn't tint the other. At half
// coverage a black letter gets about 0.71 and a white one about 0.38.
constexpr const char* Tail = R"glsl(
// How much of a pixel is inside an outline that is `distance` away.
float Inside(float distance, float pixel) { return clamp(0.5 - distance / pixel, 0, 1); }

void Describe(inout Surface s) {
    vec4 color = s.color, texel = texture(_Texture, s.uv.xy);
    vec2 steps = fwidth(s.uv.xy);
    if (s.uv.z < 0.5) {
        // A box with round corners: how far outside it the point is.
        vec2 away = abs(s.uv.xy) - box.xy + box.z;
        float distance = length(max(away, 0)) + min(max(away.x, away.y), 0) - box.z;
        float pixel = max(max(steps.x, steps.y), 1e-5);
        float inner = box.w > 0 ? Inside(distance + box.w, pixel) : 1;
        float alpha = mix(border.a, color.a, inner);
        color.rgb = mix(border.rgb * border.a, color.rgb * color.a, inner) / max(alpha, 1e-5);
        color.a = alpha * (box.z > 0 ? Inside(distance, pixel) : 1);
    } else if (s.uv.z < 1.5) {
        color *= texel;
    } else {
        // The texture rises by 1/16 per pixel, and is 0.5 on the outline.
        float pixel = max(length(steps) * 0.7071 * float(textureSize(_Texture, 0).x) / 16, 1e-5);
        float inside = clamp((texel.r - 0.5) / pixel + 0.5, 0, 1);
        // Letters are designed for screens that mix encoded colours, which makes dark ones look bolder and
        // light ones thinner.
        float light = sqrt(dot(color.rgb, vec3(0.2, 0.7, 0.1)));
        color.a *= mix(1 - pow(1 - inside, 1.8), pow(inside, 1.4), clamp(light, 0, 1));
    }
    if (any(lessThan(place, clip.xy)) || any(greaterThan(place, clip.zw))) color.a = 0;
    color = Paint(color, s);
    s.emission = color.rgb, s.alpha = color.a;
}
)glsl";

const InterfaceShader s_plain("Interface", "vec4 Paint(vec4 color, Surface s) { return color; }");
}

// Paint stands between the two parts because it may use `_Texture` from Head, and Describe in Tail
// calls it.
InterfaceShader::InterfaceShader(const char* name, const char* paint)
    : Shader(name, (std::string(Head) + paint + Tail).c_str(),
             {.blend = Blend::Transparent, .isLit = false, .isTwoSided = true, .vertexCode = VertexCode}) {}
