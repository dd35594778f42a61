/*
 * Turns the state of device controls into actions with a value, a held state and the frames of the
 * last press and release. A set builds its actions from the content's description, and Bind looks
 * up the controls for each binding's path. Evaluate then takes the strongest reading, updates the
 * state and queues notices with Input, which also keeps a list of the living sets. Whatever
 * changes a path has to call Bind afterwards, because readings come only from the controls found
 * there.
 */
#include "engine/input/ActionSet.h"

#include "engine/base/Log.h"
#include "engine/data/Json.h"
#include "engine/objects/Assets.h"
#include "engine/objects/Time.h"

DESCRIBE_ENUM(ActionType, Button, Value)
DESCRIBE_RECORD(BindingInfo, id, path, group, composite, part)
DESCRIBE_RECORD(ActionInfo, name, id, type, bindings)
DESCRIBE_RECORD(ActionMapInfo, name, id, actions)
DESCRIBE_RECORD(ControlScheme, name, group, devices)
DESCRIBE_RECORD(ActionSetInfo, name, schemes, maps)

namespace {

// How overrides are stored. The action's name is for people who read the file.
struct BindingOverride {
    std::string action, id, path;
    RECORD(BindingOverride);
};
DESCRIBE_RECORD(BindingOverride, action, id, path)

struct OverrideList {
    std::vector<BindingOverride> bindings;
    RECORD(OverrideList);
};
DESCRIBE_RECORD(OverrideList, bindings)

float Magnitude(Vector2 value) { return value.y == 0 ? Abs(value.x) : value.Length(); }
}

// Actions

InputAction::InputAction(const ActionMapInfo& map, const ActionInfo& info)
    : name(info.name), id(info.id), map(map.name), type(info.type),
      _bindings(info.bindings.begin(), info.bindings.end()) {
    Bind();
}

void InputAction::Enable() {
    // A second call must not forget the active control or make a held button wait again.
    if (_enabled) return;
    _enabled = true;
    _active = nullptr;
    // A value may already be off centre without any control changing, so it is evaluated once
    // regardless.
    _check = type == ActionType::Value;
    _waitsForRelease = type == ActionType::Button && Magnitude(ReadStrongest().value) >= ReleasePoint;
}

void InputAction::Disable() {
    if (!_enabled) return;
    if (_value != Vector2()) Notify(ActionPhase::Canceled);
    _enabled = _held = _check = false;
    // _pressedFrame stays, so after a press in this same frame VectorWithTaps returns
    // _pressedValue; it has to be cleared as well.
    _value = _pressedValue = {};
}

// Compared with the current frame, so the answer lapses by itself and nothing has to reset it.
bool InputAction::WasPressed() const { return _pressedFrame == Time::FrameNumber(); }

bool InputAction::WasReleased() const { return _releasedFrame == Time::FrameNumber(); }

const InputControl* InputAction::FirstControl() const {
    for (const InputBinding& binding : _bindings)
        if (!binding._controls.empty()) return binding._controls.front();
    return nullptr;
}

void InputAction::AddBinding(std::string path, std::string group) {
    // The binding has no id, so SaveOverrides passes over it. Having no part name, it also ends a
    // composite that stands before it.
    _bindings.emplace_back(BindingInfo{"", std::move(path), std::move(group), "", ""});
    Bind();
}

void InputAction::Override(size_t binding, std::optional<std::string> path) {
    // An index out of range throws. No path brings back the stored one, while an empty path counts
    // as an override and leaves the binding without controls.
    _bindings.at(binding).overridePath = std::move(path);
    Bind();
}

std::string InputAction::DisplayText(size_t index) const {
    const InputBinding& binding = _bindings.at(index);
    if (binding.composite.empty()) return ReadablePath(binding.EffectivePath());
    const char* between =
        binding.composite.ends_with("Modifier") || binding.composite.ends_with("Modifiers") ? "+" : "/";
    std::string text;
    // A composite's parts are the bindings right after its head, up to the first without a part
    // name. Parts that read Shift and A become "Shift+A" under OneModifier; W and S become "W/S"
    // under 1DAxis.
    for (size_t i = index + 1; i < _bindings.size() && !_bindings[i].part.empty(); ++i)
        text += (text.empty() ? "" : between) + ReadablePath(_bindings[i].EffectivePath());
    return text;
}

