#include "game/apps/terminal/ConsoleApp.h"

#include "engine/data/Unicode.h"
#include "engine/input/Input.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/UiText.h"
#include "game/input/ActiveInput.h"
#include "game/input/InputPromptHelper.h"
#include "game/player/Player.h"

#include <sstream>

DESCRIBE_RECORD(ConsoleLine, cells, indent)
COMPONENT_CLASS(ConsoleApp) {
    FIELDS(maxLog, maxInput, facilityCollectors, facilityDrones, repeatDelay, repeatInterval,
           sleepAidGasSeconds, sleepAidChargesFee, confirmSeconds, controlDelayMinutes, commandInterval);
    COMMAND(CmdSetInput, AnyClient);
    COMMAND(CmdSubmit, AnyClient);
}

namespace {
constexpr const char* Prompt = "FACS> ";
}

// Typing

bool ConsoleApp::ClaimsKey(Key key) const {
    return LoggedIn() && key != Key::Escape && (key < Key::F1 || key > Key::F12);
}

void ConsoleApp::OnLocalUserChanged(bool active) {
    Input& input = Input::Current();
    _typed.clear();
    _key = nullptr;
    input.buttonPressed.Remove(this);
    input.textTyped.Remove(this);
    if (!active) return;
    input.buttonPressed.Add(this, [this](const InputControl& key) { _key = &key; });
    input.textTyped.Add(this, [this](std::string_view text) {
        if (!HasInput()) return;
        // Commands are Latin. On a Russian keyboard, for example, the Latin letter beside its own counts.
        bool isForeign = text.size() > 1 && _key && _key->IsHeld();
        _typed += isForeign ? _key->LatinLetter() : std::string(text);
    });
}

void ConsoleApp::ClearInput() {
    _input.clear(), _typed.clear();
    _pick = -1;
    MarkDirty();
}

// With a gamepad, the user picks from all commands.
bool ConsoleApp::Pick() {
    constexpr int count = int(std::size(Commands));
    if (PadPressed.y == 0) return false;
    _pick = _pick < 0 ? (PadPressed.y < 0 ? 0 : count - 1) : (_pick + count - PadPressed.y) % count;
    _input = Commands[_pick].name;
    return true;
}

bool ConsoleApp::Edit() {
    Input& input = Input::Current();
    input.wantsText = true;
    std::string before = _input;
    for (char c : UpperCase(std::exchange(_typed, "")))
        if (c >= ' ' && c <= '~' && _input.size() < size_t(maxInput)) _input += c;

    bool begins = input.WasPressed(Key::Backspace);
    if (begins || (input.IsHeld(Key::Backspace) && Time::Unscaled() >= _backspaceAt)) {
        _backspaceAt = Time::Unscaled() + (begins ? repeatDelay : repeatInterval);
        if (!_input.empty()) _input.pop_back();
    }
    if (input.WasPressed(Key::UpArrow) && !_lastCommand.empty()) _input = _lastCommand;
    return _input != before;
}

void ConsoleApp::HandleInput() {
    bool changed = Pick();
    changed |= Edit();
    const Input& input = Input::Current();
    if (input.WasPressed(Key::Enter) || input.WasPressed(Key::NumpadEnter) ||
        (PadConfirmPressed() && !_input.empty())) {
        std::string command(Trim(std::exchange(_input, "")));
        if (!command.empty()) _lastCommand = command;
        Send<&ConsoleApp::CmdSubmit>(command);
    } else if (changed) {
        Send<&ConsoleApp::CmdSetInput>(_input);
    } else {
        return;
    }
    MarkDirty();
}

void ConsoleApp::CmdSetInput(Connection& sender, std::string text) {
    if (IsSenderAtStation(sender)) _syncInput = text.substr(0, size_t(maxInput));
}

void ConsoleApp::CmdSubmit(Connection& sender, std::string command) {
    if (!IsSenderAtStation(sender)) return;
    _syncInput = "";
    if (Time::Now() < _nextCommandAt) return;
    _nextCommandAt = Time::Now() + commandInterval;
    ServerRun(UpperCase(Trim(command.substr(0, size_t(maxInput)))));
}

void ConsoleApp::AddControls(std::vector<std::string>& into) const {
    const auto& actions = *Player::Local()->GameplayInput();
    std::string run = InputPromptHelper::GetKeyGlyph("enter");
    if (ActiveInput::UsingGamepad()) {
        into.push_back(InputPromptHelper::Prompt(actions.Move, "Prompt_Select"));
        run = InputPromptHelper::GetGlyph(actions.Jump);
    }
    into.push_back(InputPromptHelper::Prompt(std::span(&run, 1), "Prompt_Run"));
}

// The screen

void ConsoleApp::Render(bool cursor) {
    _rows = {Border(), Header(), Row(LControls("Con_Hint")), Border()};
    std::vector<std::string> log = LogLines();
    size_t room = size_t(lines - 6), first = log.size() > room ? log.size() - room : 0;
    for (size_t i = first; i < log.size(); ++i) _rows.push_back(Row(log[i]));
    FitBody(4, lines - 6);
    const std::string& input = IsLocalUser() ? _input : _syncInput.Get();
    _rows.insert(_rows.end(), {Row(Prompt + input + (cursor ? "_" : "")), Border()});
}

// As wide as the screen, and at least enough to fill it, if there are that many.
std::vector<std::string> ConsoleApp::LogLines() const {
    constexpr int widths[] = {18, 16, 16};
    std::vector<std::string> all;
    size_t room = size_t(lines), first = _log.Size() > room ? _log.Size() - room : 0;
    for (const ConsoleLine& line : std::span(_log.begin(), _log.end()).subspan(first)) {
        std::string text = line.indent ? "  " : "";
        size_t count = std::min(line.cells.size(), std::size(widths) + 1);
        for (size_t i = 0; i < count; ++i) {
            std::string cell = LocalizedSyncedString::Localize(line.cells[i], &Money::ExactGrouped);
            bool isLast = i + 1 == count;
            int width = count == 2 ? 20 : widths[std::min(i, std::size(widths) - 1)];
            text += isLast ? cell : TerminalText::Fit(cell, width);
        }
        std::istringstream pieces(text + "\n");
        for (std::string piece; std::getline(pieces, piece);) {
            std::vector<std::string> wrapped{piece};
            if (TerminalText::Width(piece) > Inner()) wrapped = TerminalText::Wrap(piece, Inner());
            all.insert(all.end(), wrapped.begin(), wrapped.end());
        }
    }
    return all;
}
