// What components override to receive events, and how events reach them.
//
// A pointer's event goes to the front-most element and from there up to the nearest object that handles it.
// Events from the keyboard and gamepad go to the selected object.
#pragma once

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/ui/events/PointerEvent.h"

class InputControl;

enum class MoveDirection : uint8_t { Left, Up, Right, Down };
constexpr Vector2 ToVector(MoveDirection direction) {
    constexpr Vector2 vectors[] = {{-1, 0}, {0, 1}, {1, 0}, {0, -1}};
    return vectors[int(direction)];
}

// The control shows which device it was.
struct SubmitEvent {
    const InputControl* control = nullptr;
};
struct MoveEvent {
    MoveDirection direction;
    const InputControl* control = nullptr;
};
struct SelectEvent {};

// clang-format off
struct PointerEnterHandler { virtual void OnPointerEnter(PointerEvent& event) = 0; };
struct PointerExitHandler { virtual void OnPointerExit(PointerEvent& event) = 0; };
struct PointerDownHandler { virtual void OnPointerDown(PointerEvent& event) = 0; };
struct PointerUpHandler { virtual void OnPointerUp(PointerEvent& event) = 0; };
struct PointerClickHandler { virtual void OnPointerClick(PointerEvent& event) = 0; };
struct InitializeDragHandler { virtual void OnInitializeDrag(PointerEvent& event) = 0; }; // pressed, not yet moved
struct BeginDragHandler { virtual void OnBeginDrag(PointerEvent& event) = 0; };
struct DragHandler { virtual void OnDrag(PointerEvent& event) = 0; };
struct EndDragHandler { virtual void OnEndDrag(PointerEvent& event) = 0; };
struct DropHandler { virtual void OnDrop(PointerEvent& event) = 0; };
struct ScrollHandler { virtual void OnScroll(PointerEvent& event) = 0; };
struct SelectHandler { virtual void OnSelect(SelectEvent& event) = 0; };
struct DeselectHandler { virtual void OnDeselect(SelectEvent& event) = 0; };
struct MoveHandler { virtual void OnMove(MoveEvent& event) = 0; };
struct SubmitHandler { virtual void OnSubmit(SubmitEvent& event) = 0; };
struct CancelHandler { virtual void OnCancel(SubmitEvent& event) = 0; };
// clang-format on

// The nearest object, from here upwards, with an active component that handles it; or null.
template <class Handler>
GameObject* FindHandler(GameObject* from) {
    for (Transform* at = from ? &from->transform : nullptr; at; at = at->Parent())
        for (Component* component : at->gameObject.Components())
            if (component->IsActive() && dynamic_cast<Handler*>(component)) return &at->gameObject;
    return nullptr;
}

// Calls all of an object's components that handle it. False if none does.
template <class Handler, class Event>
bool Send(GameObject* to, void (Handler::*handle)(Event&), Event& event) {
    if (!to) return false;
    bool handled = false;
    std::vector<Component*> components = to->Components();
    for (Component* component : components) {
        auto* handler = component->IsActive() ? dynamic_cast<Handler*>(component) : nullptr;
        if (!handler) continue;
        handled = true;
        Peer::Current().Run("event of the user interface", component, [&] { (handler->*handle)(event); });
    }
    return handled;
}

// Calls the nearest object that handles it, and returns that object.
template <class Handler, class Event>
GameObject* SendUp(GameObject* from, void (Handler::*handle)(Event&), Event& event) {
    GameObject* to = FindHandler<Handler>(from);
    Send(to, handle, event);
    return to;
}
