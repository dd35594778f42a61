// One device's controls, each in a row where the player can choose another.
#pragma once

#include "engine/input/Rebinding.h"
#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "game/input/PlayerInputActions.h"

#include <optional>

class KeybindRow;

class KeybindPanel : public Component {
    COMPONENT(KeybindPanel, Component);

public:
    enum Device : uint8_t { KeyboardMouse, Gamepad };

    void ResetToDefaults();

protected:
    void Awake() override;
    void OnEnable() override { Refresh(); }
    void OnDisable() override { _listening.reset(); }

private:
    struct Entry {
        Ref<KeybindRow> row;
        const char* labelKey;
        InputAction* action;
        size_t binding;
        const std::string& Path() const { return action->Bindings()[binding].EffectivePath(); }
    };

    void AddRow(const char* actionName, const char* part, const char* labelKey);
    void Rebind(const Entry& entry);
    void Refresh() const;

    // Set in content.
    Device _device = KeyboardMouse;
    Ref<KeybindRow> _rowTemplate;

    std::optional<PlayerInputActions> _input;
    std::vector<Entry> _entries;
    std::unique_ptr<Rebinding> _listening;
    Ref<KeybindRow> _listeningRow; // for a new control
};
ENUM(KeybindPanel::Device);
