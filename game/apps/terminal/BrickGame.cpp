#include "game/apps/terminal/BrickGame.h"

#include "engine/math/Vector.h"

#include <algorithm>

int BrickGame::BrickColumns() const { return std::min(width / BrickWidth, MaxBrickColumns); }

uint64_t BrickGame::FullWall() const { return (uint64_t(1) << (BrickRows * BrickColumns())) - 1; }

uint64_t BrickGame::BrickBit(int column, int row) const {
    bool isInWall = row >= BrickTop && row < BrickTop + BrickRows && column >= 0 && column < BrickColumns();
    return isInWall ? uint64_t(1) << (column + BrickColumns() * (row - BrickTop)) : 0;
}

void BrickGame::Reset() {
    phase = Title;
    paddle = (float(width) - paddleWidth) / 2;
    score = 0, lives = startLives, wave = 1;
    bricks = FullWall();
}

void BrickGame::Steer(float seconds, int direction) {
    paddle = Clamp(paddle + paddleSpeed * float(direction) * seconds, 0.0f, float(width) - paddleWidth);
    if (phase == Serve) ballX = paddle + paddleWidth / 2, ballY = float(PaddleRow() - 1);
}

void BrickGame::Launch(bool right) {
    Aim(right ? 0.5f : -0.5f, -1);
    phase = Playing;
}

void BrickGame::Aim(float x, float y) {
    Vector2 way = Vector2(x, y).Normalized() * (ballSpeed + speedPerWave * float(wave - 1));
    vx = way.x, vy = way.y * rowAspect;
}

// In steps small enough for the ball to hit everything in its way.
void BrickGame::Step(float seconds) {
    int steps = std::max(int(std::ceil(Max(Abs(vx), Abs(vy)) * seconds / 0.4f)), 1);
    for (int i = 0; i < steps && phase == Playing; ++i) Move(seconds / float(steps));
    if (phase != Playing || bricks != 0) return;
    wave = std::min(wave + 1, 99);
    phase = Serve;
    bricks = FullWall();
}

void BrickGame::Move(float seconds) {
    float right = float(width) - 0.01f, paddleRow = float(PaddleRow());
    float x = ballX + vx * seconds, y = ballY + vy * seconds;
    if (x < 0) x = -x, vx = -vx;
    if (x > right) x = 2 * right - x, vx = -vx;
    if (y < 0) y = -y, vy = -vy;
    if (BreakBrick(x, y)) return; // the ball stays where it was

    bool meetsPaddle = vy > 0 && ballY < paddleRow && y >= paddleRow && x >= paddle - 0.5f &&
                       x <= paddle + paddleWidth + 0.5f;
    if (meetsPaddle) {
        Aim(1.2f * Clamp((x - paddle) / paddleWidth * 2 - 1, -1.0f, 1.0f), -1);
        y = 2 * paddleRow - y;
    }
    ballX = x, ballY = y;
    if (y > float(height)) phase = --lives > 0 ? Serve : Over;
}

bool BrickGame::BreakBrick(float x, float y) {
    int row = ToInt(y);
    uint64_t bit = BrickBit(ToInt(x) / BrickWidth, row);
    if (!(bricks & bit)) return false;
    bricks &= ~bit;
    score = std::min(score + (BrickTop + BrickRows - row) * wave * 10, MaxScore);
    (ToInt(ballY) == row ? vx : vy) *= -1; // from the side, or from above or below
    return true;
}
