// Actions and what moves them. Game code asks "was Jump pressed", not "was the space bar".
//
// A content file describes a set of actions; each ActionSet is a copy of its own, with its own enabled
// actions and its own overrides of bindings:
//
//     ActionSet actions("Input/PlayerInputActions");
//     actions.FindMap("Gameplay")->Enable();
//     if (actions.FindAction("Jump")->WasPressed()) ...
//
// A binding names a control, "<Keyboard>/space". A composite is a binding without a path, followed by its
// parts:
//     1DAxis: negative, positive          2DVector: up, down, left, right; its length is at most 1
//     OneModifier: modifier, binding      TwoModifiers: modifier1, modifier2, binding
// Where several bindings act, the strongest counts. Bindings keep their stored order and their fixed ids, by
// which overrides name them.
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
    std::string group;     // of a control scheme: "Gamepad"
    std::string composite; // its kind, for a composite's head
    std::string part;      // its name, for a part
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

    // The player's own path; an empty one switches the binding off.
    std::optional<std::string> overridePath;
    const std::string& EffectivePath() const { return overridePath ? *overridePath : path; }
    const std::vector<const InputControl*>& Controls() const { return _controls; } // that exist at present

private:
    friend class InputAction;
    std::vector<const InputControl*> _controls;
};

enum class ActionPhase { Started, Performed, Canceled };

class InputAction : public std::enable_shared_from_this<InputAction> {
public:
    const std::string name, id, map;
    const ActionType type;

    // At the end of the frame's input step. Values are performed whenever they change, buttons when pressed.
    Event<InputAction&, ActionPhase> changed;

    // A value starts with what its controls say in the next frame. A button must be pressed anew.
    void Enable();
    void Disable(); // reads 0 at once; that counts as no release
    bool IsEnabled() const { return _enabled; }

    bool WasPressed() const; // in this frame
    bool IsHeld() const { return _held; }
    bool WasReleased() const;
    float Value() const { return _value.x; }
    Vector2 Vector() const { return _value; }

    // The control that moved the action last; for a composite, that of the strongest part. None since Enable.
    const InputControl* ActiveControl() const { return _active; }
    // The first one that its bindings lead to, moved or not.
    const InputControl* FirstControl() const;

    const std::vector<InputBinding>& Bindings() const { return _bindings; }
    void AddBinding(std::string path, std::string group = "");
    void Override(size_t binding, std::optional<std::string> path); // none: as stored

    // What players read for a binding; a composite's head shows all its parts.
    std::string DisplayText(size_t binding) const;

private:
    friend class Input;
    friend class ActionSet;
    InputAction(const ActionMapInfo& map, const ActionInfo& info);

    struct Reading {
        Vector2 value;
        const InputControl* control = nullptr; // none when nothing is moved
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
    bool _check = false;           // evaluate in the next update, whatever happens
    bool _waitsForRelease = false; // was already down when it began to count
    Vector2 _value;
    const InputControl* _active = nullptr;
    int64_t _pressedFrame = -1, _releasedFrame = -1;
};

class ActionMap {
public:
    const std::string name, id;
    std::vector<std::shared_ptr<InputAction>> actions;

    void Enable();
    void Disable();
    bool IsEnabled() const; // any of its actions is
};

class ActionSet {
public:
    explicit ActionSet(std::string_view asset); // throws when there is none
    explicit ActionSet(std::shared_ptr<const ActionSetInfo> info);
    ~ActionSet();
    ActionSet(const ActionSet&) = delete;

    const std::shared_ptr<const ActionSetInfo> info;
    std::vector<ActionMap> maps;

    void Enable();
    void Disable();

    ActionMap* FindMap(std::string_view nameOrId);
    InputAction* FindAction(std::string_view nameOrId); // "Jump", "Gameplay/Jump" or its id; none if absent

    // Overrides as JSON text; "" stands for none. Loading replaces all overrides. A broken text is reported
    // and changes nothing; bindings that no longer exist are passed over.
    std::string SaveOverrides() const;
    void LoadOverrides(std::string_view json);
};
