#include "engine/input/Rebinding.h"

Rebinding::Rebinding(InputAction& action, size_t binding, Options options, std::function<void()> completed,
                     std::function<void()> canceled)
    : _action(action), _binding(binding), _options(std::move(options)), _completed(std::move(completed)),
      _canceled(std::move(canceled)) {
    if (Rebinding* other = Input::Current()._rebinding) other->Cancel();
    Input::Current()._rebinding = this;
}

Rebinding::~Rebinding() {
    if (Input::Current()._rebinding == this) Input::Current()._rebinding = nullptr;
}

void Rebinding::Cancel() {
    Input& input = Input::Current();
    if (input._rebinding != this) return;
    input._rebinding = nullptr;
    auto canceled = std::move(_canceled);
    if (canceled) Peer::Current().Run("canceled rebinding", nullptr, canceled);
}

bool Rebinding::Takes(const InputControl& control) {
    if (!_options.cancel.empty() && IsBelow(control, _options.cancel)) {
        Cancel();
        return true;
    }

    bool isNotch =
        control.kind == ControlKind::Axis && control.parent && control.parent->kind == ControlKind::Delta;
    bool isButton =
        control.kind == ControlKind::Button && (!control.parent || control.parent->kind == ControlKind::Dpad);
    if (!isButton && !isNotch) return false;
    if (!_options.only.empty() && !IsBelow(control, _options.only)) return false;
    for (const std::string& path : _options.excluding)
        if (IsBelow(control, path)) return false;

    // All makes of gamepad share one binding.
    const DeviceLayout& layout = control.device.layout;
    _action.Override(_binding,
                     fmt::format("<{}>/{}", layout.Is("Gamepad") ? "Gamepad" : layout.name, control.path));
    Input::Current()._rebinding = nullptr;
    auto completed = std::move(_completed);
    if (completed) Peer::Current().Run("completed rebinding", nullptr, completed);
    return true;
}
