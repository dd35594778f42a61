#include "game/menus/PickaxeCursor.h"

#include "engine/input/Input.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/ui/controls/Dropdown.h"
#include "engine/ui/controls/InputField.h"
#include "engine/ui/controls/ScrollView.h"
#include "engine/ui/controls/Slider.h"
#include "engine/ui/events/InputModule.h"
#include "game/input/ActiveInput.h"
#include "game/menus/MenuPanelNavigation.h"
#include "game/menus/UIParticleBurst.h"

COMPONENT_CLASS(PickaxeCursor) {
    PRIVATE_FIELDS(pickaxe, tip, restAngle, windupAngle, strikeAngle, holdAngle, sparks, strikeSound);
}

// The fraction of the way that it moves in this frame.
static float FollowShare() {
    constexpr float Sharpness = 25;
    return Approach(Sharpness, Time::UnscaledDelta());
}

void PickaxeCursor::Awake() {
    ActiveInput::Changed().Add(this, [this] { _navigating |= ActiveInput::UsingGamepad(); });
}

void PickaxeCursor::OnEnable() {
    _navigating = ActiveInput::UsingGamepad();
    Turn(0, 0, Ease::Linear);
}

void PickaxeCursor::OnDisable() {
    _holding = false;
    if (EventSystem* events = EventSystem::Current()) events->Select(nullptr);
}

void PickaxeCursor::LateUpdate() {
    constexpr float MouseTakeover = 2; // pixels in a frame; less is just a shaking table
    EventSystem* events = EventSystem::Current();
    const InputModule* module = events ? events->Module() : nullptr;
    const InputDevice* mouse = Input::Current().Latest("Mouse");
    if (module && module->move->WasPressed()) _navigating = true;
    if (mouse) {
        bool clicks = mouse->Find("leftButton")->WasPressed();
        if (clicks) MenuPanelNavigation::SpendFirsts();
        if (clicks || mouse->Find("delta")->Vector().Length() > MouseTakeover) _navigating = false;
    }

    // While locked, the mouse points at nothing.
    Input::Current().cursorVisible = false;
    Input::Current().cursorLock = _navigating ? CursorLock::Locked : CursorLock::None;
    if (_navigating && module) {
        FollowSelection();
        if (events->Navigates() && module->submit->WasPressed()) Swing();
    } else if (mouse) {
        FollowMouse(*mouse);
    }
}

// Movement

void PickaxeCursor::MoveTo(Vector2 pixel, float share) {
    Vector3 now = transform.Position();
    Vector2 place = Lerp(Vector2(now.x, now.y), pixel, share);
    transform.SetPosition({place.x, place.y, now.z});
}

void PickaxeCursor::FollowMouse(const InputDevice& mouse) {
    EventSystem* events = EventSystem::Current();
    if (events && events->Selected() && !events->Selected()->Get<InputField>()) events->Select(nullptr);
    Vector2 pixel = mouse.Find("position")->Vector();
    MoveTo(pixel, 1);

    const InputControl& button = *mouse.Find("leftButton");
    if (_holding && !button.IsHeld()) Hold(false);
    if (!button.WasPressed()) return;
    std::vector<UiHit> hits;
    if (events) events->RaycastAll(pixel, hits);
    if (!hits.empty() && FindHandler<DragHandler>(hits[0].object.Get()))
        Hold(true);
    else
        Swing();
}

void PickaxeCursor::FollowSelection() {
    if (_holding) Hold(false);
    EventSystem& events = *EventSystem::Current();
    if (!events.Selected()) {
        if (!events.Navigates()) return;
        Vector3 here = transform.Position();
        const Dropdown* list = Dropdown::FindOpen(); // the mouse has opened it, and it covers other controls
        Selectable* next = list ? list->ChosenRow() : MenuPanelNavigation::TakeUnusedFirst();
        if (!next) next = Nearest({here.x, here.y});
        if (next) next->Select();
        if (!events.Selected()) return; // there is none, or it is just being destroyed
    }
    auto* control = events.Selected()->Get<RectTransform>();
    if (!control) return;
    KeepInView(*control);
    const auto* slider = events.Selected()->Get<Slider>();
    const RectTransform& aim = slider && slider->handle ? *slider->handle : *control;
    Vector2 middle = aim.GetRect().Center();
    MoveTo(aim.ToScreen(aim.transform.ToWorldPoint({middle.x, middle.y, 0})), FollowShare());
}

Selectable* PickaxeCursor::Nearest(Vector2 pixel) {
    Selectable* nearest = nullptr;
    float best = 0;
    for (Selectable* control : Selectable::All()) {
        const Canvas* canvas = control->rect.RootCanvas();
        if (!canvas || canvas->kind == Canvas::InWorld || !control->IsUsable() ||
            control->navigation == Selectable::Nowhere)
            continue;
        float distance = Distance(control->rect.ToScreen(control->transform.Position()), pixel);
        if (!nearest || distance < best) nearest = control, best = distance;
    }
    return nearest;
}

// Scrolls until the control is inside the window, with a margin.
void PickaxeCursor::KeepInView(RectTransform& control) const {
    constexpr float Margin = 12;
    auto* view = control.gameObject.GetInParents<ScrollView>();
    if (!view || !view->vertical || !control.transform.IsUnder(view->content->transform)) return;
    const RectTransform& window = view->Window();
    Vector3 corners[4];
    control.WorldCorners(corners);
    float bottom = window.transform.ToLocalPoint(corners[0]).y,
          top = window.transform.ToLocalPoint(corners[2]).y;
    Rect seen = window.GetRect();
    float above = top - (seen.y + seen.height - Margin), below = bottom - (seen.y + Margin);
    float away = above > 0 ? above : Min(below, 0);
    if (Abs(away) < 0.1f) return;
    view->velocity = {};
    view->content->SetAnchoredPosition(view->content->AnchoredPosition() - Vector2(0, away * FollowShare()));
}

// Strikes

void PickaxeCursor::Turn(float angle, float seconds, Ease ease, std::function<void()> done) {
    _turning.Cancel();
    auto turn = [this](float to) {
        _angle = to;
        _pickaxe->transform.SetLocalRotation(Quaternion::Euler(0, 0, _restAngle + to));
    };
    if (seconds == 0) return turn(angle);
    _turning = StartTween(gameObject, _angle, angle, seconds, turn,
                          {.ease = ease, .realTime = true, .done = std::move(done)});
}

void PickaxeCursor::Swing() {
    Turn(_windupAngle, 0.05f, Ease::OutQuad, [this] {
        Turn(_strikeAngle, 0.06f, Ease::InQuad, [this] {
            Strike();
            Turn(0, 0.18f, Ease::OutBack);
        });
    });
}

void PickaxeCursor::Hold(bool holds) {
    _holding = holds;
    if (holds) Strike();
    Turn(holds ? _holdAngle : 0, 0.08f, Ease::OutQuad);
}

void PickaxeCursor::Strike() {
    SoundFX::Play(_strikeSound);
    UIParticleBurst::Play(*_sparks, *_tip, false);
}
