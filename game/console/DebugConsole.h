// The developer console. Whoever has set a password for it, as "ConsolePassword" in preferences.json, opens it with
// Ctrl+Shift+` and unlocks it with "unlock_commands PASSWORD". Any code may add commands:
//
//     DebugConsole::RegisterCommand("mute_pa", [](std::string_view argument) { … });
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "game/input/PlayerInputActions.h"

#include <functional>
#include <optional>

class InputField;
class ScrollView;
class UiText;

class DebugConsole : public Component {
    COMPONENT(DebugConsole, Component);

public:
    static bool IsOpen();
    static void Print(std::string_view text); // to the console, if there is one, and to the log

    // Commands are known by lower-case names; the last one of a name counts. `argument` is what follows it.
    using Command = std::function<void(std::string_view argument)>;
    static void RegisterCommand(std::string_view name, Command command);
    static void RunCommand(std::string_view line); // locked or not

    // Set when this peer unlocks its developer tools, until the program ends. A host so allows them to its crew.
    static bool& CheatsUnlocked();

    void Toggle(bool open);
    void Submit(std::string_view line);

protected:
    void Awake() override;
    void Update() override;

private:
    void TryUnlock(std::string_view password);
    void Complete();
    void TakePlayerInput(bool take);

    // Set in content
    Ref<GameObject> console; // its window
    Ref<InputField> inputDisplay;
    Ref<UiText> outputDisplay;
    Ref<ScrollView> outputScrollView;

    std::optional<PlayerInputActions> _input;
    bool _scrolls = false;   // to what was printed, once it has its place
    bool _tookInput = false; // from the player, who must not walk where one types
};
