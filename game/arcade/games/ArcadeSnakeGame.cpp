/*
 * Moves a snake on the server and draws it on each peer. OnGameUpdate counts down to the next
 * Tick, which takes at most one queued turn, moves the head and records a snapshot. A blocked step
 * goes to HoldDeath, which leaves a short window in which TryLateTurn can still restore an older
 * snapshot and replay from it. Clients send only a direction and the step they saw; the synced
 * cells, food, score and step come back to them.
 */
#include "game/arcade/games/ArcadeSnakeGame.h"

#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "game/arcade/cabinet/ArcadeJoystickStation.h"
#include "game/player/Player.h"

#include <algorithm>

COMPONENT_CLASS(ArcadeSnakeGame) {
    FIELDS(gridWidth, gridHeight, startLength, tickInterval, speedUpPerFood, minTickInterval, turnGrace,
           playArea, cellPrefab, snakeHeadColor, snakeBodyColor, foodColor, scoreText, eatSound, deathSound,
           perfectSound);
    COMMAND(CmdSetDirection, AnyClient);
    RPC(RpcPlaySfx);
}

namespace {
constexpr size_t MaxQueuedTurns = 3;
constexpr int MaxRewindSteps = 2;
constexpr float MaxDeathGrace = 0.5f;
}

// The snake, on the server

void ArcadeSnakeGame::OnGameStart() {
    std::vector<int> cells;
    // The head comes first and the body trails to its left, so the first move, to the right, is
    // clear. On a 20 by 15 grid a length of 3 gives (10, 7), (9, 7), (8, 7), packed as 150, 149,
    // 148.
    for (int i = 0; i < startLength; ++i) cells.push_back(Pack({gridWidth / 2 - i, gridHeight / 2}));
    SetCells(cells);
    _direction = Directions[1];
    _turns.clear();
    _score = _step = 0;
    _food = -1;
    _tickTimer = TickInterval();
    _dyingFor = -1;
    _dead = _granted = false;
    SpawnFood();
    _history.clear();
    // Comes after SpawnFood, because TryLateTurn compares the food of the snapshots and needs the
    // real one in the first.
    Record();
}

void ArcadeSnakeGame::OnGameReset() {
    _score = 0;
    _food = -1;
    _cells.Clear();
    _history.clear();
    _dyingFor = -1;
}

void ArcadeSnakeGame::SetCells(const std::vector<int>& cells) {
    _cells.Clear();
    for (int cell : cells) _cells.Add(cell);
}

void ArcadeSnakeGame::Record() {
    _history.push_back({_cells, _direction, _food});
    // Keeps the present step and the two before it. The last snapshot must belong to _step, since
    // TryLateTurn counts back from the end.
    if (_history.size() > size_t(MaxRewindSteps + 1)) _history.erase(_history.begin());
}

void ArcadeSnakeGame::SpawnFood() {
    // Choosing from a list of free cells takes one draw however full the board is, and an empty
    // list shows that the snake fills it, which ends the game.
    std::vector<int> free;
    const std::vector<int>& cells = _cells;
    for (int cell = 0; cell < gridWidth * gridHeight; ++cell)
        if (std::ranges::find(cells, cell) == cells.end()) free.push_back(cell);
    if (!free.empty()) {
        _food = free[size_t(Dice().Int(0, int(free.size())))];
        return;
    }
    Send<&ArcadeSnakeGame::RpcPlaySfx>(SnakeSfx::Perfect, 1.0f);
    int score = _score;
    EndGame(Winner::Tie, "Arcade_Result_PerfectScore", {score});
    ServerReportArcadeScore(WorkOrderVerb::ArcadeSnakeScore, score);
}

void ArcadeSnakeGame::OnGameUpdate(float dt) {
    if (_dead) return;
    if (_dyingFor >= 0) {
        // No Tick runs while death is pending, so the board stays as it was before the blocked
        // step.
        if ((_dyingFor += dt) >= _deathGrace) Die();
        return;
    }
    if (IsAttractMode()) SteerByItself();
    if ((_tickTimer -= dt) > 0) return;
    // Adding keeps the overshoot: a tick that comes 0.01 s late makes the next wait 0.01 s
    // shorter, so the frame rate doesn't change the pace.
    _tickTimer += TickInterval();
    if (!Tick()) HoldDeath();
}

