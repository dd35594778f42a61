// Keyboards, mice, gamepads, touch screens, and devices that code drives. All are the same: a list of
// controls that someone sets, described by a layout.
//
// Controls have paths: "space" on a keyboard, "scroll/down" on a mouse, "dpad/up" on a gamepad. Bindings put
// the kind of device before them: "<Keyboard>/space". "<Gamepad>" means any make of gamepad.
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
    Delta,  // movement within one frame, summed up; an axis for each direction
    Any     // a button that is pressed while one of several keys is
};

struct ControlLayout {
    std::string path;
    ControlKind kind = ControlKind::Button;
    std::string label;      // what players read
    std::string shortLabel; // as printed on the device, if that differs
    Key key = Key::None;
};

struct DeviceLayout {
    std::string name;
    std::vector<std::string> kinds; // also goes by these names
    std::vector<ControlLayout> controls;

    bool Is(std::string_view kind) const;
    static const DeviceLayout* Find(std::string_view name); // the built-in ones
};

class InputControl {
public:
    InputDevice& device;
    const InputControl* parent;   // the stick of a stick's direction; else none
    const std::string path, name; // the name is the path's last part
    const ControlKind kind;
    const Key key;

    // The character that a key types on the present keyboard layout, or its name.
    const std::string& Label() const { return _label; }
    std::string Text() const; // the shorter one, with that of its stick or wheel: "A", "D-Pad Up"

    float Value() const { return _value.x; }
    Vector2 Vector() const { return _value; }
    float Magnitude() const;

    bool IsHeld() const { return _held; }
    bool WasPressed() const; // in this frame, even if it was released again
    bool WasReleased() const;

private:
    friend class Input;
    friend class InputAction;
    friend class InputDevice;
    InputControl(InputDevice& device, const InputControl* parent, const ControlLayout& layout,
                 Vector2 direction);
    void Write(Vector2 value);

    std::string _label, _shortLabel;
    Vector2 _direction; // of a part of a vector
    Vector2 _value;
    bool _held = false;
    int64_t _pressedFrame = -1, _releasedFrame = -1;
    uint64_t _change = 0; // the number of the change that touched it last
};

// Buttons count as pressed from here on, and as released a little below: worn triggers flicker.
constexpr float PressPoint = 0.5f, ReleasePoint = 0.375f;

class InputDevice {
public:
    explicit InputDevice(DeviceLayout layout); // Input::Add makes those that take part

    const DeviceLayout layout;

    // These take effect with the frame's next input step, in order. An unknown control is a slip and throws.
    void Set(std::string_view control, float value) { Set(control, Vector2{value, 0}); }
    void Set(std::string_view control, Vector2 value);
    void Set(Key key, bool down);
    void LetGo(); // of all buttons and sticks

    // What a key types on the present keyboard layout.
    void SetLabel(Key key, std::string label);

    const InputControl* Find(std::string_view path) const; // none when there is no such control
    const InputControl* Find(Key key) const;
    const std::deque<InputControl>& Controls() const { return _controls; }
    bool IsConnected() const { return _connected; }

private:
    friend class Input;

    std::deque<InputControl> _controls; // parents before their parts
    bool _connected = true;
    uint64_t _lastUse = 0;
};
