// A whole tree of elements is laid out at once, from the top down, and again when anything at all has changed
// since. Finding out what a change affects would cost more than placing a few hundred elements.
#include "engine/ui/layout/RectTransform.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/World.h"
#include "engine/render/Camera.h"
#include "engine/render/Screen.h"
#include "engine/ui/canvas/Canvas.h"
#include "engine/ui/layout/LayoutGroup.h"

COMPONENT_CLASS(RectTransform) {
    FIELDS(anchorMin, anchorMax, pivot, size);
    PRIVATE_FIELDS(position);
}

namespace {

struct Changes {
    uint64_t count = 1;
};
PeerLocal<Changes> s_changes;

template <class T>
T* ActivePart(const RectTransform& element) {
    T* part = element.gameObject.Get<T>();
    return part && part->IsEnabled() ? part : nullptr;
}
}

void LayoutChanged() { ++s_changes->count; }

// The tree

RectTransform* RectTransform::Parent() const {
    Transform* parent = transform.Parent();
    return parent ? parent->gameObject.Get<RectTransform>() : nullptr;
}

Canvas* RectTransform::GetCanvas() const { return Canvas::Above(gameObject); }

Canvas* RectTransform::RootCanvas() const {
    Canvas* root = GetCanvas();
    while (root) {
        Transform* parent = root->transform.Parent();
        Canvas* above = parent ? Canvas::Above(parent->gameObject) : nullptr;
        if (!above) break;
        root = above;
    }
    return root;
}

// Reading and writing

RectTransform::State RectTransform::Now() {
    return {s_changes->count, World::Current().treeChanges, Screen::Size()};
}

void RectTransform::BringUpToDate() const {
    auto* root = const_cast<RectTransform*>(this);
    while (RectTransform* parent = root->Parent()) root = parent;
    State now = Now();
    if (root->_laidOut == now) return;
    root->_laidOut = now;
    root->LayOutTree();
}

Rect RectTransform::GetRect() const {
    BringUpToDate();
    return {-pivot->x * _size.x, -pivot->y * _size.y, _size.x, _size.y};
}

void RectTransform::WorldCorners(Vector3 corners[4]) const {
    Rect r = GetRect();
    corners[0] = transform.ToWorldPoint({r.x, r.y, 0});
    corners[1] = transform.ToWorldPoint({r.x, r.y + r.height, 0});
    corners[2] = transform.ToWorldPoint({r.x + r.width, r.y + r.height, 0});
    corners[3] = transform.ToWorldPoint({r.x + r.width, r.y, 0});
}

std::optional<Vector2> RectTransform::FromScreen(Vector2 pixel) const {
    BringUpToDate();
    Canvas* canvas = RootCanvas();
    if (!canvas) return std::nullopt;
    std::optional<Ray> ray = canvas->PointerRay(pixel);
    if (!ray) return std::nullopt;
    Matrix4 toLocal = transform.LocalToWorld().Inverse();
    Vector3 origin = toLocal.Point(ray->origin), direction = toLocal.Direction(ray->direction);
    if (direction.z == 0 || origin.z / direction.z > 0) return std::nullopt;
    Vector3 point = origin - direction * (origin.z / direction.z);
    return Vector2(point.x, point.y);
}

Vector2 RectTransform::ToScreen(Vector3 worldPoint) const {
    Canvas* canvas = RootCanvas();
    if (Camera* camera = canvas ? canvas->EventCamera() : nullptr)
        worldPoint = camera->WorldToScreen(worldPoint);
    return {worldPoint.x, worldPoint.y};
}

Vector2 RectTransform::AnchoredPosition() const {
    BringUpToDate();
    Vector3 place = transform.LocalPosition();
    return Vector2(place.x, place.y) - _reference;
}

void RectTransform::SetAnchoredPosition(Vector2 position) {
    if (_isGrouped) BringUpToDate();
    _position = position;
    if (!_isPlaced) return LayoutChanged();
    // No other element's place depends on it, so nothing needs to be laid out again.
    Vector2 place = _reference + position;
    if (!_isGrouped) _place = place;
    transform.SetLocalPosition({place.x, place.y, transform.LocalPosition().z});
}

void RectTransform::SetSize(Vector2 whole) {
    RectTransform* parent = Parent();
    Vector2 between = parent ? (*anchorMax - *anchorMin) * parent->Size() : Vector2();
    size = whole - between;
}

// Placing

void RectTransform::LayOutTree() {
    if (Canvas* canvas = gameObject.Get<Canvas>(); canvas && canvas->kind != Canvas::InWorld)
        _size = canvas->PlaceOnScreen(pivot);
    else
        _size = size;
    LayOutChildren();
}

void RectTransform::LayOutChildren() {
    auto* group = ActivePart<LayoutGroup>(*this);
    if (group) group->Place(_size);
    for (Transform* child : transform.Children()) {
        auto* element = child->gameObject.Get<RectTransform>();
        if (!element) continue;
        if (!group || !group->Places(*element)) element->PlaceByAnchors(_size, pivot);
        element->LayOutChildren();
    }
}

void RectTransform::PlaceByAnchors(Vector2 parentSize, Vector2 parentPivot) {
    Vector2 min = *anchorMin, max = *anchorMax, whole = (max - min) * parentSize + *size;
    if (auto* fitter = ActivePart<ContentFitter>(*this)) {
        Vector2 wanted = ::PreferredSize(*this, fitter->fitsWidth ? 1e9f : whole.x);
        if (fitter->fitsWidth) whole.x = wanted.x;
        if (fitter->fitsHeight) whole.y = wanted.y;
    }
    Vector2 reference = (min + (max - min) * *pivot - parentPivot) * parentSize;
    AdoptMove(transform.Parent() == _parent ? _reference : reference);
    _reference = reference;
    _isGrouped = false;
    Put(reference + _position, whole);
}

// Code can also move the transform itself; the element then stays where it was put.
void RectTransform::AdoptMove(Vector2 reference) {
    Vector3 now = transform.LocalPosition();
    if (_isPlaced && Vector2(now.x, now.y) != _place) _position = Vector2(now.x, now.y) - reference;
    _place = {now.x, now.y};
}

void RectTransform::Put(Vector2 place, Vector2 whole) {
    _place = place, _size = whole;
    _parent = transform.Parent();
    _isPlaced = true;
    transform.SetLocalPosition({place.x, place.y, transform.LocalPosition().z});
}

Vector2 PreferredSize(const RectTransform& element, float width) {
    RectTransform::Preferred& known = element._preferred;
    const RectTransform::State now = RectTransform::Now();
    const float asked = width;
    if (known.state == now && known.width == asked) return known.size;
    auto* own = ActivePart<LayoutElement>(element);
    if (own && own->preferredWidth >= 0) width = own->preferredWidth;
    Vector2 wanted = element.size;
    if (own && own->preferredWidth >= 0 && own->preferredHeight >= 0) {
        wanted = {own->preferredWidth, own->preferredHeight};
    } else {
        for (Component* component : element.gameObject.Components())
            if (auto* content = component->IsEnabled() ? dynamic_cast<SizedContent*>(component) : nullptr) {
                wanted = content->PreferredSize(width);
                break;
            }
        if (own && own->preferredWidth >= 0) wanted.x = own->preferredWidth;
        if (own && own->preferredHeight >= 0) wanted.y = own->preferredHeight;
    }
    known = {now, asked, wanted};
    return wanted;
}