// The tail makes room in the same step, unless the snake grows.
bool ArcadeSnakeGame::IsFree(Cell cell) const {
    const std::vector<int>& cells = _cells;
    // Needs at least one cell, or there is no last one to leave out.
    auto end = Pack(cell) == _food ? cells.end() : cells.end() - 1;
    // The grid test is needed beside the search, as cells off the grid can pack to a real one:
    // with a width of 20, (20, 3) gives 80, which is also (0, 4).
    return IsOnGrid(cell) && std::find(cells.begin(), end, Pack(cell)) == end;
}

bool ArcadeSnakeGame::Tick() {
    if (!_turns.empty()) {
        // The turn is used up even if the step then fails, which leaves _direction different from
        // the last snapshot's.
        _direction = _turns.front();
        _turns.pop_front();
    }
    Cell head = Unpack(_cells[0]) + _direction;
    if (!IsFree(head)) return false;
    bool eats = Pack(head) == _food;
    // The head goes in before Eat, so that SpawnFood counts its cell as taken and the length test
    // includes it.
    _cells.Insert(0, Pack(head));
    if (eats)
        Eat();
    else
        _cells.RemoveAt(_cells.Size() - 1);
    _step = _step + 1;
    Record();
    return true;
}

void ArcadeSnakeGame::Eat() {
    _score = _score + 1;
    // The pitch rises by 0.02 with each food and stops at 1.4, from a score of 20 on.
    Send<&ArcadeSnakeGame::RpcPlaySfx>(SnakeSfx::Eat, 1 + float(std::min(_score.Get(), 20)) * 0.02f);
    // Granted once a game, when the snake covers half the grid: 150 cells of 300.
    if (2 * int(_cells.Size()) >= gridWidth * gridHeight && !std::exchange(_granted, true))
        ServerGrantPlayers("PERFECT_SNAKE");
    SpawnFood();
}

// Death, and late turns

void ArcadeSnakeGame::HoldDeath() {
    // With the default turnGrace this is 0.15 s for a player without delay and at most 0.65 s, as
    // the round trip is capped at 0.5 s.
    _deathGrace = IsAttractMode() ? 0 : OccupantRoundTrip() + turnGrace;
    if (_deathGrace > 0)
        _dyingFor = 0;
    else
        Die();
}

void ArcadeSnakeGame::Die() {
    _dead = true;
    Send<&ArcadeSnakeGame::RpcPlaySfx>(SnakeSfx::Death, 1.0f);
    int score = _score;
    EndGame(Winner::Tie, "Arcade_Result_GameOverScore", {score});
    ServerReportArcadeScore(WorkOrderVerb::ArcadeSnakeScore, score);
}

float ArcadeSnakeGame::OccupantRoundTrip() const {
    // The left side counts if a human plays there, otherwise the right. Without a station,
    // occupant or connection the delay is 0.
    const Side& side = _left.human ? _left : _right;
    const Player* player = side.station ? side.station->Occupant() : nullptr;
    const Connection* client = player ? player->Owner() : nullptr;
    return client ? Min(float(client->RoundTrip()), MaxDeathGrace) : 0;
}

void ArcadeSnakeGame::CmdSetDirection(Connection& sender, int direction, int seenStep) {
    bool isPlayer = IsPlayedBy(sender, true) || IsPlayedBy(sender, false);
    // The command is open to any client, so the sender must be playing here, and the direction
    // must be in range before it indexes Directions.
    if (!isPlayer || _dead || direction < 0 || direction > 3) return;
    Cell turn = Directions[direction];
    // If the rewind is refused and the snake still lives, the turn is queued below like any other.
    if ((seenStep < _step || _dyingFor >= 0) && TryLateTurn(turn, seenStep)) return;
    if (_dyingFor >= 0) return;
    // Compared with the last queued turn, not the present direction: going right, a quick up and
    // left both count, though left alone would be a reversal.
    Cell last = _turns.empty() ? _direction : _turns.back();
    if (turn == last || turn == -last || _turns.size() >= MaxQueuedTurns) return;
    _turns.push_back(turn);
}

