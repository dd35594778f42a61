// Actions and what triggers them. Game code asks "was Jump pressed", not "was the space bar pressed".
//
// A content file describes a set of actions; each ActionSet is a separate copy, with its own enabled actions
// and its own overridden bindings:
//
//     ActionSet actions("Input/PlayerInputActions");
//     actions.FindMap("Gameplay")->Enable();
//     if (actions.FindAction("Jump")->WasPressed()) ...
//
// A binding refers to a control, "<Keyboard>/space". A composite is a binding without a path, followed by its
// parts:
//     1DAxis: negative, positive          2DVector: up, down, left, right; its length is at most 1
//     OneModifier: modifier, binding      TwoModifiers: modifier1, modifier2, binding
// If several bindings act at once, the strongest counts. Bindings keep their stored order and their fixed
// ids, which overrides use to identify them.
#pragma once

#include "engine/data/Type.h"
#include "engine/input/Input.h"

#include <memory>
#include <string>
#include <vector>

enum class ActionType : uint8_t { Button, Value };
ENUM(ActionType);

struct BindingInfo {
    std::string id;
    std::string path;
    std::string group;     // a control scheme's: "Gamepad"
    std::string composite; // for a composite's head: its kind
    std::string part;      // for a part: its name
    RECORD(BindingInfo);
};

struct ActionInfo {
    std::string name, id;
    ActionType type = ActionType::Button;
    std::vector<BindingInfo> bindings;
    RECORD(ActionInfo);
};

struct ActionMapInfo {
    std::string name, id;
    std::vector<ActionInfo> actions;
    RECORD(ActionMapInfo);
};

struct ControlScheme {
    std::string name, group;
    std::vector<std::string> devices; // all required
    RECORD(ControlScheme);
};

struct ActionSetInfo {
    std::string name;
    std::vector<ControlScheme> schemes;
    std::vector<ActionMapInfo> maps;
    RECORD(ActionSetInfo);
};

class InputBinding : public BindingInfo {
public:
    explicit InputBinding(BindingInfo info) : BindingInfo(std::move(info)) {}

    // The player's own path; an empty one disables the binding.
    std::optional<std::string> overridePath;
    const std::string& EffectivePath() const { return overridePath ? *overridePath : path; }
    const std::vector<const InputControl*>& Controls() const { return _controls; } // that exist now

private:
    friend class InputAction;
    std::vector<const InputControl*> _controls;
};

enum class ActionPhase { Started, Performed, Canceled };

class InputAction : public std::enable_shared_from_this<InputAction> {
public:
    const std::string name, id, map;
    const ActionType type;

    // Raised at the end of the frame's input step. Values are performed whenever they change, buttons when
    // pressed.
    Event<InputAction&, ActionPhase> changed;

    // A value starts with what its controls say in the next frame. A button must be pressed again.
    void Enable();
    void Disable(); // reads 0 at once, but that doesn't count as a release
    bool IsEnabled() const { return _enabled; }

    bool WasPressed() const; // in this frame
    bool IsHeld() const { return _held; }
    bool WasReleased() const;
    float Value() const { return _value.x; }
    Vector2 Vector() const { return _value; }
    // Also shows a tap that began and ended between two frames.
    Vector2 VectorWithTaps() const { return WasPressed() && !_held ? _pressedValue : _value; }

    // The last control that moved the action; for a composite, the strongest part's. Null since Enable.
    const InputControl* ActiveControl() const { return _active; }
    // The first one that its bindings lead to, whether it has moved or not.
    const InputControl* FirstControl() const;

    const std::vector<InputBinding>& Bindings() const { return _bindings; }
    void AddBinding(std::string path, std::string group = "");
    void Override(size_t binding, std::optional<std::string> path); // without a path: as stored

    // What players see for a binding; a composite's head shows all its parts.
    std::string DisplayText(size_t binding) const;

private:
    friend class Input;
    friend class ActionSet;
    InputAction(const ActionMapInfo& map, const ActionInfo& info);

    struct Reading {
        Vector2 value;
        const InputControl* control = nullptr; // null if nothing has moved
    };
    Reading ReadControls(const InputBinding& binding) const;
    Reading ReadPart(size_t composite, std::string_view part) const;
    Reading ReadComposite(size_t composite) const;
    Reading ReadStrongest() const;

    void Bind();
    bool IsTouchedBy(uint64_t change) const;
    void Evaluate();
    void Notify(ActionPhase phase);

    std::vector<InputBinding> _bindings;
    bool _enabled = false, _held = false;
    bool _check = false;           // evaluate it in the next update, whatever happens
    bool _waitsForRelease = false; // the control was already down when the action was enabled
    Vector2 _value, _pressedValue; // now, and at the last press
    const InputControl* _active = nullptr;
    int64_t _pressedFrame = -1, _releasedFrame = -1;
};

class ActionMap {
public:
    const std::string name, id;
    std::vector<std::shared_ptr<InputAction>> actions;

    void Enable();
    void Disable();
    bool IsEnabled() const; // true if any of its actions is
};

class ActionSet {
public:
    explicit ActionSet(std::string_view asset); // throws if there is none
    explicit ActionSet(std::shared_ptr<const ActionSetInfo> info);
    ~ActionSet();
    ActionSet(const ActionSet&) = delete;

    const std::shared_ptr<const ActionSetInfo> info;
    std::vector<ActionMap> maps;

    void Enable();
    void Disable();

    ActionMap* FindMap(std::string_view nameOrId);
    InputAction* FindAction(std::string_view nameOrId); // "Jump", "Gameplay/Jump" or its id; null if absent

    // Overrides as JSON text; "" means none. Loading replaces all overrides. A broken text is reported and
    // changes nothing; bindings that no longer exist are skipped.
    std::string SaveOverrides() const;
    void LoadOverrides(std::string_view json);
};
