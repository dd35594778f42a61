// The facility's console: its user types commands, and all peers read the answers. Reports come at once. Requests to
// the facility itself wait for a while on the game's clock, and come to nothing if the shift ends first.
//
//     ConsoleApp.cpp            typing, and the screen
//     ConsoleApp_Reports.cpp    what the server answers
//     ConsoleApp_Controls.cpp   what it does
#pragma once

#include "game/apps/terminal/TerminalApp.h"
#include "game/economy/LocalizedSyncedString.h"

class InputControl;
class PlayerController;
class WorldEvent;

// Packed texts: one, or the two columns of the help, or the four of a table.
struct ConsoleLine {
    std::vector<std::string> cells;
    bool indent = false;
    RECORD(ConsoleLine);
};

class ConsoleApp : public TerminalApp {
    COMPONENT(ConsoleApp, TerminalApp);

public:
    bool ClaimsKey(Key key) const override;
    void CmdSetInput(Connection& sender, std::string text);
    void CmdSubmit(Connection& sender, std::string command);

protected:
    Words GetWords() const override { return {"Con_Terminal", "Con_Boot_System", "Con_Boot_Ready"}; }
    bool KeysAreText() const override { return true; }
    void HandleInput() override;
    void Render(bool cursor) override;
    void AddControls(std::vector<std::string>& into) const override;
    void OnLocalUserChanged(bool active) override;
    void OnLoggedIn() override { ClearInput(); }
    void OnLoggedOut() override { ClearInput(); }
    void ServerOnLogout() override;
    void Update() override;

private:
    // Typing
    void ClearInput();
    bool Pick();
    bool Edit();
    std::vector<std::string> LogLines() const;

    // Answers
    using Argument = LocalizedSyncedString::Argument;
    struct Command {
        const char *name, *help = nullptr;      // only those with a text's key are in the help
        void (ConsoleApp::*report)() = nullptr; // null: it does more than answer
    };
    static const Command Commands[13];
    void Append(ConsoleLine line);
    void Say(std::string_view key, std::initializer_list<Argument> arguments = {});
    void SayItem(std::string_view key, std::initializer_list<Argument> arguments);
    void Table(std::initializer_list<Argument> cells);
    void ServerRun(const std::string& command);
    void Help();
    void Status();
    void Schedule();
    void Bots();
    void Crew();
    void Ledger();
    static std::string NameOf(const PlayerController& player);

    // Controls. Refusals are keys, or null if nothing prevents it.
    struct Queued {
        std::string verb;
        float atMinutes;
    };
    void ServerRequest(const std::string& verb);
    void AskToConfirm(const std::string& verb);
    void Confirm(const std::string& verb);
    static const char* Blocked();
    static WorldEvent* EventOf(const std::string& verb, const char** refusal);
    static const char* ControlRefusal(const std::string& verb);
    void RunQueue();
    void Execute(const std::string& verb);
    void Obey(const std::string& verb);

    int maxLog = 60, maxInput = 40;
    int facilityCollectors = 6, facilityDrones = 4; // that aren't the crew's
    float repeatDelay = 0.35f, repeatInterval = 0.04f;
    float sleepAidGasSeconds = 8;
    bool sleepAidChargesFee = true;
    float confirmSeconds = 15;
    int controlDelayMinutes = 30;
    float commandInterval = 0.15f;

    SyncList<ConsoleLine> _log{this, &ConsoleApp::MarkDirty};
    Sync<std::string> _syncInput{this, &ConsoleApp::MarkDirty};

    std::string _input, _typed, _lastCommand;
    const InputControl* _key = nullptr; // pressed last
    double _backspaceAt = 0;
    int _pick = -1; // the command that a gamepad has chosen

    // On the server.
    std::string _pendingConfirm;
    double _confirmUntil = 0, _nextCommandAt = 0;
    std::vector<Queued> _queued;
};
