#include "game/apps/terminal/BrickApp.h"

#include "engine/data/Unicode.h"
#include "engine/input/Input.h"
#include "engine/math/Random.h"
#include "engine/objects/Time.h"
#include "engine/ui/canvas/UiText.h"
#include "game/input/InputPromptHelper.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"

#include <algorithm>

DESCRIBE_RECORD(ScoreEntry, name, score)
COMPONENT_CLASS(BrickApp) {
    FIELDS(seededScores, tableSize, overSeconds, snapshotRate);
    COMMAND(CmdSnapshot, AnyClient);
    COMMAND(CmdClearPlaced, AnyClient);
    COMMAND(CmdSubmitScore, AnyClient);
}

void BrickApp::Awake() {
    Super::Awake();
    _game.width = Inner(), _game.height = lines - 5;
    _game.Reset();
}

void BrickApp::OnServerStart() {
    for (const ScoreEntry& entry : seededScores) _table.Add(entry);
}

void BrickApp::ServerOnLogout() {
    _sPhase = BrickGame::Title;
    _sPlacedRank = 0;
}

// Playing

bool BrickApp::ClaimsKey(Key key) const {
    static const Key claimed[] = {Key::Space, Key::Enter, Key::NumpadEnter, Key::LeftArrow, Key::RightArrow};
    return LoggedIn() && std::find(std::begin(claimed), std::end(claimed), key) != std::end(claimed);
}

void BrickApp::HandleInput() {
    const Input& input = Input::Current();
    bool confirms = PadConfirmPressed() || input.WasPressed(Key::Space) || input.WasPressed(Key::Enter) ||
                    input.WasPressed(Key::NumpadEnter);
    bool right = PadHeld.x > 0 || input.IsHeld(Key::RightArrow);
    bool left = PadHeld.x < 0 || input.IsHeld(Key::LeftArrow);
    BrickGame::Phase before = _game.phase;
    Play(int(right) - int(left), confirms);
    if (_game.phase != before || Time::Unscaled() >= _nextSnapshot) SendSnapshot();
}

void BrickApp::Play(int steer, bool confirms) {
    float step = Min(Time::Delta(), 0.05f);
    double now = Time::Unscaled();
    switch (_game.phase) {
    case BrickGame::Title:
        if (!confirms) return;
        _game.Reset();
        _game.phase = BrickGame::Serve;
        return Send<&BrickApp::CmdClearPlaced>();
    case BrickGame::Serve:
        _game.Steer(step, steer);
        if (confirms) _game.Launch(Dice().Value() < 0.5f);
        return;
    case BrickGame::Playing:
        _game.Steer(step, steer);
        _game.Step(step);
        if (_game.phase != BrickGame::Over) return;
        _overUntil = now + overSeconds;
        return Send<&BrickApp::CmdSubmitScore>(_game.score);
    case BrickGame::Over:
        if (now >= _overUntil || (confirms && now >= _overUntil - overSeconds + 0.75))
            _game.phase = BrickGame::Title;
    }
}

// For the spectators

void BrickApp::SendSnapshot() {
    _nextSnapshot = Time::Unscaled() + 1 / snapshotRate;
    Send<&BrickApp::CmdSnapshot>(uint8_t(_game.phase), _game.paddle, _game.ballX, _game.ballY, _game.bricks,
                                 _game.score, uint8_t(_game.lives), uint8_t(_game.wave));
}

void BrickApp::CmdSnapshot(Connection& sender, uint8_t phase, float paddle, float ballX, float ballY,
                           uint64_t bricks, int score, uint8_t lives, uint8_t wave) {
    if (!IsSenderAtStation(sender) || phase > BrickGame::Over) return;
    float width = float(_game.width), height = float(_game.height);
    _sPhase = phase;
    _sPaddle = Clamp(paddle, 0.0f, width - _game.paddleWidth);
    _sBallX = Clamp(ballX, 0.0f, width), _sBallY = Clamp(ballY, 0.0f, height + 1);
    _sBricks = bricks;
    _sScore = Clamp(score, 0, BrickGame::MaxScore);
    _sLives = std::min(lives, uint8_t(_game.startLives)), _sWave = std::min(wave, uint8_t(99));
}

void BrickApp::Observe() {
    _game.phase = BrickGame::Phase(_sPhase.Get());
    _game.paddle = _sPaddle, _game.ballX = _sBallX, _game.ballY = _sBallY;
    _game.bricks = _sBricks;
    _game.score = _sScore, _game.lives = _sLives, _game.wave = _sWave;
}

// The best

void BrickApp::CmdClearPlaced(Connection& sender) {
    if (IsSenderAtStation(sender)) _sPlacedRank = 0;
}

