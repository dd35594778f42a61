// Each frame a canvas goes through its elements once and notes how each graphic is drawn. Their meshes are
// only joined again if that differs from the last frame.
#include "engine/ui/canvas/Canvas.h"

#include "engine/objects/FrameOrder.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/render/Camera.h"
#include "engine/render/Graphics.h"
#include "engine/render/Overlay.h"
#include "engine/render/Screen.h"
#include "engine/ui/canvas/CanvasGroup.h"

#include <algorithm>

DESCRIBE_ENUM(Canvas::Kind, OnScreen, InWorld, BeforeCamera)

COMPONENT_CLASS(Canvas) {
    FIELDS(kind, order, referenceSize, planeDistance, camera);
    type.Requires<RectTransform>();
}

namespace {
struct PeerCanvases {
    std::vector<Canvas*> active;
    std::shared_ptr<Material> material = std::make_shared<Material>("Interface");
};
PeerLocal<PeerCanvases> s_canvases;
}

Canvas::Canvas() : _mesh(std::make_shared<Mesh>()) {
    _mesh->name = "Interface";
    castShadows = false;
}

void Canvas::OnEnable() {
    s_canvases->active.push_back(this);
    LayoutChanged();
}

void Canvas::OnDisable() {
    std::erase(s_canvases->active, this);
    if (_isRenderer) Renderer::OnDisable();
    _isRenderer = false;
    LayoutChanged();
}

const std::vector<Canvas*>& Canvas::All() { return s_canvases->active; }

Canvas* Canvas::Above(const GameObject& object) {
    for (const Transform* at = &object.transform; at; at = at->Parent())
        if (auto* canvas = at->gameObject.Get<Canvas>(); canvas && canvas->IsEnabled()) return canvas;
    return nullptr;
}

bool Canvas::IsRoot() const { return !transform.Parent() || !Above(transform.Parent()->gameObject); }

// Places

float Canvas::ScaleFactor() const {
    if (kind == InWorld || referenceSize.x <= 0 || referenceSize.y <= 0) return 1;
    Vector2 screen = Screen::Size();
    return Min(screen.x / referenceSize.x, screen.y / referenceSize.y);
}

Camera* Canvas::EventCamera() const { return kind == OnScreen ? nullptr : camera.Get(); }

Vector2 Canvas::PlaceOnScreen(Vector2 pivot) {
    Vector2 screen = Screen::Size();
    float scale = ScaleFactor();
    if (kind == OnScreen) {
        transform.SetPose({screen.x * pivot.x, screen.y * pivot.y, 0}, {});
        transform.SetLocalScale({scale, scale, scale});
    }
    return screen / scale;
}

void Canvas::PlaceBeforeCamera() {
    if (!camera) return;
    Vector2 size = Screen::Size(), pivot = *gameObject.Get<RectTransform>()->pivot;
    Vector3 corner = camera->ViewportToWorld({0, 0, planeDistance}),
            top = camera->ViewportToWorld({0, 1, planeDistance});
    float scale = Distance(corner, top) / size.y * ScaleFactor();
    transform.SetPose(camera->ViewportToWorld({pivot.x, pivot.y, planeDistance}),
                      camera->transform.Rotation());
    transform.SetLocalScale({scale, scale, scale});
}

// The walk

void Canvas::Collect() {
    gameObject.Get<RectTransform>()->BringUpToDate();
    _now.clear();
    Inherited none;
    none.order = 0;
    Collect(transform, none);
    auto inOrder = [](const Drawn& a, const Drawn& b) { return a.order < b.order; };
    if (!std::is_sorted(_now.begin(), _now.end(), inOrder))
        std::stable_sort(_now.begin(), _now.end(), inOrder);
}

