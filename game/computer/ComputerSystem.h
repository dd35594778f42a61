// Lets a pointer that isn't a mouse use the controls on a canvas in the world, and types into the selected text field.
// Only the peer whose player is pointing calls it.
#pragma once

#include "engine/ui/events/PointerEvent.h"

#include <string_view>

class ComputerSystem : public Component {
    COMPONENT(ComputerSystem, Component);

public:
    Ref<RectTransform> screenRect; // pointer positions count from its pivot

    void LookThrough(Camera* eyes); // before anything else
    void MouseMove(Vector2 cursor);
    void MouseDown(Vector2 cursor, PointerButton button);
    void MouseDrag(Vector2 cursor);
    void MouseUp(Vector2 cursor, PointerButton button);
    bool IsPressing() const { return bool(_pointer.pressed); } // on a control

    bool IsTyping() const; // a text field on the canvas is selected
    void OnTextInput(std::string_view text);
    void ClearFocus(); // when whoever was pointing has gone

protected:
    void Awake() override;

private:
    void Point(Vector2 cursor);
    void KeepOnlyTextSelected();

    Ref<Canvas> _canvas;
    PointerEvent _pointer;
};
