#include "engine/ui/controls/ScrollView.h"

#include "engine/objects/Time.h"

COMPONENT_CLASS(ScrollView) {
    FIELDS(content, viewport, horizontal, vertical, horizontalBar, verticalBar, wheelStep);
    type.Requires<RectTransform>();
    type.order = 100; // after anything that moves the content
}

void ScrollView::OnEnable() {
    for (bool across : {true, false}) {
        Scrollbar* bar = (across ? horizontalBar : verticalBar).Get();
        if (!bar) continue;
        bar->changed.Remove(this);
        bar->changed.Add(this, [this, across](float value) {
            Vector2 position = Position();
            (across ? position.x : position.y) = value;
            SetPosition(position);
        });
    }
}

const RectTransform& ScrollView::Window() const {
    return viewport ? *viewport : *gameObject.Get<RectTransform>();
}

Vector2 ScrollView::Room() const {
    if (!content) return {};
    Vector2 room = content->Size() - Window().Size();
    return {Max(room.x, 0), Max(room.y, 0)};
}

// How far the content's corner is from the window's; left and up are positive.
static Vector2 Offset(const RectTransform& content, const RectTransform& window) {
    Rect inner = content.GetRect(), outer = window.GetRect();
    Vector3 place = content.transform.LocalPosition();
    return {outer.x - (place.x + inner.x), place.y + inner.y + inner.height - (outer.y + outer.height)};
}

Vector2 ScrollView::Position() const {
    Vector2 room = Room();
    if (!content) return {0, 1};
    Vector2 offset = Offset(*content, Window());
    return {room.x > 0 ? Clamp01(offset.x / room.x) : 0, room.y > 0 ? 1 - Clamp01(offset.y / room.y) : 1};
}

void ScrollView::SetPosition(Vector2 position) {
    if (!content) return;
    Vector2 room = Room(), offset = Offset(*content, Window());
    MoveBy({offset.x - Clamp01(position.x) * room.x, (1 - Clamp01(position.y)) * room.y - offset.y});
    velocity = {};
}

// Never beyond the content's ends.
void ScrollView::MoveBy(Vector2 way) {
    Vector2 room = Room(), offset = Offset(*content, Window());
    Vector2 wanted(horizontal ? Clamp(offset.x - way.x, 0.0f, room.x) : offset.x,
                   vertical ? Clamp(offset.y + way.y, 0.0f, room.y) : offset.y);
    Vector2 step(offset.x - wanted.x, wanted.y - offset.y);
    if (step != Vector2()) content->SetAnchoredPosition(content->AnchoredPosition() + step);
}

void ScrollView::OnInitializeDrag(PointerEvent&) { velocity = {}; }

void ScrollView::OnDrag(PointerEvent& event) {
    if (event.button != PointerButton::Left || !content) return;
    const RectTransform& window = Window();
    auto now = window.FromScreen(event.position), last = window.FromScreen(event.position - event.delta);
    if (!now || !last) return;
    _isDragged = true;
    _dragged += *now - *last;
    MoveBy(*now - *last);
}

void ScrollView::OnEndDrag(PointerEvent&) { _isDragged = false; }

void ScrollView::OnScroll(PointerEvent& event) {
    if (!content) return;
    velocity = {};
    Vector2 way = Vector2(-event.scroll.x, -event.scroll.y) * wheelStep;
    if (!vertical && way.x == 0) way = {-way.y, 0}; // an ordinary wheel scrolls horizontal views too
    MoveBy(way);
}

void ScrollView::LateUpdate() {
    if (!content) return;
    float step = Time::UnscaledDelta();
    if (_isDragged) {
        if (step > 0) velocity = Lerp(velocity, _dragged / step, Min(step * 10, 1));
        _dragged = {};
    } else if (velocity != Vector2()) {
        velocity *= Pow(0.135f, step);
        if (velocity.SqrLength() < 1) velocity = {};
        MoveBy(velocity * step);
    }
    MoveBy({}); // the content can have become shorter

    Vector2 position = Position(), window = Window().Size(), whole = content->Size();
    for (bool across : {true, false}) {
        Scrollbar* bar = (across ? horizontalBar : verticalBar).Get();
        if (!bar) continue;
        float size = across ? window.x / Max(whole.x, 1) : window.y / Max(whole.y, 1);
        bar->gameObject.SetActive(size < 0.9999f);
        bar->Show(across ? position.x : position.y, size);
    }
}
