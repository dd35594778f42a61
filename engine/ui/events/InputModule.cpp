#include "engine/ui/events/InputModule.h"

#include "engine/objects/Time.h"
#include "engine/render/Screen.h"

#include <algorithm>

COMPONENT_CLASS(InputModule) {}

namespace {

constexpr float DragThreshold = 6;                     // pixels, on a screen with 720 lines
constexpr double ClickPause = 0.3;                     // between the clicks of a double click
constexpr double FirstRepeat = 0.4, NextRepeats = 0.1; // for a held direction
constexpr const char* Buttons[] = {"leftButton", "rightButton", "middleButton"};

// Enter and exit go to every object between the element and the parent that contains both the old and the new
// one.
void Enter(PointerEvent& event, GameObject* now) {
    GameObject* last = event.entered.Get();
    if (now == last) return;
    event.entered = now;
    for (Transform* at = last ? &last->transform : nullptr; at; at = at->Parent()) {
        if (now && now->transform.IsUnder(*at)) break;
        Send(&at->gameObject, &PointerExitHandler::OnPointerExit, event);
    }
    for (Transform* at = now ? &now->transform : nullptr; at; at = at->Parent()) {
        if (last && last->transform.IsUnder(*at)) break;
        Send(&at->gameObject, &PointerEnterHandler::OnPointerEnter, event);
    }
}

void Press(EventSystem& system, PointerEvent& event, double& lastClick) {
    Ref<GameObject> root = event.hit.object; // handlers can destroy it
    event.pressPosition = event.position;
    event.pressHit = event.hit;
    event.delta = {};
    event.mayClick = event.hasDragThreshold = true;
    event.isDragging = false;

    // Pressing something outside the selected object deselects it.
    if (GameObject* selected = system.Selected();
        selected && FindHandler<SelectHandler>(root.Get()) != selected)
        system.Select(nullptr);

    GameObject* target = FindHandler<PointerDownHandler>(root.Get());
    if (!target) target = FindHandler<PointerClickHandler>(root.Get());
    bool again = target && event.pressed == target && Time::Unscaled() - lastClick < ClickPause;
    event.clicks = again ? event.clicks + 1 : 1;
    lastClick = Time::Unscaled();
    event.rawPressed = root;
    event.pressed = target;
    Send(target, &PointerDownHandler::OnPointerDown, event);

    event.dragged = FindHandler<DragHandler>(root.Get());
    Send(event.dragged.Get(), &InitializeDragHandler::OnInitializeDrag, event);
}

void Drag(PointerEvent& event) {
    if (!event.dragged) return;
    if (!event.isDragging) {
        float threshold = DragThreshold * Max(Screen::Size().y / 720, 1);
        bool isFar = Distance(event.position, event.pressPosition) >= threshold;
        if (event.hasDragThreshold ? !isFar : event.delta == Vector2()) return;
        event.isDragging = true;
        // A drag that starts on a button belongs to the dragged object.
        if (event.pressed != event.dragged) {
            Send(event.pressed.Get(), &PointerUpHandler::OnPointerUp, event);
            event.pressed = nullptr;
            event.mayClick = false;
        }
        Send(event.dragged.Get(), &BeginDragHandler::OnBeginDrag, event);
    }
    if (event.delta != Vector2()) Send(event.dragged.Get(), &DragHandler::OnDrag, event);
}

void Release(PointerEvent& event) {
    GameObject* root = event.hit.object.Get();
    Send(event.pressed.Get(), &PointerUpHandler::OnPointerUp, event);
    GameObject* target = FindHandler<PointerClickHandler>(root);
    if (event.mayClick && target && event.pressed == target)
        Send(target, &PointerClickHandler::OnPointerClick, event);
    else if (event.isDragging)
        SendUp(root, &DropHandler::OnDrop, event);
    if (event.isDragging) Send(event.dragged.Get(), &EndDragHandler::OnEndDrag, event);
    event.isDragging = event.mayClick = false;
    event.dragged = event.rawPressed = nullptr; // `pressed` stays, to recognise a double click
}
}

struct InputModule::Pointer {
    const InputDevice* device;
    PointerEvent events[3]; // one per button; the first one also hovers
    double lastClicks[3] = {-1, -1, -1};
    bool isPressed[3] = {};
};

InputModule::InputModule() = default;
InputModule::~InputModule() = default;

void InputModule::Awake() {
    _actions = std::make_unique<ActionSet>("Input/Interface");
    move = _actions->FindAction("Move");
    submit = _actions->FindAction("Submit");
    cancel = _actions->FindAction("Cancel");
}

void InputModule::OnEnable() { _actions->Enable(); }