void Canvas::Collect(Transform& at, Inherited from) {
    Graphic* graphic = nullptr;
    RectMask* mask = nullptr;
    for (Component* component : at.gameObject.Components()) {
        if (!component->IsEnabled()) continue;
        const Class& type = component->GetClass();
        if (&type == &RectTransform::StaticClass()) continue;
        if (type.Is(Graphic::StaticClass())) {
            graphic = static_cast<Graphic*>(component);
        } else if (&type == &CanvasGroup::StaticClass()) {
            auto& group = static_cast<CanvasGroup&>(*component);
            from.alpha = Clamp01(group.alpha) * (group.ignoresParents ? 1 : from.alpha);
            from.stopsPointers = group.blocksRaycasts && (group.ignoresParents || from.stopsPointers);
        } else if (&type == &RectMask::StaticClass()) {
            mask = static_cast<RectMask*>(component);
        } else if (&type == &StaticClass() && component != this) {
            // Anything lifted above the others, such as a pop-up list, is no longer cut off by masks.
            int order = static_cast<Canvas*>(component)->order;
            from.order += order;
            if (order != 0) from.clip = Inherited().clip;
        }
    }

    if (graphic)
        _now.push_back({graphic, graphic->InstanceId(), graphic->material.get(), from.pose, from.alpha,
                        graphic->_tint, from.clip, 0, from.order, from.stopsPointers});
    if (mask) {
        auto& rect = *at.gameObject.Get<RectTransform>();
        Vector2 min = -(*rect.pivot * rect._size), max = min + rect._size;
        Vector4 box(1e9f, 1e9f, -1e9f, -1e9f);
        for (Vector2 corner : {min, max, Vector2(min.x, max.y), Vector2(max.x, min.y)}) {
            Vector3 p = from.pose.Point({corner.x, corner.y, 0});
            box = {Min(box.x, p.x), Min(box.y, p.y), Max(box.z, p.x), Max(box.w, p.y)};
        }
        from.clip = {Max(from.clip.x, box.x), Max(from.clip.y, box.y), Min(from.clip.z, box.z),
                     Min(from.clip.w, box.w)};
    }

    for (Transform* child : at.Children()) {
        if (!child->gameObject.IsActiveSelf()) continue;
        Inherited next = from;
        Vector3 place = child->LocalPosition();
        if (child->LocalRotation() == Quaternion() && child->LocalScale() == Vector3::One())
            next.pose.columns[3] = Vector4(from.pose.Point(place), 1);
        else
            next.pose = from.pose * Matrix4::Pose(place, child->LocalRotation(), child->LocalScale());
        Collect(*child, next);
    }
}

// Drawing

void Canvas::Refresh() {
    bool isSeenByCameras = kind != OnScreen && IsRoot();
    if (isSeenByCameras != _isRenderer) {
        _isRenderer = isSeenByCameras;
        if (_isRenderer)
            Renderer::OnEnable();
        else
            Renderer::OnDisable();
    }
    if (!IsRoot()) return;
    if (kind == BeforeCamera) PlaceBeforeCamera();

    Collect();
    bool isSeen = !_isRenderer || WasVisible();
    for (Drawn& drawn : _now) {
        drawn.graphic->Refill(drawn.graphic->rect._size);
        drawn.version = drawn.graphic->_version;
        if (isSeen && drawn.alpha * drawn.graphic->color.a > 0)
            drawn.graphic->_seenInFrame = Time::FrameNumber();
    }
    if (_now == _joined) return;
    if (kind == OnScreen && !Graphics::IsOpen()) return; // nobody will ever see it
    _joined.swap(_now);
    Join();
}

void Canvas::Join() {
    Mesh& mesh = *_mesh;
    size_t most = 0;
    for (const Drawn& drawn : _joined) most += drawn.graphic->_mesh.vertices.size();
    auto resize = [&](size_t count) {
        mesh.positions.resize(count), mesh.colors.resize(count);
        for (auto& channel : mesh.uv) channel.resize(count);
    };
    resize(most);
    mesh.indices.clear(), mesh.subMeshes.clear(), materials.clear();
    std::vector<std::shared_ptr<Texture>> textures; // one per part

    uint32_t first = 0, next = 0;
    for (const Drawn& drawn : _joined) {
        const UiMesh& own = drawn.graphic->_mesh;
        if (drawn.alpha * drawn.tint.a <= 0 || own.triangles.empty()) continue;

        // Anything completely outside the clip is left out again.
        first = next;
        Vector3 min(1e9f, 1e9f, 0), max = -min;
        Color tint = drawn.tint * Color(1, 1, 1, drawn.alpha);
        for (const UiVertex& vertex : own.vertices) {
            Vector3 place = drawn.pose.Point({vertex.position.x, vertex.position.y, 0});
            min = Min(min, place), max = Max(max, place);
            Color border = vertex.border * tint;
            mesh.positions[next] = place;
            mesh.colors[next] = vertex.color * tint;
            mesh.uv[0][next] = {vertex.uv.x, vertex.uv.y, float(vertex.kind), 0};
            mesh.uv[1][next] = vertex.box;
            mesh.uv[2][next] = {border.r, border.g, border.b, border.a};
            mesh.uv[3][next] = drawn.clip;
            ++next;
        }
        if (min.x >= drawn.clip.z || min.y >= drawn.clip.w || max.x <= drawn.clip.x ||
            max.y <= drawn.clip.y) {
            next = first;
            continue;
        }

        // Neighbours are joined as long as they share the material and the texture.
        const auto& material = drawn.graphic->material ? drawn.graphic->material : s_canvases->material;
        for (size_t i = 0; i < own.parts.size(); ++i) {
            const auto& texture = own.parts[i].texture;
            size_t begin = own.parts[i].firstIndex,
                   end = i + 1 < own.parts.size() ? own.parts[i + 1].firstIndex : own.triangles.size();
            if (begin == end) continue;
            bool joins = !textures.empty() && materials.back() == material &&
                         (!texture || !textures.back() || textures.back() == texture);
            if (!joins) {
                mesh.subMeshes.push_back({uint32_t(mesh.indices.size()), 0});
                materials.push_back(material);
                textures.push_back(texture);
            } else if (texture) {
                textures.back() = texture;
            }
            for (size_t k = begin; k < end; ++k) mesh.indices.push_back(first + own.triangles[k]);
            mesh.subMeshes.back().indexCount += uint32_t(end - begin);
        }
    }
    resize(next);
    static const ValueName textureName = "_Texture";
    for (size_t i = 0; i < textures.size(); ++i) Overrides(i).Set(textureName, textures[i]);
    mesh.Changed();
}

