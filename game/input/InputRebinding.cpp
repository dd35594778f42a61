#include "game/input/InputRebinding.h"

#include "engine/input/ActionSet.h"
#include "engine/objects/Peer.h"
#include "game/input/ActiveInput.h"
#include "game/settings/Settings.h"

#include <algorithm>
#include <array>

static PeerLocal<std::vector<ActionSet*>> s_registered;

// Players don't choose the gamepad's button that leaves a station. It gives way to what they do there.
static void ChooseExitButton(ActionSet& actions) {
    constexpr size_t pad = 1; // the second binding of each
    auto isTaken = [&](const std::string& path) {
        return std::ranges::any_of(
            std::array{"Jump", "Interact", "LeftHandUse", "RightHandUse", "DropItem"}, [&](const char* name) {
                return actions.FindAction(name)->Bindings()[pad].EffectivePath() == path;
            });
    };
    InputAction& exit = *actions.FindAction("ExitStation");
    exit.Override(pad, std::nullopt);
    for (const char* button : {"buttonSouth", "buttonNorth", "buttonWest", "select", "leftStickPress"})
        if (isTaken(exit.Bindings()[pad].EffectivePath()))
            exit.Override(pad, fmt::format("<Gamepad>/{}", button));
}

static void Load(ActionSet& actions, const std::string& overrides) {
    actions.LoadOverrides(overrides);
    ChooseExitButton(actions);
}

void InputRebinding::Register(ActionSet& actions) {
    s_registered->push_back(&actions);
    if (const Settings* settings = SettingsManager::Current()) Load(actions, settings->bindingOverridesJson);
}

void InputRebinding::Unregister(ActionSet& actions) { std::erase(*s_registered, &actions); }

void InputRebinding::Apply(const std::string& overrides) {
    if (SettingsManager* manager = SettingsManager::Instance()) {
        manager->GetSettings().bindingOverridesJson = overrides;
        manager->PersistSettings();
    }
    for (ActionSet* actions : *s_registered) Load(*actions, overrides);
    ActiveInput::Changed().Raise();
}
