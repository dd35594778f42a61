#include "game/apps/terminal/TerminalApp.h"

#include "engine/data/Unicode.h"
#include "engine/input/InputDevice.h"
#include "engine/math/Random.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/UiText.h"
#include "game/apps/terminal/LabLore.h"
#include "game/computer/ScreenView.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/facility/LabGateway.h"
#include "game/input/ActiveInput.h"
#include "game/input/ControlGlyphs.h"
#include "game/player/Player.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(TerminalApp) {
    FIELDS(columns, lines, monospaceEm, highlight, cursorBlink, drawDistance, bootCharsPerSecond, bootHold,
           logoutHold);
    type.Requires<UiText>();
}

void TerminalApp::Awake() {
    station = gameObject.GetInParents<ComputerStation>();
    screen = gameObject.Get<UiText>();
    _blinkOffset = Dice().Value() * cursorBlink * 2;
}

int TerminalApp::CurrentDay() {
    const ShiftSummaryManager* summary = ShiftSummaryManager::Instance();
    constexpr int Last = 9999; // a host can send any day, and lists have a row for each
    return summary ? Clamp(summary->HudDay(), 1, Last) : 1;
}

const char* TerminalApp::SpecimenKey() {
    bool isSecured = std::ranges::any_of(LabGateway::All(), &LabGateway::HasOpened);
    return isSecured ? "Rec_Specimen_Secured" : "Rec_Specimen_Extraction";
}

// Logging in and out

void TerminalApp::FollowSeat() {
    bool isTaken = station->OccupantNetId() != 0;
    if (_session == Session::Unknown) { // players who join later see no greeting
        _session = isTaken ? Session::In : Session::Out;
        if (isTaken) OnLoggedIn();
        return;
    }
    bool isActive = _session == Session::Booting || _session == Session::In;
    if (isTaken == isActive) return;
    _sequence.Stop();
    if (!isTaken && IsServer()) ServerOnLogout();
    _sequence = StartRoutine(isTaken ? Boot() : LogOut());
}

Routine TerminalApp::Boot() {
    _session = Session::Booting;
    Words words = GetWords();
    co_await TypeOut(L("Term_Boot_Company") + "\n" + L(words.system, {LabLore::Facility}) + "\n\n" +
                         L("Term_Boot_Session") + "\n" + L(words.ready),
                     bootHold);
    _session = Session::In;
    OnLoggedIn();
    MarkDirty();
}

Routine TerminalApp::LogOut() {
    _session = Session::LoggingOut;
    co_await TypeOut(L("Term_Logout_1") + "\n" + L("Term_Logout_2"), logoutHold);
    OnLoggedOut();
    _session = Session::Out;
    MarkDirty();
}

Routine TerminalApp::TypeOut(std::string text, float hold) {
    std::u32string letters = ToUtf32(text);
    for (float shown = 0; bootCharsPerSecond > 0; co_await NextFrame()) {
        shown += bootCharsPerSecond * Time::UnscaledDelta();
        if (shown >= float(letters.size())) break;
        Show(EscapeMarkup(ToUtf8(letters.substr(0, size_t(shown)))) + "_");
    }
    Show(EscapeMarkup(text));
    if (hold > 0) co_await RealSeconds{hold};
}

// A frame

void TerminalApp::Update() {
    FollowSeat();
    if (_session == Session::Booting || _session == Session::LoggingOut) return;
    if (LoggedIn() && !IsLocalUser())
        Observe();
    else if (LoggedIn() && HasInput())
        ReadPad(), HandleInput();

    int second = ShowsClock() ? int(Time::SinceScene()) : 0;
    bool cursor = int64_t((Time::Unscaled() + _blinkOffset) / cursorBlink) % 2 == 0;
    _dirty |= second != _lastSecond || cursor != _lastCursor || (LoggedIn() && RedrawEveryFrame());
    if (!_dirty || !IsScreenInView(screen->rect, drawDistance)) return;
    _dirty = false, _lastSecond = second, _lastCursor = cursor;
    _rows.clear();
    LoggedIn() ? Render(cursor) : RenderIdle(cursor);
    std::string text;
    for (const std::string& row : _rows) text += (text.empty() ? "" : "\n") + row;
    Show(text);
}

