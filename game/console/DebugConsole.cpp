#include "game/console/DebugConsole.h"

#include "engine/base/Log.h"
#include "engine/data/Preferences.h"
#include "engine/data/Unicode.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/ui/controls/InputField.h"
#include "engine/ui/controls/ScrollView.h"
#include "game/devtools/PlaytestReport.h"
#include "game/player/Player.h"

#include <map>

COMPONENT_CLASS(DebugConsole) { FIELDS(console, inputDisplay, outputDisplay, outputScrollView); }

namespace {
constexpr const char* PasswordKey = "ConsolePassword";
constexpr std::string_view UnlockCommand = "unlock_commands";

struct Console {
    bool cheatsUnlocked = false;
    std::map<std::string, DebugConsole::Command, std::less<>> commands;
    Ref<DebugConsole> instance;
};
PeerLocal<Console> s_console;

StartUp s_make(StartUp::HiddenObjects, "DebugConsole", [] {
    const std::string* password = Peer::Current().GetPreferences().Find(PasswordKey);
    if (password && !password->empty()) Instantiate(*Assets::LoadTemplate("Prefabs/Menus/Console")).Persist();
});

std::string_view Trim(std::string_view text) {
    size_t first = text.find_first_not_of(" \t"), last = text.find_last_not_of(" \t");
    return first == text.npos ? "" : text.substr(first, last - first + 1);
}

// The first word, and what follows it.
std::pair<std::string_view, std::string_view> Split(std::string_view text) {
    size_t space = text.find(' ');
    return {text.substr(0, space), space == text.npos ? "" : text.substr(space + 1)};
}
}

// ---- Commands

bool& DebugConsole::CheatsUnlocked() { return s_console->cheatsUnlocked; }

void DebugConsole::RegisterCommand(std::string_view name, Command command) {
    s_console->commands[LowerCase(name)] = std::move(command);
}

void DebugConsole::RunCommand(std::string_view line) {
    std::string text = LowerCase(Trim(line));
    auto [name, argument] = Split(text);
    auto found = s_console->commands.find(name);
    if (found == s_console->commands.end()) return Print(fmt::format("Unknown command: {}", name));
    found->second(Trim(argument));
}

void DebugConsole::Submit(std::string_view line) {
    line = Trim(line);
    if (line.empty()) return;
    inputDisplay->SetText("");
    auto [name, password] = Split(line);
    if (LowerCase(name) == UnlockCommand) {
        Print(fmt::format("> {}", UnlockCommand)); // the password is nobody's business
        return TryUnlock(Trim(password));
    }
    Print("> " + LowerCase(line));
    if (CheatsUnlocked())
        RunCommand(line);
    else
        Print("Unknown command: " + LowerCase(name));
}

void DebugConsole::TryUnlock(std::string_view password) {
    const std::string* wanted = Peer::Current().GetPreferences().Find(PasswordKey);
    if (CheatsUnlocked()) return Print("Commands already unlocked");
    if (!wanted || wanted->empty() || *wanted != password) return Print("Incorrect password");
    CheatsUnlocked() = true;
    PlaytestReport::NoteCheatState();
    LogWarning("Console cheats are unlocked until the game is restarted");
    Print("Commands unlocked - achievements, stats and leaderboards are off until you restart");
}

void DebugConsole::Complete() {
    const std::string& begun = inputDisplay->Text();
    if (!CheatsUnlocked() || Trim(begun).empty()) return;
    auto found = s_console->commands.lower_bound(begun);
    if (found != s_console->commands.end() && found->first.starts_with(begun))
        inputDisplay->SetTextSilently(found->first + " ");
}

// ---- The window

bool DebugConsole::IsOpen() { return s_console->instance && s_console->instance->console->IsActive(); }

void DebugConsole::Print(std::string_view text) {
    LogInfo("{}", text);
    DebugConsole* window = s_console->instance.Get();
    if (!window) return;
    window->outputDisplay->text = fmt::format("{}\n{}", *window->outputDisplay->text, text);
    window->_scrolls = true;
}

void DebugConsole::Awake() {
    s_console->instance = this;
    _input.emplace();
    _input->Console.Enable();
    console->SetActive(false);
}

void DebugConsole::Toggle(bool open) {
    console->SetActive(open);
    TakePlayerInput(open);
    if (open) inputDisplay->Select();
}

void DebugConsole::TakePlayerInput(bool take) {
    Player* player = Player::Local();
    auto* gameplay = player ? player->GameplayInput() : nullptr;
    if (!gameplay) return;
    if (take && gameplay->map.IsEnabled()) {
        gameplay->Disable();
        _tookInput = true;
    } else if (!take && std::exchange(_tookInput, false)) {
        gameplay->Enable();
    }
}

void DebugConsole::Update() {
    const auto& keys = _input->Console;
    if (!IsOpen()) {
        if (keys.Toggle.WasPressed()) Toggle(true);
        return;
    }
    if (keys.Toggle.WasPressed() || keys.Close.WasPressed()) return Toggle(false);
    if (std::exchange(_scrolls, false)) outputScrollView->SetPosition({0, 0});
    if (keys.Submit.WasPressed()) {
        Submit(std::string(inputDisplay->Text()));
        inputDisplay->Select();
    }
    if (keys.AutoComplete.WasPressed()) {
        Complete();
        inputDisplay->Select();
    }
    if (IsOpen()) TakePlayerInput(true); // commands, menus and the morning give it back
}