// Only letters and digits that every terminal has.
std::string BrickApp::Initials(std::string_view name) {
    std::string initials;
    for (char32_t c : ToUtf32(name)) {
        bool fits = (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
        if (fits && initials.size() < 3) initials += char(UpperCase(c));
    }
    initials.resize(3, '-');
    return initials;
}

void BrickApp::CmdSubmitScore(Connection& sender, int score) {
    if (!IsSenderAtStation(sender)) return;
    _sPlacedRank = 0;
    if (score < 1) return;
    score = std::min(score, BrickGame::MaxScore);
    int place = 0;
    while (place < int(_table.Size()) && _table[size_t(place)].score >= score) ++place;
    if (place >= tableSize) return;
    const Player* player = User();
    const PlayerController* controller = player ? player->playerController.Get() : nullptr;
    std::string name = controller ? controller->steamName.Get() : "";
    if (controller && name.empty()) name = "P" + std::to_string(controller->index + 1);
    _table.Insert(size_t(place), {Initials(name), score});
    while (int(_table.Size()) > tableSize) _table.RemoveAt(_table.Size() - 1);
    _sPlacedRank = place + 1;
}

// The screen

void BrickApp::AddControls(std::vector<std::string>& into) const {
    const auto& actions = *Player::Local()->GameplayInput();
    if (_game.phase == BrickGame::Serve || _game.phase == BrickGame::Playing) {
        std::string move = InputPromptHelper::GetPartsGlyph(actions.Move, "left", "right");
        into.push_back(InputPromptHelper::Prompt(std::span(&move, 1), "Prompt_Move"));
    }
    if (_game.phase == BrickGame::Title)
        into.push_back(InputPromptHelper::Prompt(actions.Jump, "Prompt_Start"));
    if (_game.phase == BrickGame::Serve)
        into.push_back(InputPromptHelper::Prompt(actions.Jump, "Prompt_Launch"));
}

void BrickApp::Render(bool cursor) {
    int best = std::max(_game.score, _table.Empty() ? 0 : _table[0].score);
    std::string status = L("Brk_Score", {FormatValue(_game.score, "D6")}) + "    " +
                         L("Brk_Lives", {std::string(size_t(std::max(_game.lives, 0)), 'o')}) + "    " +
                         L("Brk_Wave", {FormatValue(_game.wave, "D2")});
    _rows = {Border(), Header(), Row(Spread(status, L("Brk_Hi", {FormatValue(best, "D6")}))), Border()};
    if (_game.phase == BrickGame::Title)
        DrawTitle(cursor);
    else if (_game.phase == BrickGame::Over)
        DrawOver();
    else
        DrawField();
    FitBody(4, _game.height);
    _rows.push_back(Border());
}

void BrickApp::DrawTitle(bool cursor) {
    for (const std::string& line :
         {std::string(), L("Brk_Title"), std::string(), L("Brk_HighScores"), std::string()})
        _rows.push_back(Row(Centre(line)));
    for (size_t i = 0; i < std::min(_table.Size(), size_t(tableSize)); ++i)
        _rows.push_back(
            Row(Centre(FormatText("{0:D2}   {1}   {2:D6}", {i + 1, _table[i].name, _table[i].score}))));
    _rows.insert(_rows.end(), {Row(""), Row(cursor ? Centre(L("Brk_PressStart")) : "")});
}

void BrickApp::DrawField() {
    constexpr const char* art[] = {"[###]", "[===]", "[:::]", "[+++]"};
    for (int row = 0; row < _game.height; ++row) {
        std::string line(size_t(_game.width), ' ');
        for (int column = 0; column < _game.BrickColumns(); ++column)
            if (_game.HasBrick(column, row))
                line.replace(size_t(column * BrickGame::BrickWidth), BrickGame::BrickWidth,
                             art[row - BrickGame::BrickTop]);
        if (row == _game.PaddleRow()) {
            auto width = size_t(_game.paddleWidth);
            line.replace(std::min(size_t(RoundToInt(_game.paddle)), line.size() - width), width, width, '#');
        }
        if (row == ToInt(_game.ballY))
            line[size_t(Clamp(RoundToInt(_game.ballX - 0.5f), 0, _game.width - 1))] = 'O';
        _rows.push_back(Row(line));
    }
}

void BrickApp::DrawOver() {
    FitBody(4, std::max(_game.height / 2 - 3, 1));
    _rows.insert(_rows.end(), {Row(Centre(L("Brk_GameOver"))), Row(""),
                               Row(Centre(L("Brk_Score", {FormatValue(_game.score, "D6")})))});
    if (_sPlacedRank >= 1)
        _rows.insert(_rows.end(),
                     {Row(""), Row(Centre(L("Brk_NewHigh", {FormatValue(_sPlacedRank.Get(), "D2")})))});
}
