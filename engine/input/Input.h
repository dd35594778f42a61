// One peer's input: its devices, what they do in each frame, and the cursor.
//
// The window, which has the real devices, adds them and sets their controls before the frame's input step:
//
//     InputDevice& keyboard = Input::Current().Add("Keyboard");
//     keyboard.Set(Key(scancode), down);
//     Input::Current().Type("é");
//     mouse.Set("delta", {4, -1}), mouse.Set("scroll", {0, 1}), mouse.Set("leftButton", 1);
//
// Tests and touch controls do the same with their own devices. Presses that begin and end between two frames
// aren't lost. Game code usually reads actions, see ActionSet.h.
#pragma once

#include "engine/input/InputDevice.h"
#include "engine/objects/Event.h"

#include <memory>

class ActionSet;
class InputAction;
class Rebinding;
enum class ActionPhase;

enum class CursorLock { None, Locked, Confined }; // locked: in the window's middle, only turning the view

class Input {
public:
    static Input& Current();

    // Each press of a real button, but not a stick's directions.
    Event<const InputControl&> buttonPressed;
    // After the devices' changes in each frame.
    Event<> updated;
    // One character at a time, in UTF-8, without control codes.
    Event<std::string_view> textTyped;

    // The window follows these two. A locked cursor can be visible.
    CursorLock cursorLock = CursorLock::None;
    bool cursorVisible = true;

    // Set in each frame by whoever wants typed text. Otherwise the window turns input methods off: one for
    // Chinese, for example, keeps all letters for itself, and nobody could walk.
    bool wantsText = false;

    // The last text copied. A window shares it with other programs.
    std::string clipboard;

    InputDevice& Add(std::string_view layout); // a built-in layout
    InputDevice& Add(DeviceLayout layout);
    void Remove(InputDevice& device); // releases all its buttons; its memory is kept
    void Type(std::string_view text);

    const std::vector<std::unique_ptr<InputDevice>>& Devices() const { return _devices; } // with removed ones

    // The most recently used device of that kind, or null: "Keyboard", "Mouse", "Gamepad".
    const InputDevice* Latest(std::string_view kind) const;

    double LastUse() const { return _lastUse; } // of any device, on the clock Time::Unscaled

    // For keys without actions. False if there is no keyboard.
    bool IsHeld(Key key) const;
    bool WasPressed(Key key) const;

    bool IsRebinding() const { return _rebinding; } // the player is choosing a new control for an action

    void Update(); // the frame's input step

private:
    friend class InputDevice;
    friend class InputAction;
    friend class ActionSet;
    friend class Rebinding;

    // A control was set, or text was typed.
    struct Change {
        InputControl* control;
        Vector2 value;
        std::string text;
    };

    void Queue(const InputControl& control, Vector2 value);
    void Apply(InputControl& control, Vector2 value);
    template <class Function>
    void ForEachAction(Function function);

    std::vector<std::unique_ptr<InputDevice>> _devices;
    std::vector<Change> _queue;
    uint64_t _change = 0;
    double _lastUse = 0;

    std::vector<ActionSet*> _sets;
    std::vector<std::pair<std::shared_ptr<InputAction>, ActionPhase>>
        _notices; // raised at the end of the update
    Rebinding* _rebinding = nullptr;
};

// "<Gamepad>/dpad/up" is a control, "<Gamepad>" or "<Gamepad>/dpad" everything below it.
bool IsBelow(const InputControl& control, std::string_view path);
const InputControl* FindControl(const InputDevice& device,
                                std::string_view path); // null if it isn't of that kind

// What players see for a binding path, whether or not there is such a device: "Space", "D-Pad Up".
std::string ReadablePath(std::string_view path);
