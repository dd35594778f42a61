#include "engine/input/Input.h"

#include "engine/input/ActionSet.h"
#include "engine/input/Rebinding.h"
#include "engine/objects/FrameOrder.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"

static PeerLocal<Input> s_input;

Input& Input::Current() { return *s_input; }

// Devices

InputDevice& Input::Add(std::string_view layout) {
    const DeviceLayout* found = DeviceLayout::Find(layout);
    if (!found) throw std::runtime_error(fmt::format("there is no input device '{}'", layout));
    return Add(*found);
}

InputDevice& Input::Add(DeviceLayout layout) {
    _devices.push_back(std::make_unique<InputDevice>(std::move(layout)));
    _devices.back()->_lastUse = ++_change;
    ForEachAction([](InputAction& action) { action.Bind(); });
    return *_devices.back();
}

void Input::Remove(InputDevice& device) {
    std::erase_if(_queue,
                  [&](const Change& change) { return change.control && &change.control->device == &device; });
    for (InputControl& control : device._controls) control.Write({});
    device._connected = false;
    ForEachAction([](InputAction& action) { action.Bind(); });
}

const InputDevice* Input::Latest(std::string_view kind) const {
    const InputDevice* latest = nullptr;
    for (const auto& device : _devices)
        if (device->_connected && device->layout.Is(kind) && (!latest || device->_lastUse > latest->_lastUse))
            latest = device.get();
    return latest;
}

bool Input::IsHeld(Key key) const {
    const InputDevice* keyboard = Latest("Keyboard");
    return keyboard && keyboard->Find(key) && keyboard->Find(key)->IsHeld();
}

bool Input::WasPressed(Key key) const {
    const InputDevice* keyboard = Latest("Keyboard");
    return keyboard && keyboard->Find(key) && keyboard->Find(key)->WasPressed();
}

// Changes

void Input::Queue(const InputControl& control, Vector2 value) {
    if (control.device._connected) _queue.push_back({const_cast<InputControl*>(&control), value, {}});
}

void Input::Type(std::string_view text) {
    for (size_t i = 0; i < text.size();) {
        size_t end = i + 1;
        while (end < text.size() && (text[end] & 0xC0) == 0x80) ++end;
        bool isControlCode = uint8_t(text[i]) < 32 || text[i] == 127;
        if (!isControlCode) _queue.push_back({nullptr, {}, std::string(text.substr(i, end - i))});
        i = end;
    }
}

void Input::Update() {
    // Movement only counts for one frame.
    for (const auto& device : _devices)
        for (InputControl& control : device->_controls)
            if (control.kind == ControlKind::Delta && control._value != Vector2()) Apply(control, {});

    ForEachAction([](InputAction& action) {
        if (std::exchange(action._check, false)) action.Evaluate();
    });

    std::vector<Change> changes;
    changes.swap(_queue);
    for (const Change& change : changes) {
        if (!change.control)
            textTyped.Raise(change.text);
        else if (change.control->kind == ControlKind::Delta)
            Apply(*change.control, change.control->_value + change.value);
        else
            Apply(*change.control, change.value);
    }

    decltype(_notices) notices;
    notices.swap(_notices);
    for (auto& [action, phase] : notices) action->changed.Raise(*action, phase);
    updated.Raise();
}

// Small movements around a stick's middle are noise, and its edge isn't always reached.
static Vector2 WithoutDeadZone(Vector2 stick) {
    constexpr float inner = 0.125f, outer = 0.925f;
    return stick.Normalized() * Clamp01((stick.Length() - inner) / (outer - inner));
}

