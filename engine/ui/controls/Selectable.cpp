#include "engine/ui/controls/Selectable.h"

#include "engine/objects/Time.h"
#include "engine/ui/canvas/CanvasGroup.h"
#include "engine/ui/controls/ScrollView.h"

#include <algorithm>

DESCRIBE_ENUM(Selectable::Transition, None, ColorTint)
DESCRIBE_ENUM(Selectable::Navigation, Nowhere, Horizontal, Vertical, Automatic)
DESCRIBE_RECORD(Selectable::Tints, normal, highlighted, pressed, selected, disabled, fadeDuration)

COMPONENT_CLASS(Selectable) {
    FIELDS(transition, targetGraphic, tints, navigation, left, above, right, below);
    PRIVATE_FIELDS(interactable);
    type.Requires<RectTransform>();
}

namespace {
struct PeerSelectables {
    std::vector<Selectable*> active;
};
PeerLocal<PeerSelectables> s_selectables;

Rect WorldRect(const RectTransform& rect) {
    Vector3 corners[4];
    rect.WorldCorners(corners);
    return {corners[0].x, corners[0].y, corners[2].x - corners[0].x, corners[2].y - corners[0].y};
}

// The canvas whose controls are neighbours: an open list is separate from the rest.
Canvas* Layer(const RectTransform& rect) {
    Canvas* canvas = rect.GetCanvas();
    while (canvas && canvas->order == 0 && !canvas->IsRoot())
        canvas = Canvas::Above(canvas->transform.Parent()->gameObject);
    return canvas;
}

// The list that a control is in, unless the other one is in it, too.
const ScrollView* ListAround(const Selectable& control, const Selectable& other) {
    const auto* list = control.gameObject.GetInParents<ScrollView>();
    return list && !other.transform.IsUnder(list->transform) ? list : nullptr;
}
}

Selectable::Selectable() : rect(*gameObject.Get<RectTransform>()) {}

const std::vector<Selectable*>& Selectable::All() { return s_selectables->active; }

void Selectable::OnEnable() {
    s_selectables->active.push_back(this);
    _isTinted = false;
}

void Selectable::OnDisable() {
    std::erase(s_selectables->active, this);
    _isUnderPointer = _isPressed = false;
    if (EventSystem* system = EventSystem::Current(); system && IsSelected()) system->Select(nullptr);
    if (Graphic* target = Target()) target->SetTint({});
}

void Selectable::SetInteractable(bool interactable) {
    _interactable = interactable;
    if (!interactable && IsSelected()) EventSystem::Current()->Select(nullptr);
}

bool Selectable::IsUsable() const {
    if (!_interactable || !IsActive() || !CanvasGroup::AllowUse(gameObject)) return false;
    const Canvas* canvas = rect.RootCanvas();
    return !canvas || !canvas->forcedOff;
}

bool Selectable::IsSelected() const {
    EventSystem* system = EventSystem::Current();
    return system && system->Selected() == &gameObject;
}

void Selectable::Select() {
    if (EventSystem* system = EventSystem::Current()) system->Select(&gameObject);
}

// Events

void Selectable::OnPointerEnter(PointerEvent&) { _isUnderPointer = true; }
void Selectable::OnPointerExit(PointerEvent&) { _isUnderPointer = false; }

void Selectable::OnPointerDown(PointerEvent& event) {
    if (event.button != PointerButton::Left || !IsUsable()) return;
    _isPressed = true;
    if (navigation != Nowhere) Select();
}

void Selectable::OnPointerUp(PointerEvent& event) {
    if (event.button == PointerButton::Left) _isPressed = false;
}

void Selectable::OnMove(MoveEvent& event) {
    Selectable* next = Find(event.direction);
    if (!next) return;
    next->_cameFrom = *this, next->_wayBack = -ToVector(event.direction);
    next->Select();
}

void Selectable::ShowPress() { _pressShownUntil = Time::Unscaled() + 0.1; }

// Neighbours

// The nearest control ahead; being off to the side counts as extra distance, except on the way back.
Selectable* Selectable::Find(MoveDirection direction) const {
    const Ref<Selectable> named[] = {left, above, right, below};
    if (Selectable* next = named[int(direction)].Get(); next && next->IsUsable()) return next;
    Vector2 ahead = ToVector(direction);
    if (navigation == (ahead.y == 0 ? Vertical : Horizontal)) return nullptr;

    Rect own = WorldRect(rect);
    Canvas* layer = Layer(rect);
    Selectable* nearest = nullptr;
    float least = 1e30f;
    for (Selectable* other : All()) {
        if (other == this || other->navigation == Nowhere || !other->IsUsable()) continue;
        if (Layer(other->rect) != layer) continue;
        Rect r = WorldRect(other->rect);
        const ScrollView* list = ListAround(*other, *this);
        if (list && !WorldRect(list->Window()).Contains(r.Center())) continue; // scrolled out of sight
        Vector2 way = r.Center() - own.Center();
        if (Dot(way, ahead) <= 1e-4f) continue;
        // The gaps between the two, in each direction.
        Vector2 gap(Max(Abs(way.x) - (r.width + own.width) / 2, 0),
                    Max(Abs(way.y) - (r.height + own.height) / 2, 0));
        float along = Abs(Dot(gap, ahead)), across = gap.x + gap.y - along;
        if (along == 0 && across > 0) continue; // beside it, not ahead
        if (list && ahead.x == 0) across = 0;   // a row is as wide as its list
        bool isWayBack = ahead == _wayBack && _cameFrom == other;
        float cost = along + (isWayBack ? 0 : 3 * across + 0.1f * way.Length());
        if (cost < least) least = cost, nearest = other;
    }
    return nearest;
}

// Tints

Graphic* Selectable::Target() const {
    return targetGraphic ? targetGraphic.Get() : gameObject.Get<Graphic>();
}

Color Selectable::WantedTint() const {
    if (!IsUsable()) return tints.disabled;
    if (_isPressed || Time::Unscaled() < _pressShownUntil) return tints.pressed;
    if (IsSelected()) return tints.selected;
    return _isUnderPointer ? tints.highlighted : tints.normal;
}

void Selectable::Update() {
    // Even if a parent group is what makes it unusable.
    if (IsSelected() && !IsUsable()) EventSystem::Current()->Select(nullptr);
    Graphic* target = transition == ColorTint ? Target() : nullptr;
    if (!target || (_isTinted && !target->IsSeen())) return; // nobody sees it change

    Color wanted = WantedTint();
    if (!_isTinted) {
        _isTinted = true;
        _from = _to = wanted;
        return target->SetTint(wanted);
    }
    double now = Time::Unscaled();
    if (!(wanted == _to)) _from = target->Tint(), _to = wanted, _fadeStart = now;
    if (target->Tint() == _to) return;
    target->SetTint(Lerp(_from, _to, float((now - _fadeStart) / Max(tints.fadeDuration, 1e-4f))));
}
