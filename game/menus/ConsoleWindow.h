// The developer console. Anyone who has set a password for it, as "ConsolePassword" in preferences.json, opens it
// with Ctrl+Shift+` and unlocks it with "unlock_commands PASSWORD". The commands are in DebugConsole.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "game/input/PlayerInputActions.h"

#include <optional>

class InputField;
class ScrollView;
class UiText;

class ConsoleWindow : public Component {
    COMPONENT(ConsoleWindow, Component);

public:
    static bool IsOpen();
    void Toggle(bool open);
    void Submit(std::string_view line);

protected:
    void Awake() override;
    void Update() override;

private:
    void TryUnlock(std::string_view password);
    void Complete();

    // Set in content
    Ref<GameObject> console; // its window
    Ref<InputField> inputDisplay;
    Ref<UiText> outputDisplay;
    Ref<ScrollView> outputScrollView;

    std::optional<PlayerInputActions> _input;
    bool _scrolls = false; // to the new output, once it has been laid out
};