// Finds the controls that the bindings refer to on the current devices.
void InputAction::Bind() {
    for (InputBinding& binding : _bindings) {
        binding._controls.clear();
        if (binding.EffectivePath().empty()) continue;
        // Each connected device can add a control, so two gamepads both work the same binding.
        for (const auto& device : Input::Current()._devices) {
            const InputControl* control = FindControl(*device, binding.EffectivePath());
            if (control && device->IsConnected()) binding._controls.push_back(control);
        }
    }
    _check = _enabled;
    // A button that isn't held ignores a control that is already down until it is let go, so a key
    // just chosen for it doesn't press it at once. A held one is left alone and can still be
    // released.
    if (!_held)
        _waitsForRelease = type == ActionType::Button && Magnitude(ReadStrongest().value) >= ReleasePoint;
}

bool InputAction::IsTouchedBy(uint64_t change) const {
    for (const InputBinding& binding : _bindings)
        for (const InputControl* control : binding._controls)
            if (control->_change == change) return true;
    return false;
}

InputAction::Reading InputAction::ReadControls(const InputBinding& binding) const {
    Reading strongest;
    // The comparison is strict: on a tie the earlier control stays, and if all are at rest the
    // control remains null.
    for (const InputControl* control : binding._controls)
        if (control->Magnitude() > Magnitude(strongest.value)) strongest = {control->Vector(), control};
    return strongest;
}

InputAction::Reading InputAction::ReadPart(size_t composite, std::string_view part) const {
    Reading strongest;
    for (size_t i = composite + 1; i < _bindings.size() && !_bindings[i].part.empty(); ++i) {
        // Several bindings may share a part name, such as W and the up arrow for "up"; the
        // strongest counts.
        if (_bindings[i].part != part) continue;
        Reading reading = ReadControls(_bindings[i]);
        if (Magnitude(reading.value) > Magnitude(strongest.value)) strongest = reading;
    }
    return strongest;
}

InputAction::Reading InputAction::ReadComposite(size_t index) const {
    const std::string& kind = _bindings[index].composite;
    auto part = [&](std::string_view name) { return ReadPart(index, name); };
    auto isHeld = [&](std::string_view name) { return Magnitude(part(name).value) >= PressPoint; };

    if (kind == "1DAxis") {
        Reading negative = part("negative"), positive = part("positive");
        float value = Magnitude(positive.value) - Magnitude(negative.value);
        // Positive at 1 and negative at 0.25 give 0.75. Equal pushes give 0 and name the positive
        // part's control.
        return {{value, 0}, value < 0 ? negative.control : positive.control};
    }
    if (kind == "2DVector") {
        Reading result;
        auto add = [&](std::string_view name, Vector2 direction) {
            Reading reading = part(name);
            // Each direction is either on or off here. Up and right add up to (1, 1), which is
            // normalized to about (0.71, 0.71), so diagonals are no faster. The last direction
            // held, in the order below, supplies the control.
            if (Magnitude(reading.value) < PressPoint) return;
            result.value += direction;
            result.control = reading.control;
        };
        add("up", {0, 1});
        add("down", {0, -1});
        add("left", {-1, 0});
        add("right", {1, 0});
        result.value = result.value.Normalized();
        return result;
    }
    // The modifier only opens the way: value and control come from the "binding" part, and letting
    // go of the modifier drops the reading to 0.
    if (kind == "OneModifier") return isHeld("modifier") ? part("binding") : Reading();
    if (kind == "TwoModifiers")
        return isHeld("modifier1") && isHeld("modifier2") ? part("binding") : Reading();
    return {};
}

InputAction::Reading InputAction::ReadStrongest() const {
    Reading strongest;
    for (size_t i = 0; i < _bindings.size(); ++i) {
        // Parts count only through their head; otherwise the key of a modifier combination would
        // act alone.
        if (!_bindings[i].part.empty()) continue;
        Reading reading = _bindings[i].composite.empty() ? ReadControls(_bindings[i]) : ReadComposite(i);
        if (Magnitude(reading.value) > Magnitude(strongest.value)) strongest = reading;
    }
    return strongest;
}

void InputAction::Evaluate() {
    Reading reading = ReadStrongest();
    float magnitude = Magnitude(reading.value);
    // While waiting, the action keeps its state and sends nothing.
    if (_waitsForRelease && magnitude >= ReleasePoint) return;
    _waitsForRelease = false;

    Vector2 before = std::exchange(_value, reading.value);
    if (reading.control) _active = reading.control;
    // The threshold depends on the old state. With a press point of 0.5 and a release point of
    // 0.4, say, a trigger at 0.45 stays held but doesn't start a press, so it can't flicker around
    // one limit.
    bool wasHeld = std::exchange(_held, magnitude >= (_held ? ReleasePoint : PressPoint));
    if (_held && !wasHeld) _pressedFrame = Time::FrameNumber(), _pressedValue = _value;
    if (!_held && wasHeld) _releasedFrame = Time::FrameNumber();

    if (_value == before) return;
    if (before == Vector2()) Notify(ActionPhase::Started);
    // A button going from 0 to 1 sends Started and Performed, then Canceled on its return to 0. If
    // it stops short of the press point, Performed is left out.
    if (type == ActionType::Value ? magnitude > 0 : _held && !wasHeld) Notify(ActionPhase::Performed);
    if (magnitude == 0) Notify(ActionPhase::Canceled);
}

