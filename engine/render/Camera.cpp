#include "engine/render/Camera.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/Drawing.h"
#include "engine/render/Graphics.h"
#include "engine/render/RenderWorld.h"
#include "engine/render/Screen.h"
#include "engine/render/Texture.h"

#include <algorithm>

COMPONENT_CLASS(Camera) {
    FIELDS(fieldOfView, nearPlane, farPlane, orthographicSize, background, keepsBackground, order, layers,
           renderingLayers, drawsShadows, drawsPostProcessing, sharesMoods, isAntiAliased, drawsFog,
           drawsOutlines);
}
COMPONENT_CLASS(Viewpoint) { FIELDS(fieldOfView); }

namespace {
struct PlayerCamera {
    Ref<Camera> camera;
};
PeerLocal<PlayerCamera> s_player;
}

void Camera::OnEnable() { RenderWorld::Current().cameras.push_back(this); }
void Camera::OnDisable() { std::erase(RenderWorld::Current().cameras, this); }

Camera* Camera::Main() {
    for (Camera* camera : RenderWorld::Current().cameras)
        if (camera->gameObject.tag == "MainCamera") return camera;
    return nullptr;
}
Camera* Camera::PlayerView() { return s_player->camera.Get(); }
void Camera::SetPlayerView(Camera* camera) { s_player->camera = camera; }

Vector2 Camera::PixelSize() const {
    if (target) return {float(target->Width()), float(target->Height())};
    return Screen::Size();
}

View Camera::GetView(Vector2 pixelSize) const {
    float aspect = pixelSize.x / pixelSize.y, height = orthographicSize, width = height * aspect;
    Matrix4 projection = height > 0
                             ? Matrix4::Orthographic(-width, width, -height, height, nearPlane, farPlane)
                             : Matrix4::Perspective(fieldOfView, aspect, nearPlane, farPlane);
    View view(transform.Position(), transform.Rotation(), projection, nearPlane, farPlane);
    if (height <= 0) view.pixelSize = 2 / (projection.columns[1].y * pixelSize.y);
    return view;
}

Vector3 Camera::WorldToViewport(Vector3 point) const {
    View view = GetView();
    Vector3 seen = view.toView.Point(point);
    Vector4 clip = view.projection * Vector4(seen, 1);
    float w = std::abs(clip.w) < 1e-6f ? 1e-6f : clip.w;
    return {clip.x / w * 0.5f + 0.5f, clip.y / w * 0.5f + 0.5f, seen.z};
}

Vector3 Camera::WorldToScreen(Vector3 point) const {
    Vector2 size = PixelSize();
    return WorldToViewport(point) * Vector3(size.x, size.y, 1);
}

Vector3 Camera::ViewportToWorld(Vector3 point) const {
    Matrix4 projection = GetView().projection;
    float w = orthographicSize > 0 ? 1 : point.z;
    Vector3 seen((point.x * 2 - 1) * w / projection.columns[0].x,
                 (point.y * 2 - 1) * w / projection.columns[1].y, point.z);
    return transform.Position() + transform.Rotation() * seen;
}

Ray Camera::ViewportToRay(Vector2 point) const {
    Vector3 start = ViewportToWorld({point.x, point.y, nearPlane});
    return {start, (ViewportToWorld({point.x, point.y, nearPlane + 1}) - start).Normalized()};
}

Ray Camera::ScreenToRay(Vector2 pixel) const {
    Vector2 size = PixelSize();
    return ViewportToRay({pixel.x / size.x, pixel.y / size.y});
}

bool Camera::Render(RenderTexture& texture) {
    if (!Graphics::IsOpen()) return false;
    RenderWorld::Current().Refresh();
    DrawCamera(*this, texture);
    return true;
}
