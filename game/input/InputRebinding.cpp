#include "game/input/InputRebinding.h"

#include "engine/input/ActionSet.h"
#include "engine/objects/Peer.h"
#include "game/input/ActiveInput.h"
#include "game/settings/Settings.h"

static PeerLocal<std::vector<ActionSet*>> s_registered;

void InputRebinding::Register(ActionSet& actions) {
    s_registered->push_back(&actions);
    if (const Settings* settings = SettingsManager::Current())
        actions.LoadOverrides(settings->bindingOverridesJson);
}

void InputRebinding::Unregister(ActionSet& actions) { std::erase(*s_registered, &actions); }

void InputRebinding::Apply(const std::string& overrides) {
    if (SettingsManager* manager = SettingsManager::Instance()) {
        manager->GetSettings().bindingOverridesJson = overrides;
        manager->PersistSettings();
    }
    for (ActionSet* actions : *s_registered) actions->LoadOverrides(overrides);
    ActiveInput::Changed().Raise();
}