void Canvas::UpdateAll() {
    std::vector<Canvas*> all = s_canvases->active;
    for (Canvas* canvas : all)
        if (canvas->IsAlive()) canvas->Refresh();
}

void Canvas::DrawOnScreen() {
    if (!Graphics::IsOpen() || !Screen::ShowsInterface()) return;
    std::vector<Canvas*> all;
    for (Canvas* canvas : s_canvases->active)
        if (canvas->kind == OnScreen && canvas->IsRoot() && !canvas->forcedOff) all.push_back(canvas);
    std::stable_sort(all.begin(), all.end(), [](auto* a, auto* b) { return a->order < b->order; });

    std::vector<OverlayPart> parts;
    for (Canvas* canvas : all)
        for (uint32_t i = 0; i < canvas->materials.size(); ++i)
            parts.push_back({canvas->_mesh, i, canvas->materials[i].get(), &canvas->Overrides(i),
                             canvas->transform.LocalToWorld()});
    if (!parts.empty()) DrawOver(*Screen::Picture(), Screen::Size(), parts);
}

// Pointers

std::optional<Ray> Canvas::PointerRay(Vector2 pixel) const {
    if (kind == OnScreen) return Ray{{pixel.x, pixel.y, -10000}, Vector3::Forward()};
    if (!camera) return std::nullopt;
    return camera->ScreenToRay(pixel);
}

void Canvas::Raycast(Vector2 pixel, std::vector<UiHit>& hits) {
    std::optional<Ray> seen = PointerRay(pixel);
    if (!seen) return;
    Ray ray = *seen;
    Collect();
    Matrix4 toCanvas = transform.LocalToWorld().Inverse();
    Vector3 origin = toCanvas.Point(ray.origin), direction = toCanvas.Direction(ray.direction);

    for (size_t i = _now.size(); i-- > 0;) {
        const Drawn& drawn = _now[i];
        if (!drawn.stopsPointers || !drawn.graphic->raycastTarget) continue;
        // Where the ray meets the element's plane.
        Matrix4 toElement = drawn.pose.Inverse();
        Vector3 from = toElement.Point(origin), along = toElement.Direction(direction);
        if (along.z == 0 || from.z / along.z > 0) continue;
        float distance = -from.z / along.z;
        Vector3 local = from + along * distance, place = origin + direction * distance;
        const RectTransform& rect = drawn.graphic->rect;
        Vector2 size = rect._size, min = -(*rect.pivot * size);
        if (!Rect{min.x, min.y, size.x, size.y}.Contains({local.x, local.y})) continue;
        if (place.x < drawn.clip.x || place.y < drawn.clip.y || place.x > drawn.clip.z ||
            place.y > drawn.clip.w)
            continue;
        hits.push_back({drawn.graphic->gameObject, this, ray.At(distance), distance});
    }
}

// Without a device nobody can see it, so elements are only placed when someone asks where they are.
static FrameHook s_update(
    FrameStep::Present, "Interface",
    [] {
        if (Graphics::IsOpen()) Canvas::UpdateAll();
    },
    50);
static FrameHook s_draw(FrameStep::Present, "Interface on the screen", &Canvas::DrawOnScreen, 200);
