#include "engine/ui/controls/Sliding.h"

#include "engine/render/Camera.h"

DESCRIBE_ENUM(SlideDirection, ToRight, ToLeft, ToTop, ToBottom)
COMPONENT_CLASS(Sliding) { FIELDS(direction, handle); }

void Sliding::Span(RectTransform* element, float from, float to) const {
    if (!element) return;
    if (IsReversed()) from = 1 - from, to = 1 - to, std::swap(from, to);
    Vector2 min = element->anchorMin, max = element->anchorMax;
    (IsVertical() ? min.y : min.x) = from, (IsVertical() ? max.y : max.x) = to;
    element->anchorMin = min, element->anchorMax = max;
}

float Sliding::ShareAt(const PointerEvent& event) const {
    RectTransform* track = handle ? handle->Parent() : nullptr;
    if (!track) return 0;
    std::optional<Vector2> place = track->FromScreen(event.position);
    if (!place) return Share();
    Rect r = track->GetRect();
    float size = HandleSize(), length = Max((IsVertical() ? r.height : r.width) * (1 - size), 1e-4f);
    float along = IsVertical() ? place->y - r.y : place->x - r.x;
    float share = (along - (IsVertical() ? r.height : r.width) * size / 2) / length;
    return IsReversed() ? 1 - share : share;
}

void Sliding::OnPointerDown(PointerEvent& event) {
    Selectable::OnPointerDown(event);
    if (event.button != PointerButton::Left || !IsUsable()) return;
    // If grabbed, the handle is held where it was taken; otherwise it moves to the pointer.
    bool onHandle = handle && event.hit.object && event.hit.object->transform.IsUnder(handle->transform);
    _grabbedAt = onHandle ? ShareAt(event) - Share() : 0;
    if (!onHandle) SetShare(Clamp01(ShareAt(event)));
}

void Sliding::OnInitializeDrag(PointerEvent& event) { event.hasDragThreshold = false; }

void Sliding::OnDrag(PointerEvent& event) {
    if (event.button == PointerButton::Left && IsUsable()) SetShare(Clamp01(ShareAt(event) - _grabbedAt));
}

void Sliding::OnMove(MoveEvent& event) {
    Vector2 way = ToVector(event.direction);
    float along = IsVertical() ? way.y : way.x;
    if (along == 0 || !IsUsable()) return Selectable::OnMove(event);
    SetShare(Clamp01(Share() + (IsReversed() ? -along : along) * Step()));
}
