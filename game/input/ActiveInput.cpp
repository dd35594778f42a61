#include "game/input/ActiveInput.h"

#include "engine/input/Input.h"

#include <algorithm>

namespace {

constexpr float MouseMoveThreshold = 6; // pixels in one update; less is just a shaking table

struct State {
    bool usingGamepad = false;
    Event<> changed;
};
PeerLocal<State> s_state;

void Set(bool usingGamepad) {
    if (s_state->usingGamepad == usingGamepad) return;
    s_state->usingGamepad = usingGamepad;
    s_state->changed.Raise();
}

void OnButtonPressed(const InputControl& control) {
    const DeviceLayout& device = control.device.layout;
    if (device.Is("Gamepad"))
        Set(true);
    else if (device.Is("Keyboard") || device.Is("Mouse"))
        Set(false);
}

// A worn stick rests off-centre, but never this far.
bool IsStickMoved() {
    const InputDevice* pad = Input::Current().Latest("Gamepad");
    return pad && std::ranges::any_of(pad->Controls(), [](const InputControl& control) {
               return control.parent && control.parent->kind == ControlKind::Stick && control.WasPressed();
           });
}

void OnAfterUpdate() {
    if (!s_state->usingGamepad) {
        if (IsStickMoved()) Set(true);
        return;
    }
    const InputDevice* mouse = Input::Current().Latest("Mouse");
    const InputControl* delta = mouse ? mouse->Find("delta") : nullptr;
    if (delta && delta->Vector().SqrLength() > MouseMoveThreshold * MouseMoveThreshold) Set(false);
}

void Init() {
    Input::Current().buttonPressed.AddStatic(&s_state, &OnButtonPressed);
    Input::Current().updated.AddStatic(&s_state, &OnAfterUpdate);
}
StartUp s_init(StartUp::Reset, "ActiveInput", &Init);
}

bool ActiveInput::UsingGamepad() { return s_state->usingGamepad; }
Event<>& ActiveInput::Changed() { return s_state->changed; }
