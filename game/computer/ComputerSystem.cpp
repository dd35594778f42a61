#include "game/computer/ComputerSystem.h"

#include "engine/objects/GameObject.h"
#include "engine/render/Camera.h"
#include "engine/ui/controls/InputField.h"

COMPONENT_CLASS(ComputerSystem) {
    FIELDS(screenRect);
    type.Requires<Canvas>();
}

void ComputerSystem::Awake() { _canvas = gameObject.Get<Canvas>(); }

void ComputerSystem::LookThrough(Camera* eyes) { _canvas->camera = eyes; }

void ComputerSystem::Point(Vector2 cursor) {
    const Camera* eyes = _canvas->EventCamera();
    std::vector<UiHit> hits;
    if (eyes) {
        Vector3 pixel = eyes->WorldToScreen(screenRect->transform.ToWorldPoint({cursor.x, cursor.y, 0}));
        _pointer.delta = Vector2(pixel.x, pixel.y) - _pointer.position;
        _pointer.position = {pixel.x, pixel.y};
        _canvas->Raycast(_pointer.position, hits);
    }
    _pointer.hit = hits.empty() ? UiHit() : hits[0];

    GameObject* now = _pointer.hit.object.Get();
    if (now == _pointer.entered.Get()) return;
    SendUp(_pointer.entered.Get(), &PointerExitHandler::OnPointerExit, _pointer);
    _pointer.entered = now;
    SendUp(now, &PointerEnterHandler::OnPointerEnter, _pointer);
}

void ComputerSystem::MouseMove(Vector2 cursor) { Point(cursor); }

void ComputerSystem::MouseDown(Vector2 cursor, PointerButton button) {
    Point(cursor);
    _pointer.button = button;
    _pointer.pressPosition = _pointer.position;
    _pointer.pressHit = _pointer.hit;
    _pointer.delta = {};
    _pointer.mayClick = _pointer.hasDragThreshold = true;
    _pointer.isDragging = false;
    _pointer.clicks = 1;

    GameObject* root = _pointer.hit.object.Get();
    _pointer.rawPressed = root;
    _pointer.pressed = FindHandler<PointerDownHandler>(root);
    if (!_pointer.pressed) _pointer.pressed = FindHandler<PointerClickHandler>(root);
    _pointer.dragged = FindHandler<DragHandler>(root);
    Send(_pointer.pressed.Get(), &PointerDownHandler::OnPointerDown, _pointer);
    Send(_pointer.dragged.Get(), &InitializeDragHandler::OnInitializeDrag, _pointer);
    KeepOnlyTextSelected();
}

void ComputerSystem::MouseDrag(Vector2 cursor) {
    Point(cursor);
    if (!_pointer.dragged) return;
    if (!std::exchange(_pointer.isDragging, true))
        Send(_pointer.dragged.Get(), &BeginDragHandler::OnBeginDrag, _pointer);
    Send(_pointer.dragged.Get(), &DragHandler::OnDrag, _pointer);
}

void ComputerSystem::MouseUp(Vector2 cursor, PointerButton button) {
    Point(cursor);
    _pointer.button = button;
    Ref<GameObject> root = _pointer.hit.object, pressed = std::exchange(_pointer.pressed, nullptr),
                    dragged = std::exchange(_pointer.dragged, nullptr);
    Send(pressed.Get(), &PointerUpHandler::OnPointerUp, _pointer);
    if (pressed && std::exchange(_pointer.mayClick, false) &&
        FindHandler<PointerClickHandler>(root.Get()) == pressed.Get())
        Send(pressed.Get(), &PointerClickHandler::OnPointerClick, _pointer);
    if (std::exchange(_pointer.isDragging, false)) {
        Send(dragged.Get(), &EndDragHandler::OnEndDrag, _pointer);
        SendUp(root.Get(), &DropHandler::OnDrop, _pointer);
    }
    _pointer.rawPressed = nullptr;
}

// The selected text field

static InputField* SelectedField(const Canvas& canvas) {
    EventSystem* events = EventSystem::Current();
    GameObject* selected = events ? events->Selected() : nullptr;
    return selected && selected->transform.IsUnder(canvas.transform) ? selected->Get<InputField>() : nullptr;
}

// Buttons here are only for the pointer: otherwise keys would press the selected one unseen.
void ComputerSystem::KeepOnlyTextSelected() {
    EventSystem* events = EventSystem::Current();
    GameObject* selected = events ? events->Selected() : nullptr;
    if (selected && selected->transform.IsUnder(transform) && !selected->Get<InputField>())
        events->Select(nullptr);
}

bool ComputerSystem::IsTyping() const { return SelectedField(*_canvas) != nullptr; }

void ComputerSystem::OnTextInput(std::string_view text) {
    if (InputField* field = SelectedField(*_canvas)) field->SetText(field->Text() + std::string(text));
}

void ComputerSystem::ClearFocus() {
    if (EventSystem* events = EventSystem::Current(); events && IsTyping()) events->Select(nullptr);
    Send(_pointer.pressed.Get(), &PointerUpHandler::OnPointerUp, _pointer);
    _canvas->camera = nullptr;
    Point({});
    _pointer = {};
}