void Input::Apply(InputControl& control, Vector2 value) {
    auto& controls = control.device._controls;
    std::vector<std::pair<InputControl*, Vector2>> writes;
    auto write = [&](InputControl& each, Vector2 next) {
        if (each._value != next) writes.emplace_back(&each, next);
    };

    // A vector and its parts change together.
    if (control.kind == ControlKind::Stick) value = WithoutDeadZone(value);
    write(control, value);
    if (control.parent && control.parent->kind == ControlKind::Dpad) {
        Vector2 sum;
        InputControl* dpad = nullptr;
        for (InputControl& each : controls) {
            if (&each == control.parent) dpad = &each;
            if (each.parent == control.parent)
                sum += each._direction * (&each == &control ? value.x : each._value.x);
        }
        write(*dpad, sum.Normalized());
    }
    for (InputControl& part : controls)
        if (part.parent == &control) write(part, {Max(0.0f, Dot(part._direction, value)), 0});
    if (writes.empty()) return;

    for (auto& [each, next] : writes)
        if (_rebinding && !each->_held && next.x >= PressPoint && _rebinding->Takes(*each)) return;

    ++_change;
    control.device._lastUse = _change;
    _lastUse = Time::Unscaled();
    std::vector<InputControl*> pressed;
    for (auto& [each, next] : writes) {
        bool wasHeld = each->_held;
        each->Write(next);
        each->_change = _change;
        if (each->_held && !wasHeld && each->kind == ControlKind::Button) pressed.push_back(each);
    }

    // "shift" is held while "leftShift" or "rightShift" is; "anyKey" counts each press separately.
    if (control.key != Key::None) {
        for (InputControl& any : controls) {
            if (any.kind != ControlKind::Any) continue;
            bool isForAll = any.name == "anyKey", held = false;
            for (const InputControl& each : controls) {
                if (each.key == Key::None || !each._held) continue;
                held |= isForAll || each.name.ends_with(any._label);
            }
            if (isForAll && !pressed.empty()) any.Write({});
            any.Write({held ? 1.0f : 0.0f, 0});
            any._change = _change;
        }
    }

    ForEachAction([&](InputAction& action) {
        if (action._enabled && action.IsTouchedBy(_change)) action.Evaluate();
    });
    for (InputControl* each : pressed)
        if (!each->parent || each->parent->kind == ControlKind::Dpad) buttonPressed.Raise(*each);
}

template <class Function>
void Input::ForEachAction(Function function) {
    for (ActionSet* set : _sets)
        for (ActionMap& map : set->maps)
            for (auto& action : map.actions) function(*action);
}

// Paths

static bool StartsIgnoringCase(std::string_view text, std::string_view start) {
    return text.size() >= start.size() &&
           std::equal(start.begin(), start.end(), text.begin(),
                      [](char a, char b) { return std::tolower(a) == std::tolower(b); });
}

// "<Gamepad>/dpad/up" as "Gamepad" and "dpad/up".
static std::pair<std::string_view, std::string_view> SplitPath(std::string_view path) {
    size_t end = path.find('>');
    if (!path.starts_with('<') || end == path.npos) return {"", path};
    return {path.substr(1, end - 1), path.substr(std::min(path.size(), end + 2))};
}

bool IsBelow(const InputControl& control, std::string_view path) {
    auto [kind, rest] = SplitPath(path);
    if (!control.device.layout.Is(kind)) return false;
    bool begins = StartsIgnoringCase(control.path, rest);
    return begins && (rest.empty() || control.path.size() == rest.size() || control.path[rest.size()] == '/');
}

const InputControl* FindControl(const InputDevice& device, std::string_view path) {
    auto [kind, rest] = SplitPath(path);
    return device.layout.Is(kind) ? device.Find(rest) : nullptr;
}

std::string ReadablePath(std::string_view path) {
    auto [kind, rest] = SplitPath(path);
    if (const InputDevice* device = Input::Current().Latest(kind))
        if (const InputControl* control = device->Find(rest)) return control->Text();
    if (const DeviceLayout* layout = DeviceLayout::Find(kind)) {
        InputDevice device(*layout);
        if (const InputControl* control = device.Find(rest)) return control->Text();
    }
    return std::string(rest);
}

static FrameHook s_update(FrameStep::Input, "Input", [] { Input::Current().Update(); });