// Goes back to the step the player saw, if the snake has only gone straight since, and replays from there.
bool ArcadeSnakeGame::TryLateTurn(Cell turn, int seenStep) {
    // Widened to 64 bits because seenStep comes from the client, and the difference of two ints
    // could overflow.
    int64_t back = int64_t(_step) - seenStep;
    if (back < 0 || back > MaxRewindSteps || back >= int64_t(_history.size()) || !_turns.empty())
        return false;
    size_t then = _history.size() - 1 - size_t(back);
    const Snapshot seen = _history[then];
    // The turn must lie across the course. _direction may already hold a turn whose step was
    // blocked, so a snake that has just turned into something isn't rewound.
    if (!(seen.direction == _direction) || turn == _direction || turn == -_direction) return false;
    // Food that changed means the snake has eaten since. Refusing then means that score and sounds
    // never have to be undone.
    for (size_t i = then + 1; i < _history.size(); ++i)
        if (!(_history[i].direction == seen.direction) || _history[i].food != seen.food) return false;

    bool wasDying = std::exchange(_dyingFor, -1) >= 0;
    _history.resize(then + 1);
    _step = seenStep;
    SetCells(seen.cells);
    _turns = {turn};
    // A pending death adds the blocked step to the replay. Seen at step 10, now dying at step 12:
    // back is 2, so three ticks run and the snake ends at step 13. The state is tested because
    // eating the last food ends the game.
    for (int64_t i = 0, steps = back + wasDying; i < steps && GetState() == State::Playing; ++i)
        if (!Tick()) {
            // If the late turn itself is blocked, the snake dies without another grace; a later
            // blocked step gets the usual one.
            i == 0 ? Die() : HoldDeath();
            break;
        }
    return true;
}

// Heads for the food by the shortest way that isn't immediately deadly.
void ArcadeSnakeGame::SteerByItself() {
    if (_cells.Empty() || _food < 0) return;
    Cell head = Unpack(_cells[0]), food = Unpack(_food), best = _direction;
    int nearest = 1 << 20;
    for (Cell way : Directions) {
        Cell next = head + way;
        int distance = std::abs(next.x - food.x) + std::abs(next.y - food.y);
        // On equal distances the first way in Directions wins. If no way is free, best stays
        // straight ahead and the next Tick fails.
        if (way == -_direction || !IsFree(next) || distance >= nearest) continue;
        nearest = distance;
        best = way;
    }
    _turns = {best};
}

// On every peer

void ArcadeSnakeGame::GameUpdate(float) {
    const Side* own = LocalSide();
    if (!own) return;
    int presses = own->station->TakeDirectionPresses();
    if (GetState() != State::Playing) return;
    constexpr float Threshold = 0.6f;
    auto held = [](float value) { return value > Threshold ? 1 : value < -Threshold ? -1 : 0; };
    int x = held(own->station->HorizontalInput()), y = held(own->station->VerticalInput());
    // A stick counts only when it enters a direction, not while it is held there. Bits 1, 2, 4, 8
    // stand for up, right, down, left, in the order of Directions.
    if (y != 0 && y != _heldY) presses |= y > 0 ? 1 : 4;
    if (x != 0 && x != _heldX) presses |= x > 0 ? 2 : 8;
    _heldX = x, _heldY = y;
    // Vertical goes first, so up and left in one frame turn a snake that is going right around;
    // left first would be refused as a reversal.
    for (int direction : {0, 2, 1, 3})
        if (presses >> direction & 1) Send<&ArcadeSnakeGame::CmdSetDirection>(direction, _step.Get());
}

void ArcadeSnakeGame::RpcPlaySfx(SnakeSfx sfx, float pitch) {
    const Sound* sounds[] = {&eatSound, &deathSound, &perfectSound};
    // The number comes over the network, so it is checked before it indexes the array.
    if (!IsMuted() && size_t(sfx) < std::size(sounds))
        SoundFX::PlayAt(*sounds[size_t(sfx)], AudioPosition(), pitch);
}

void ArcadeSnakeGame::ApplyVisuals() {
    if (scoreText) scoreText->text = std::to_string(_score);
    _pieces.Begin();
    bool isShown = GetState() == State::Playing || GetState() == State::GameOver;
    if (isShown && playArea && cellPrefab) {
        Vector2 area = playArea->Size(), size(area.x / float(gridWidth), area.y / float(gridHeight));
        auto show = [&](int packed, Color color) {
            Cell cell = Unpack(packed);
            RectTransform& piece = _pieces.Add(*cellPrefab, playArea->gameObject);
            piece.SetSize(size - Vector2(1, 1));
            // Measured from the middle of the area: if it is 200 wide with 20 columns, column 0
            // has its centre at 10 * 0.5 - 100 = -95.
            piece.SetAnchoredPosition(size * Vector2(float(cell.x) + 0.5f, float(cell.y) + 0.5f) - area / 2);
            piece.gameObject.Get<UiImage>()->color = color;
        };
        size_t shown = std::min(_cells.Size(), size_t(gridWidth * gridHeight)); // a host may claim more
        for (size_t i = 0; i < shown; ++i) show(_cells[i], i == 0 ? snakeHeadColor : snakeBodyColor);
        if (_food >= 0) show(_food, foodColor);
    }
    _pieces.End();
}