void InputAction::Notify(ActionPhase phase) {
    // The notice shares ownership, so the action outlives its set until the notice is gone. This
    // needs actions to be held by shared_ptr, as the set's constructor does.
    if (changed.Count() > 0) Input::Current()._notices.emplace_back(shared_from_this(), phase);
}

// Maps

void ActionMap::Enable() {
    for (auto& action : actions) action->Enable();
}

void ActionMap::Disable() {
    for (auto& action : actions) action->Disable();
}

bool ActionMap::IsEnabled() const {
    return std::any_of(actions.begin(), actions.end(),
                       [](const auto& action) { return action->IsEnabled(); });
}

// Sets

static std::shared_ptr<const ActionSetInfo> LoadInfo(std::string_view asset) {
    if (auto info = Assets::Load<ActionSetInfo>(asset)) return info;
    throw std::runtime_error(fmt::format("there is no action set '{}'", asset));
}

ActionSet::ActionSet(std::string_view asset) : ActionSet(LoadInfo(asset)) {}

ActionSet::ActionSet(std::shared_ptr<const ActionSetInfo> given) : info(std::move(given)) {
    // Reads the member, since the parameter was emptied by the move.
    for (const ActionMapInfo& map : info->maps) {
        maps.push_back({map.name, map.id, {}});
        for (const ActionInfo& action : map.actions)
            maps.back().actions.emplace_back(new InputAction(map, action));
    }
    Input::Current()._sets.push_back(this);
}

// Input holds a bare pointer to the set, which must not remain once the set is gone.
ActionSet::~ActionSet() { std::erase(Input::Current()._sets, this); }

void ActionSet::Enable() {
    for (ActionMap& map : maps) map.Enable();
}

void ActionSet::Disable() {
    for (ActionMap& map : maps) map.Disable();
}

ActionMap* ActionSet::FindMap(std::string_view nameOrId) {
    for (ActionMap& map : maps)
        if (map.name == nameOrId || map.id == nameOrId) return &map;
    return nullptr;
}

InputAction* ActionSet::FindAction(std::string_view nameOrId) {
    // The first match in map order wins. If two maps have a "Jump", only "Gameplay/Jump" or the id
    // tells them apart.
    for (ActionMap& map : maps)
        for (auto& action : map.actions)
            if (action->name == nameOrId || action->id == nameOrId ||
                map.name + "/" + action->name == nameOrId)
                return action.get();
    return nullptr;
}

// Overrides

std::string ActionSet::SaveOverrides() const {
    OverrideList list;
    for (const ActionMap& map : maps)
        for (const auto& action : map.actions)
            for (const InputBinding& binding : action->_bindings)
                if (binding.overridePath && !binding.id.empty())
                    list.bindings.push_back(
                        {map.name + "/" + action->name, binding.id, *binding.overridePath});
    return list.bindings.empty() ? "" : ToJson(list);
}

void ActionSet::LoadOverrides(std::string_view json) {
    OverrideList list;
    try {
        // Parsing comes before any change, so a broken text leaves the overrides alone. An empty
        // text gives an empty list, which clears them all.
        if (!json.empty()) list = FromJson<OverrideList>(json, "binding overrides");
    } catch (const JsonError& error) {
        LogWarning("[Input] the stored key bindings cannot be read: {}", error.what());
        return;
    }
    for (ActionMap& map : maps)
        for (auto& action : map.actions) {
            for (InputBinding& binding : action->_bindings) {
                // Only the id is compared, so an override survives the renaming of its action.
                // Bindings without an id never match.
                auto found = std::find_if(
                    list.bindings.begin(), list.bindings.end(),
                    [&](const BindingOverride& each) { return each.id == binding.id && !each.id.empty(); });
                binding.overridePath.reset();
                if (found != list.bindings.end()) binding.overridePath = found->path;
            }
            // Once per action, after all its bindings have their new paths.
            action->Bind();
        }
}
