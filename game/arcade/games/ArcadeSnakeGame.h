// The snake. It moves on the server. A turn names the step its player saw, so that it counts even over a slow line: the
// server goes back up to two steps for it, and lets no snake die before a late turn could have arrived.
#pragma once

#include "game/arcade/cabinet/ArcadeGameBase.h"
#include "game/arcade/cabinet/ScreenPieces.h"

#include <deque>

class ArcadeSnakeGame : public ArcadeGameBase {
    COMPONENT(ArcadeSnakeGame, ArcadeGameBase);

public:
    const std::vector<int>& Cells() const { return _cells; } // the head first
    int Food() const { return _food; }
    int Steps() const { return _step; }

protected:
    bool IsSinglePlayer() const override { return true; }
    int HighScore() const override { return _score; }
    const char* GetCountdownEndMessage() const override { return "Arcade_Countdown_Go"; }
    void OnGameStart() override;
    void OnGameUpdate(float dt) override;
    void OnGameReset() override;
    void GameUpdate(float dt) override;
    void ApplyVisuals() override;
    void OnStateChanged(State, State) override { _heldX = _heldY = 0; }

private:
    enum class SnakeSfx : uint8_t { Eat, Death, Perfect };
    struct Cell {
        int x = 0, y = 0;
        bool operator==(const Cell&) const = default;
        Cell operator+(Cell b) const { return {x + b.x, y + b.y}; }
        Cell operator-() const { return {-x, -y}; }
    };
    struct Snapshot {
        std::vector<int> cells;
        Cell direction;
        int food;
    };
    static constexpr Cell Directions[] = {{0, 1}, {1, 0}, {0, -1}, {-1, 0}}; // up, right, down, left

    int Pack(Cell cell) const { return cell.x + cell.y * gridWidth; }
    Cell Unpack(int cell) const { return {cell % gridWidth, cell / gridWidth}; }
    bool IsOnGrid(Cell cell) const {
        return cell.x >= 0 && cell.y >= 0 && cell.x < gridWidth && cell.y < gridHeight;
    }
    bool IsFree(Cell cell) const; // for the head's next move
    float TickInterval() const { return Max(tickInterval - speedUpPerFood * float(_score), minTickInterval); }
    void SetCells(const std::vector<int>& cells);

    bool Tick(); // false when it can't go on
    void Eat();
    void SpawnFood();
    void Record();
    void HoldDeath();
    void Die();
    float OccupantRoundTrip() const;
    bool TryLateTurn(Cell turn, int seenStep);
    void SteerByItself();

    void CmdSetDirection(Connection& sender, int direction, int seenStep);
    void RpcPlaySfx(SnakeSfx sfx, float pitch);

    // Set in the scene.
    int gridWidth = 20, gridHeight = 15, startLength = 3;
    float tickInterval = 0.15f, speedUpPerFood = 0.003f, minTickInterval = 0.06f;
    float turnGrace = 0.15f; // added to the player's delay, until death is certain
    Ref<RectTransform> playArea;
    Ref<GameObject> cellPrefab;
    Color snakeHeadColor{0, 1, 0}, snakeBodyColor{0, 0.7f, 0}, foodColor{1, 0, 0};
    Ref<UiText> scoreText;
    Sound eatSound, deathSound, perfectSound;

    Sync<int> _score{this}, _food{this, -1}, _step{this};
    SyncList<int> _cells{this};

    // The server's
    Cell _direction;
    std::deque<Cell> _turns; // not taken yet
    std::vector<Snapshot> _history;
    float _tickTimer = 0, _dyingFor = -1, _deathGrace = 0; // below 0: it lives
    bool _dead = false, _granted = false;

    int _heldX = 0, _heldY = 0; // the stick, in the last frame
    ScreenPieces _pieces;
};
