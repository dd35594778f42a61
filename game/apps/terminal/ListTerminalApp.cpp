#include "game/apps/terminal/ListTerminalApp.h"

#include "engine/input/Input.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/UiText.h"
#include "game/input/ActiveInput.h"
#include "game/input/InputPromptHelper.h"
#include "game/player/Player.h"

#include <algorithm>

COMPONENT_CLASS(ListTerminalApp) {
    FIELDS(repeatDelay, repeatInterval);
    COMMAND(CmdSetListView, AnyClient);
}

// The view, and how the others get it

void ListTerminalApp::CopyView(const View& view) {
    _syncTab = view.tab;
    _syncRow0 = view.rows[0], _syncRow1 = view.rows[1], _syncRow2 = view.rows[2];
    _syncDetail = view.detail;
}

void ListTerminalApp::CmdSetListView(Connection& sender, int tab, int row0, int row1, int row2, bool detail) {
    if (!IsSenderAtStation(sender)) return;
    CopyView(
        {Clamp(tab, 0, TabCount() - 1), {std::max(row0, 0), std::max(row1, 0), std::max(row2, 0)}, detail});
}

void ListTerminalApp::Observe() {
    // A host can send any number, and the tab is an index into the list of rows.
    View synced{Clamp(_syncTab.Get(), 0, TabCount() - 1), {_syncRow0, _syncRow1, _syncRow2}, _syncDetail};
    if (synced == _view) return;
    _view = synced;
    MarkDirty();
}

void ListTerminalApp::OnLoggedIn() {
    Observe();
    _repeatDir = 0;
}

// A row that no longer exists counts as the last one.
int ListTerminalApp::SelectedRow() const {
    return Clamp(_view.rows[size_t(_view.tab)], 0, std::max(RowCount(_view.tab) - 1, 0));
}

// Browsing

bool ListTerminalApp::ClaimsKey(Key key) const {
    static const Key claimed[] = {Key::Space,     Key::Enter,      Key::NumpadEnter, Key::Backspace,
                                  Key::LeftArrow, Key::RightArrow, Key::UpArrow,     Key::DownArrow};
    return LoggedIn() && std::find(std::begin(claimed), std::end(claimed), key) != std::end(claimed);
}

static bool Pressed(auto... keys) { return (Input::Current().WasPressed(keys) || ...); }

// Once when a key goes down, and repeatedly while it is held.
int ListTerminalApp::ReadSteps() {
    bool up = PadPressed.y > 0 || Pressed(Key::UpArrow);
    bool down = PadPressed.y < 0 || Pressed(Key::DownArrow);
    double now = Time::Unscaled();
    if (up || down) {
        _repeatAt = now + repeatDelay;
        return _repeatDir = up ? -1 : 1;
    }
    const Input& input = Input::Current();
    bool isHeld = _repeatDir < 0 ? PadHeld.y > 0 || input.IsHeld(Key::UpArrow)
                                 : PadHeld.y < 0 || input.IsHeld(Key::DownArrow);
    if (!isHeld) _repeatDir = 0;
    if (_repeatDir == 0 || now < _repeatAt) return 0;
    _repeatAt = now + repeatInterval;
    return _repeatDir;
}

void ListTerminalApp::HandleInput() {
    bool changed = Move(ReadSteps());
    if (PadPressed.x < 0 || Pressed(Key::LeftArrow)) changed |= SwitchTab(-1);
    if (PadPressed.x > 0 || Pressed(Key::RightArrow)) changed |= SwitchTab(1);
    changed |= OpenOrClose();
    if (!changed) return;
    MarkDirty();
    Send<&ListTerminalApp::CmdSetListView>(_view.tab, _view.rows[0], _view.rows[1], _view.rows[2],
                                           _view.detail);
}

bool ListTerminalApp::Move(int steps) {
    if (steps == 0 || _view.detail || RowCount(_view.tab) == 0) return false;
    int row = Clamp(SelectedRow() + steps, 0, RowCount(_view.tab) - 1);
    return row != std::exchange(_view.rows[size_t(_view.tab)], row);
}