void TerminalApp::RenderIdle(bool cursor) {
    const std::string body[] = {
        L("Term_Header"), L(GetWords().name, {LabLore::Facility}), "", L("Term_NoSession"), "",
        cursor ? "_" : ""};
    _rows = {Border()};
    FitBody(1, (lines - 2 - int(std::size(body))) / 2);
    for (const std::string& line : body) _rows.push_back(Row(Centre(line)));
    FitBody(1, lines - 2);
    _rows.push_back(Border());
}

void TerminalApp::Show(const std::string& text) {
    screen->text = monospaceEm > 0 ? fmt::format("<mspace={}em>{}", monospaceEm, text) : text;
}

// Input

// Unless a menu is open.
bool TerminalApp::HasInput() const {
    Player* player = IsLocalUser() ? Player::Local() : nullptr;
    return player && player->IsInputReady() && player->GameplayInput()->map.IsEnabled();
}

bool TerminalApp::CountsAsPad(const InputAction& action) const {
    const InputControl* control = action.ActiveControl();
    return !KeysAreText() || (control && control->device.layout.Is("Gamepad"));
}

void TerminalApp::ReadPad() {
    const auto& actions = *Player::Local()->GameplayInput();
    Vector2 way = actions.StationDPad.VectorWithTaps();
    if (CountsAsPad(actions.Move)) way = way + actions.Move.VectorWithTaps();
    auto direction = [](float tilt) { return int(tilt > 0.5f) - int(tilt < -0.5f); };
    Pad held{direction(way.x), direction(way.y)};
    // What is pressed again counts again, even if no frame saw it released.
    if (actions.Move.WasPressed() || actions.StationDPad.WasPressed()) PadHeld = {};
    PadPressed = {held.x != PadHeld.x ? held.x : 0, held.y != PadHeld.y ? held.y : 0};
    PadHeld = held;
}

const InputAction* TerminalApp::PadConfirm() const {
    const InputAction& jump = Player::Local()->GameplayInput()->Jump;
    return jump.WasPressed() && CountsAsPad(jump) ? &jump : nullptr;
}

bool TerminalApp::PadButtonConfirmPressed() const {
    const InputAction* jump = PadConfirm();
    return jump && jump->ActiveControl()->device.layout.Is("Gamepad");
}

void TerminalApp::AddPrompts(std::vector<std::string>& into) const {
    if (LoggedIn() && IsLocalUser()) AddControls(into);
}

// Rows

std::string TerminalApp::Border() const { return "+" + std::string(size_t(columns - 2), '-') + "+"; }

std::string TerminalApp::Row(std::string_view text, int markStart, int markWidth) const {
    using TerminalText::Fit;
    std::string fitting = Fit(text, Inner());
    if (markWidth < 1) return "| " + EscapeMarkup(fitting) + " |";
    std::string before = Fit(fitting, Clamp(markStart, 0, Inner()));
    std::string marked = Fit(fitting.substr(before.size()), std::min(markWidth, Inner() - markStart));
    return fmt::format("| {}<mark={}>{}</mark>{} |", EscapeMarkup(before), highlight, EscapeMarkup(marked),
                       EscapeMarkup(fitting.substr(before.size() + marked.size())));
}

std::string TerminalApp::Centre(std::string_view text) const {
    return std::string(size_t(std::max(0, Inner() - TerminalText::Width(text)) / 2), ' ') + std::string(text);
}

std::string TerminalApp::Spread(std::string_view left, std::string_view right) const {
    int room = Inner() - TerminalText::Width(left) - TerminalText::Width(right);
    return std::string(left) + std::string(size_t(std::max(room, 1)), ' ') + std::string(right);
}

std::string TerminalApp::Header() const {
    return Row(Spread(L("Term_Header"), L(GetWords().name, {LabLore::Facility})));
}

void TerminalApp::FitBody(size_t start, int count) { _rows.resize(start + size_t(count), Row("")); }

std::string TerminalApp::L(std::string_view key, std::initializer_list<FormatArgument> arguments) {
    return LocalizationManager::Get(key, arguments);
}

std::string TerminalApp::LControls(const std::string& key) const {
    if (!IsLocalUser() || !ActiveInput::UsingGamepad() || !LocalizationManager::Has(key + "_Pad"))
        return L(key);
    return ControlGlyphs::Substitute(L(key + "_Pad"), false);
}
