// Draws the things' shapes into a mask, and from that a line round them into the picture.
#include "engine/effects/Outline.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/Camera.h"
#include "engine/render/Painter.h"
#include "engine/render/Renderer.h"
#include "engine/render/Texture.h"

#include <algorithm>

namespace {

// The visible part of a thing, with some tolerance: the depth that it is compared with has fewer samples.
// The mask's faintest step marks what is behind something that stands apart from it, such as a tool in the
// player's hand: no line runs round that. Close to the eyes, smaller gaps are enough.
const Shader s_shape("OutlineShape", R"glsl(
void Describe(inout Surface s) {
    float distance = dot(s.position - cameraPosition.xyz, cameraForward.xyz), seen = SceneDistance();
    bool shows = distance <= seen * 1.01 + 0.01;
    if (!shows && distance < min(seen + 0.3, seen * 1.15)) discard;
    s.emission = vec3(shows ? 1 : 0.004);
}
)glsl",
                     {.blend = Blend::Additive, .isLit = false, .isTwoSided = true});

const Shader s_line("Outline", R"glsl(
uniform sampler2D _Mask;
uniform vec4 _BaseColor = vec4(1);
uniform float _Thickness = 2;

void Describe(inout Surface s) {
    vec2 pixel = _Thickness / vec2(textureSize(_Mask, 0));
    float near = 0;
    for (int i = 0; i < 12; ++i) {
        float angle = float(i) * 0.5236;
        near = max(near, textureLod(_Mask, s.uv.xy + vec2(cos(angle), sin(angle)) * pixel, 0).r);
    }
    s.emission = _BaseColor.rgb;
    s.alpha = textureLod(_Mask, s.uv.xy, 0).r > 0 ? 0 : _BaseColor.a * near;
}
)glsl",
                    {.blend = Blend::Transparent, .isLit = false});

struct Mask {
    std::shared_ptr<RenderTexture> texture;
};
PeerLocal<Mask> s_mask;

// The part of the picture that a box covers, with a margin.
Rect Cover(const View& view, const Bounds& box, Vector2 size, float margin) {
    Vector2 low = size, high;
    for (int i = 0; i < 8; ++i) {
        Vector3 corner(i & 1 ? box.max.x : box.min.x, i & 2 ? box.max.y : box.min.y,
                       i & 4 ? box.max.z : box.min.z);
        Vector4 clip = view.toClip * Vector4(corner, 1);
        if (clip.w <= 0.01f) return {0, 0, size.x, size.y}; // it reaches behind the camera
        Vector2 at((clip.x / clip.w * 0.5f + 0.5f) * size.x, (clip.y / clip.w * 0.5f + 0.5f) * size.y);
        low = {Min(low.x, at.x), Min(low.y, at.y)}, high = {Max(high.x, at.x), Max(high.y, at.y)};
    }
    low = {Max(low.x - margin, 0), Max(low.y - margin, 0)};
    high = {Min(high.x + margin, size.x), Min(high.y + margin, size.y)};
    return {low.x, low.y, Max(high.x - low.x, 0), Max(high.y - low.y, 0)};
}
}

void DrawOutline(const Camera& camera, Painter& picture, std::span<Renderer* const> renderers, Color color,
                 float thickness) {
    if (!camera.drawsOutlines) return;
    std::vector<Renderer*> shown;
    std::optional<Bounds> bounds;
    for (Renderer* renderer : renderers) {
        if (!renderer || !renderer->IsActive() || renderer->forcedOff || !renderer->GetMesh()) continue;
        shown.push_back(renderer);
        Bounds box = renderer->WorldBounds();
        bounds ? bounds->Encapsulate(box) : void(bounds = box);
    }
    Vector2 size(float(picture.Width()), float(picture.Height()));
    View view = camera.GetView(size);
    if (!bounds || !view.Sees(*bounds)) return;

    std::shared_ptr<RenderTexture>& mask = s_mask->texture;
    if (!mask || mask->width != picture.Width() || mask->height != picture.Height()) {
        mask = std::make_shared<RenderTexture>(picture.Width(), picture.Height(), RenderTexture::Mask8);
        mask->repeats = false;
    }
    static const Material &shape = *new Material("OutlineShape"), &line = *new Material("Outline");
    {
        Painter painter(*mask);
        painter.Clear();
        painter.LookThrough(camera);
        for (Renderer* renderer : shown) painter.Draw(*renderer, &shape);
    }
    MaterialValues values;
    values.Set("_Mask", std::shared_ptr<Texture>(mask));
    values.Set("_BaseColor", color);
    values.Set("_Thickness", thickness);
    picture.Clip(Cover(view, *bounds, size, thickness + 1));
    picture.Fill(line, &values);
    picture.Clip({});
}
