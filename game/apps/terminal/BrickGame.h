// A ball, a paddle and a wall of bricks, measured in columns and rows of letters. Each cleared wall makes room for the
// next, and a faster ball.
#pragma once

#include <cstdint>

struct BrickGame {
    enum Phase : uint8_t { Title, Serve, Playing, Over };
    static constexpr int BrickWidth = 5, BrickRows = 4, BrickTop = 2, MaxBrickColumns = 15;
    static constexpr int MaxScore = 9999999;

    // The size of the field, to fit its screen.
    int width = 60, height = 19;
    int startLives = 3;
    float ballSpeed = 22, speedPerWave = 3; // columns a second
    float paddleSpeed = 45, paddleWidth = 9;
    float rowAspect = 0.5f; // a row is as high as two columns are wide

    Phase phase = Title;
    float paddle = 0; // its left edge
    float ballX = 0, ballY = 0, vx = 0, vy = 0;
    uint64_t bricks = 0; // one bit each, row by row from the top
    int score = 0, lives = 0, wave = 1;

    void Reset();
    void Steer(float seconds, int direction); // the paddle; before the serve, the ball rests on it
    void Launch(bool right);
    void Step(float seconds);

    int BrickColumns() const;
    int PaddleRow() const { return height - 2; }
    bool HasBrick(int column, int row) const { return bricks & BrickBit(column, row); }

private:
    uint64_t FullWall() const;
    uint64_t BrickBit(int column, int row) const;
    void Aim(float x, float y);
    void Move(float seconds);
    bool BreakBrick(float x, float y);
};