bool ListTerminalApp::SwitchTab(int steps) {
    if (TabCount() < 2) return false;
    _view.tab = (_view.tab + steps + TabCount()) % TabCount();
    _view.detail = false;
    return true;
}

// A gamepad's one button does both.
bool ListTerminalApp::OpenOrClose() {
    bool button = PadButtonConfirmPressed();
    bool confirms = PadConfirmPressed() || Pressed(Key::Enter, Key::NumpadEnter, Key::Space);
    bool isWanted = _view.detail ? button || Pressed(Key::Backspace)
                                 : confirms && RowCount(_view.tab) > 0 && CanOpen(_view.tab, SelectedRow());
    if (isWanted) _view.detail = !_view.detail;
    return isWanted;
}

void ListTerminalApp::AddControls(std::vector<std::string>& into) const {
    const auto& actions = *Player::Local()->GameplayInput();
    bool browses = !_view.detail && RowCount(_view.tab) > 0, hasTabs = TabCount() > 1;
    bool opens = browses && CanOpen(_view.tab, SelectedRow());
    auto add = [&](std::string glyph, const char* label) {
        into.push_back(InputPromptHelper::Prompt(std::span(&glyph, 1), label));
    };
    if (ActiveInput::UsingGamepad()) {
        if (browses || hasTabs)
            add(InputPromptHelper::GetGlyph(actions.Move), !browses  ? "Prompt_Tab"
                                                           : hasTabs ? "Prompt_Browse"
                                                                     : "Prompt_Select");
    } else {
        if (browses) add(InputPromptHelper::GetPartsGlyph(actions.Move, "up", "down"), "Prompt_Select");
        if (hasTabs) add(InputPromptHelper::GetPartsGlyph(actions.Move, "left", "right"), "Prompt_Tab");
    }
    std::string confirm = InputPromptHelper::GetGlyph(actions.Jump);
    if (opens) add(confirm, "Prompt_Open");
    if (_view.detail)
        add(ActiveInput::UsingGamepad() ? confirm : InputPromptHelper::GetKeyGlyph("backspace"),
            "Prompt_Back");
}

// The screen

void ListTerminalApp::Render(bool cursor) {
    _rows = {Border(), Header(), Row(SubHeader()), Border(), TabRow(), Border()};
    _view.detail ? DrawDetail(_view.tab, SelectedRow()) : DrawList();
    FitBody(6, lines - 9);
    int count = RowCount(_view.tab);
    std::string counter = count > 0 ? FormatText("{0:D4}/{1:D4}", {SelectedRow() + 1, count}) : "";
    _rows.insert(_rows.end(), {Border(), Row(Spread("", counter + (cursor ? " _" : "  "))), Border()});
}

std::string ListTerminalApp::TabRow() const {
    std::string row;
    int markStart = 0, markWidth = 0;
    for (int tab = 0; tab < TabCount(); ++tab) {
        if (tab > 0) row += "   ";
        bool isOpen = tab == _view.tab;
        std::string label = (isOpen ? "[ " : "  ") + TabName(tab) + (isOpen ? " ]" : "  ");
        if (isOpen) markStart = TerminalText::Width(row), markWidth = TerminalText::Width(label);
        row += label;
    }
    return Row(row, markStart, markWidth);
}

// The selected row stays in the middle, except near the ends.
void ListTerminalApp::DrawList() {
    int count = RowCount(_view.tab), visible = lines - 10, selected = SelectedRow();
    _rows.push_back(Row(ListHeader(_view.tab)));
    if (count == 0) _rows.insert(_rows.end(), {Row(""), Row(Centre(EmptyText(_view.tab)))});
    int first = Clamp(selected - visible / 2, 0, std::max(0, count - visible));
    for (int row = first; row < std::min(count, first + visible); ++row)
        _rows.push_back(Row(ListRow(_view.tab, row), 0, row == selected ? Inner() : 0));
}