void InputModule::OnDisable() {
    _actions->Disable();
    for (auto& pointer : std::exchange(_pointers, {})) {
        for (int i = 0; i < 3; ++i) {
            pointer->events[i].hit = {};
            if (std::exchange(pointer->isPressed[i], false)) Release(pointer->events[i]);
        }
        Enter(pointer->events[0], nullptr);
    }
}

void InputModule::Process(EventSystem& system) {
    for (const auto& device : Input::Current().Devices()) {
        if (!device->layout.Is("Pointer")) continue;
        bool isKnown = std::any_of(_pointers.begin(), _pointers.end(),
                                   [&](const auto& pointer) { return pointer->device == device.get(); });
        if (!isKnown) {
            _pointers.push_back(std::make_shared<Pointer>());
            _pointers.back()->device = device.get();
        }
    }
    for (size_t i = 0; i < _pointers.size() && IsActive(); ++i) {
        auto pointer = _pointers[i]; // handlers can disable the module, which drops all pointers
        ProcessPointer(system, *pointer);
    }
    if (system.Navigates() && IsActive()) ProcessNavigation(system);
}

void InputModule::ProcessPointer(EventSystem& system, Pointer& pointer) {
    const InputDevice& device = *pointer.device;
    const InputControl* finger = device.Find("press");
    PointerEvent& hover = pointer.events[0];
    Vector2 position = device.Find("position")->Vector(), delta = position - hover.position;

    // A locked cursor turns the view, and a finger only exists while it touches.
    bool isThere = device.IsConnected() && (finger ? finger->IsHeld() || finger->WasReleased()
                                                   : Input::Current().cursorLock != CursorLock::Locked);
    UiHit hit;
    if (isThere) {
        std::vector<UiHit> hits;
        system.RaycastAll(position, hits);
        if (!hits.empty()) hit = hits[0];
    }
    const InputControl* wheel = device.Find("scroll");
    for (PointerEvent& event : pointer.events) {
        event.position = position, event.delta = delta, event.hit = hit;
        event.scroll = wheel && isThere ? wheel->Vector() : Vector2();
    }
    Enter(hover, finger && !finger->IsHeld() ? nullptr : hit.object.Get());
    if (hover.scroll != Vector2()) SendUp(hit.object.Get(), &ScrollHandler::OnScroll, hover);

    for (int i = 0; i < 3; ++i) {
        const InputControl* control = finger ? (i == 0 ? finger : nullptr) : device.Find(Buttons[i]);
        if (!control) continue;
        PointerEvent& event = pointer.events[i];
        event.button = PointerButton(i);
        auto press = [&] {
            if (!isThere || !IsActive() || pointer.isPressed[i]) return;
            pointer.isPressed[i] = true;
            Press(system, event, pointer.lastClicks[i]);
        };
        auto release = [&] {
            if (std::exchange(pointer.isPressed[i], false)) Release(event);
        };
        // Both can happen between two frames.
        if (control->WasPressed() && !(control->IsHeld() && control->WasReleased())) press();
        if (pointer.isPressed[i]) Drag(event);
        if (!control->IsHeld() || control->WasReleased()) release();
        if (control->IsHeld() && control->WasPressed()) press();
    }
}

void InputModule::ProcessNavigation(EventSystem& system) {
    Ref<GameObject> selected = system.Selected();

    // A direction counts when it starts, and then repeatedly while it is held, even by a thumb that trembles.
    constexpr double Tremble = 0.1; // longer, and it has let go of a worn stick
    double now = Time::Unscaled();
    Vector2 wanted = move->VectorWithTaps();
    const float tilt = Max(Abs(wanted.x), Abs(wanted.y));
    int direction = !move->WasPressed() && now < _heldAt + Tremble ? _heldDirection : -1;
    if (tilt > PressPoint) {
        _heldAt = now;
        bool across = Abs(wanted.x) > Abs(wanted.y);
        direction = int(across ? (wanted.x < 0 ? MoveDirection::Left : MoveDirection::Right)
                               : (wanted.y < 0 ? MoveDirection::Down : MoveDirection::Up));
    }
    bool begins = direction != _heldDirection || move->WasPressed();
    _heldDirection = direction;
    if (tilt > PressPoint && (begins || now >= _nextMove)) {
        _nextMove = now + (begins ? FirstRepeat : NextRepeats);
        MoveEvent event{MoveDirection(direction), move->ActiveControl()};
        if (selected)
            Send(selected.Get(), &MoveHandler::OnMove, event);
        else if (GameObject* first = system.firstSelected.Get(); first && first->IsActive())
            system.Select(first);
    }

    SubmitEvent event;
    if (submit->WasPressed() && selected) {
        event.control = submit->ActiveControl();
        Send(selected.Get(), &SubmitHandler::OnSubmit, event);
    }
    if (cancel->WasPressed() && selected) {
        event.control = cancel->ActiveControl();
        SendUp(selected.Get(), &CancelHandler::OnCancel, event);
    }
}
