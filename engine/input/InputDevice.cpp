#include "engine/input/InputDevice.h"

#include "engine/input/Input.h"
#include "engine/objects/Time.h"

#include <stdexcept>

static bool EqualIgnoringCase(std::string_view a, std::string_view b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](char x, char y) { return std::tolower(x) == std::tolower(y); });
}

bool DeviceLayout::Is(std::string_view kind) const {
    return EqualIgnoringCase(name, kind) ||
           std::any_of(kinds.begin(), kinds.end(), [&](auto& each) { return EqualIgnoringCase(each, kind); });
}

// Controls

InputControl::InputControl(InputDevice& device, const InputControl* parent, const ControlLayout& layout,
                           Vector2 direction)
    : device(device), parent(parent), path(layout.path), name(path.substr(path.rfind('/') + 1)),
      kind(layout.kind), key(layout.key), _label(layout.label), _shortLabel(layout.shortLabel),
      _direction(direction) {}

std::string InputControl::LatinLetter() const {
    const std::string& text = _label.size() == 1 ? _label : name;
    bool isLetter = key != Key::None && text.size() == 1 && std::isalpha(uint8_t(text[0]));
    return std::string(isLetter, char(std::toupper(uint8_t(text[0]))));
}

std::string InputControl::Text() const {
    std::string own = _shortLabel.empty() ? _label : _shortLabel;
    return parent ? parent->Text() + " " + own : own;
}

float InputControl::Magnitude() const { return _value.y == 0 ? Abs(_value.x) : _value.Length(); }

bool InputControl::WasPressed() const { return _pressedFrame == Time::FrameNumber(); }

bool InputControl::WasReleased() const { return _releasedFrame == Time::FrameNumber(); }

void InputControl::Write(Vector2 value) {
    _value = value;
    bool held = Magnitude() >= (_held ? ReleasePoint : PressPoint);
    if (held == _held) return;
    _held = held;
    (held ? _pressedFrame : _releasedFrame) = Time::FrameNumber();
}

// Devices

InputDevice::InputDevice(DeviceLayout given) : layout(std::move(given)) {
    for (const ControlLayout& each : layout.controls) {
        const InputControl* parent = &_controls.emplace_back(InputControl(*this, nullptr, each, {}));
        if (each.kind != ControlKind::Stick && each.kind != ControlKind::Dpad &&
            each.kind != ControlKind::Delta)
            continue;
        ControlKind partKind = each.kind == ControlKind::Delta ? ControlKind::Axis : ControlKind::Button;
        auto part = [&](const char* name, const char* label, Vector2 direction) {
            _controls.emplace_back(
                InputControl(*this, parent, {each.path + "/" + name, partKind, label}, direction));
        };
        part("up", "Up", {0, 1});
        part("down", "Down", {0, -1});
        part("left", "Left", {-1, 0});
        part("right", "Right", {1, 0});
    }
}

void InputDevice::Set(std::string_view control, Vector2 value) {
    const InputControl* found = Find(control);
    if (!found) throw std::runtime_error(fmt::format("a {} has no control '{}'", layout.name, control));
    Input::Current().Queue(*found, value);
}

void InputDevice::Set(Key key, bool down) {
    if (const InputControl* found = Find(key)) Input::Current().Queue(*found, {down ? 1.0f : 0.0f, 0});
}

void InputDevice::LetGo() {
    for (const InputControl& control : _controls)
        if (!control.parent && control.kind != ControlKind::Vector) Input::Current().Queue(control, {});
}

void InputDevice::SetLabel(Key key, std::string label) {
    for (InputControl& control : _controls)
        if (control.key == key && key != Key::None) control._label = label;
}

const InputControl* InputDevice::Find(std::string_view path) const {
    for (const InputControl& control : _controls)
        if (EqualIgnoringCase(control.path, path)) return &control;
    return nullptr;
}

const InputControl* InputDevice::Find(Key key) const {
    if (key == Key::None) return nullptr;
    for (const InputControl& control : _controls)
        if (control.key == key) return &control;
    return nullptr;
}
