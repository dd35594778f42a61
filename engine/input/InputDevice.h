// Keyboards, mice, gamepads, touch screens, and devices controlled by code. They all work the same way: each
// is a list of controls that someone sets, described by a layout.
//
// Controls have paths: "space" on a keyboard, "scroll/down" on a mouse, "dpad/up" on a gamepad. Bindings put
// the kind of device in front: "<Keyboard>/space". "<Gamepad>" means any make of gamepad.
#pragma once

#include "engine/input/Key.h"
#include "engine/math/Vector.h"

#include <deque>
#include <string>
#include <string_view>
#include <vector>

class InputDevice;

enum class ControlKind : uint8_t {
    Button, // 0..1; triggers too
    Axis,   // -1..1
    Vector, // such as a position
    Stick,  // a vector with a dead zone, and a button for each direction
    Dpad,   // four buttons that are also a vector
    Delta,  // movement within one frame, added up; an axis for each direction
    Any     // a button that is pressed while any one of several keys is
};

struct ControlLayout {
    std::string path;
    ControlKind kind = ControlKind::Button;
    std::string label;      // what players see
    std::string shortLabel; // as printed on the device, if different
    Key key = Key::None;
};

struct DeviceLayout {
    std::string name;
    std::vector<std::string> kinds; // other names for it
    std::vector<ControlLayout> controls;

    bool Is(std::string_view kind) const;
    static const DeviceLayout* Find(std::string_view name); // finds built-in ones
};

class InputControl {
public:
    InputDevice& device;
    const InputControl* parent;   // for a stick's direction, the stick; otherwise null
    const std::string path, name; // the name is the path's last part
    const ControlKind kind;
    const Key key;

    // The character that a key types on the current keyboard layout, or its name.
    const std::string& Label() const { return _label; }
    // The capital letter that a key types, or "". A key without a Latin letter uses its name, which is the letter
    // on an English keyboard.
    std::string LatinLetter() const;
    std::string Text() const; // the shorter one, including its stick's or wheel's: "A", "D-Pad Up"

    float Value() const { return _value.x; }
    Vector2 Vector() const { return _value; }
    float Magnitude() const;

    bool IsHeld() const { return _held; }
    bool WasPressed() const; // in this frame, even if it has been released again
    bool WasReleased() const;

private:
    friend class Input;
    friend class InputAction;
    friend class InputDevice;
    InputControl(InputDevice& device, const InputControl* parent, const ControlLayout& layout,
                 Vector2 direction);
    void Write(Vector2 value);

    std::string _label, _shortLabel;
    Vector2 _direction; // for a part of a vector
    Vector2 _value;
    bool _held = false;
    int64_t _pressedFrame = -1, _releasedFrame = -1;
    uint64_t _change = 0; // the number of the last change that affected it
};

// Buttons count as pressed from here up, and as released a little lower, since worn triggers flicker.
constexpr float PressPoint = 0.5f, ReleasePoint = 0.375f;

class InputDevice {
public:
    explicit InputDevice(DeviceLayout layout); // Input::Add creates those that take part

    const DeviceLayout layout;

    // These take effect with the frame's next input step, in order. An unknown control is a mistake, and
    // throws.
    void Set(std::string_view control, float value) { Set(control, Vector2{value, 0}); }
    void Set(std::string_view control, Vector2 value);
    void Set(Key key, bool down);
    void LetGo(); // releases all buttons and sticks

    // What a key types on the current keyboard layout.
    void SetLabel(Key key, std::string label);

    const InputControl* Find(std::string_view path) const; // null if there is no such control
    const InputControl* Find(Key key) const;
    const std::deque<InputControl>& Controls() const { return _controls; }
    bool IsConnected() const { return _connected; }

private:
    friend class Input;

    std::deque<InputControl> _controls; // parents before their parts
    bool _connected = true;
    uint64_t _lastUse = 0;
};
