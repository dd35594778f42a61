/*
 * Takes typed lines to DebugConsole and shows what that prints. Update reads the keys and passes a
 * line to Submit, which either tries the password or, once cheats are unlocked, runs the command.
 * Output comes back through the Printed event, whoever caused it, and is scrolled to in a later
 * Update. Each peer has its own window, found through s_window.
 */
#include "game/menus/ConsoleWindow.h"

#include "engine/base/Log.h"
#include "engine/data/Preferences.h"
#include "engine/data/Unicode.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/ui/controls/InputField.h"
#include "engine/ui/controls/ScrollView.h"
#include "game/devtools/PlaytestReport.h"
#include "game/player/PlayerKeys.h"
#include "game/settings/DebugConsole.h"

COMPONENT_CLASS(ConsoleWindow) { FIELDS(console, inputDisplay, outputDisplay, outputScrollView); }

namespace {
constexpr const char* PasswordKey = "ConsolePassword";
constexpr std::string_view UnlockCommand = "unlock_commands";

PeerLocal<Ref<ConsoleWindow>> s_window;

// Without a stored password no window is made here, so there is nothing to listen for the key.
StartUp s_make(StartUp::HiddenObjects, "ConsoleWindow", [] {
    const std::string* password = Peer::Current().GetPreferences().Find(PasswordKey);
    if (password && !password->empty()) Instantiate(*Assets::LoadTemplate("Prefabs/Menus/Console")).Persist();
});

// The first word, and the rest.
std::pair<std::string_view, std::string_view> Split(std::string_view text) {
    // "sing la la" gives "sing" and "la la"; a lone "sing" gives an empty rest. Both are views
    // into the text passed in.
    size_t space = text.find(' ');
    return {text.substr(0, space), space == text.npos ? "" : text.substr(space + 1)};
}
}

// Input

void ConsoleWindow::Submit(std::string_view line) {
    line = Trim(line);
    if (line.empty()) return;
    inputDisplay->SetText("");
    auto [name, password] = Split(line);
    // Only the command's name ignores case. The password is compared as typed.
    if (LowerCase(name) == UnlockCommand) {
        DebugConsole::Print(fmt::format("> {}", UnlockCommand)); // without the password
        return TryUnlock(Trim(password));
    }
    DebugConsole::Print("> " + LowerCase(line));
    if (DebugConsole::CheatsUnlocked())
        DebugConsole::RunCommand(line);
    else
        DebugConsole::Print("Unknown command: " + LowerCase(name));
}

void ConsoleWindow::TryUnlock(std::string_view password) {
    const std::string* wanted = Peer::Current().GetPreferences().Find(PasswordKey);
    if (DebugConsole::CheatsUnlocked()) return DebugConsole::Print("Commands already unlocked");
    // An empty stored password matches nothing, so the bare command can't unlock.
    if (!wanted || wanted->empty() || *wanted != password) return DebugConsole::Print("Incorrect password");
    DebugConsole::CheatsUnlocked() = true;
    PlaytestReport::NoteCheatState();
    LogWarning("Console cheats are unlocked until the game is restarted");
    DebugConsole::Print("Commands unlocked - achievements, stats and leaderboards are off until you restart");
}

void ConsoleWindow::Complete() {
    const std::string& begun = inputDisplay->Text();
    if (!DebugConsole::CheatsUnlocked() || Trim(begun).empty()) return;
    // The space lets arguments follow at once; Submit trims it if none do.
    if (std::string command = DebugConsole::Complete(begun); !command.empty())
        inputDisplay->SetTextSilently(command + " ");
}

// The window

bool ConsoleWindow::IsOpen() { return *s_window && (*s_window)->console->IsActive(); }

void ConsoleWindow::Awake() {
    *s_window = this;
    DebugConsole::Printed().Add(this, [this](std::string_view text) {
        outputDisplay->text = fmt::format("{}\n{}", *outputDisplay->text, text);
        _scrolls = true;
    });
    _input.emplace();
    _input->Console.Enable();
    // Only the window is switched off. This component stays active, so that Update can still
    // notice the toggle key.
    console->SetActive(false);
}

void ConsoleWindow::Toggle(bool open) {
    console->SetActive(open);
    PlayerKeys::Hold(PlayerKeys::Console, open);
    if (open) inputDisplay->Select();
}

void ConsoleWindow::Update() {
    const auto& keys = _input->Console;
    if (!IsOpen()) {
        if (keys.Toggle.WasPressed()) Toggle(true);
        return;
    }
    if (keys.Toggle.WasPressed() || keys.Close.WasPressed()) return Toggle(false);
    // Comes before Submit, so lines printed below are scrolled to in the next frame, when their
    // height is known.
    if (std::exchange(_scrolls, false)) outputScrollView->SetPosition({0, 0});
    if (keys.Submit.WasPressed()) {
        // A copy, because Submit clears the field while it still reads the line.
        Submit(std::string(inputDisplay->Text()));
        inputDisplay->Select();
    }
    if (keys.AutoComplete.WasPressed()) {
        Complete();
        inputDisplay->Select();
    }
}
