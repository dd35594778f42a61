// A text terminal: rows of equally wide letters in a frame. Sitting down logs in; every peer sees the computer greet
// its user and say goodbye. Only the user's peer reads input; the others follow what a subclass synchronises.
//
//     void ClockApp::Render(bool cursor) {
//         _rows = {Border(), Row(Centre(L("Clock_Title"))), …, Border()};
//     }
#pragma once

#include "engine/data/Format.h"
#include "game/apps/terminal/TerminalText.h"
#include "game/computer/ComputerStation.h"

class InputAction;

class TerminalApp : public ComputerApp {
    COMPONENT(TerminalApp, ComputerApp);

public:
    bool IsKeyboardTerminal() const override { return true; }
    void AddPrompts(std::vector<std::string>& into) const final;

protected:
    struct Words {
        const char *name, *system, *ready; // keys: its name, and the last lines of its greeting
    };
    virtual Words GetWords() const = 0;
    virtual bool KeysAreText() const { return false; }      // otherwise keys can do what the gamepad does
    virtual bool ShowsClock() const { return false; }       // redrawn every second
    virtual bool RedrawEveryFrame() const { return false; } // while someone is logged in
    virtual void HandleInput() = 0;                         // on the user's peer, in each frame
    virtual void Observe() {}                               // on the others
    virtual void Render(bool cursor) = 0;                   // fills _rows; the cursor blinks
    virtual void AddControls(std::vector<std::string>&) const {}
    virtual void OnLoggedIn() {}
    virtual void OnLoggedOut() {}
    virtual void ServerOnLogout() {}

    void Awake() override;
    void Update() override;

    bool LoggedIn() const { return _session == Session::In; }
    bool IsSenderAtStation(const Connection& sender) const {
        return station && station->IsOccupiedBy(sender);
    }
    const Player* User() const { return station ? station->Occupant() : nullptr; }
    static int CurrentDay();
    static const char* SpecimenKey(); // whether the egg is secured

    bool HasInput() const; // on the user's peer
    struct Pad {
        int x = 0, y = 0; // −1, 0 or 1
    };
    Pad PadHeld, PadPressed; // the keys that walk count, too, unless keys are text
    bool PadConfirmPressed() const { return PadConfirm(); } // by a key too, unless keys are text
    bool PadButtonConfirmPressed() const;                   // by a gamepad

    // The screen, row by row.
    std::vector<std::string> _rows;
    int columns = 64, lines = 24;
    int Inner() const { return columns - 4; } // the room in a row
    std::string Border() const;
    std::string Row(std::string_view text, int markStart = 0, int markWidth = 0) const;
    std::string Centre(std::string_view text) const;
    std::string Spread(std::string_view left, std::string_view right) const;
    std::string Header() const;
    void FitBody(size_t start, int count); // this many rows from `start` on
    void MarkDirty() { _dirty = true; }

    static std::string L(std::string_view key, std::initializer_list<FormatArgument> arguments = {});
    std::string LControls(const std::string& key) const; // with "_Pad" for a gamepad, if there is such a text

private:
    enum class Session : uint8_t { Unknown, Out, Booting, In, LoggingOut };

    void FollowSeat();
    Routine Boot();
    Routine LogOut();
    Routine TypeOut(std::string text, float hold);
    void ReadPad();
    const InputAction* PadConfirm() const; // while it is pressed
    bool CountsAsPad(const InputAction& action) const;
    void RenderIdle(bool cursor);
    void Show(const std::string& text);

    // Set by the template.
    float monospaceEm = 0.6f;            // the width of a letter
    std::string highlight = "#8cff8c1c"; // behind selected text
    float cursorBlink = 0.5f;
    float drawDistance = 25;
    float bootCharsPerSecond = 500, bootHold = 0.4f, logoutHold = 0.8f;

    Ref<ComputerStation> station; // above it
    Ref<UiText> screen;           // on the same object
    Session _session = Session::Unknown;
    RoutineHandle _sequence;
    bool _dirty = true;
    int _lastSecond = -1;
    bool _lastCursor = false;
    float _blinkOffset = 0; // so that neighbouring terminals don't blink together
};
