// Two paddles and a ball. The server has the ball; each player's own peer moves that player's paddle, so that it
// responds at once.
#pragma once

#include "game/arcade/cabinet/ArcadeGameBase.h"

class ArcadePongGame : public ArcadeGameBase {
    COMPONENT(ArcadePongGame, ArcadeGameBase);

public:
    Vector2 Ball() const { return _flight->ball; }
    float Paddle(bool left) const { return left ? _leftPaddle : _rightPaddle; }
    int Score(bool left) const { return left ? _leftScore : _rightScore; }

    struct Flight {
        Vector2 ball, velocity;
        RECORD(Flight);
    };

protected:
    int ChampionBit() const override { return 0; }
    void Awake() override;
    void OnGameStart() override;
    void OnGameUpdate(float dt) override;
    void OnGameReset() override;
    void GameUpdate(float dt) override;
    void ApplyVisuals() override;
    void OnStateChanged(State, State) override { _shown = _flight; }

private:
    enum class Phase : uint8_t { Serving, Active, Goal };
    enum class PongSfx : uint8_t { PaddleHit, WallHit, Score, Serve };

    void BeginServe();
    void Serve();
    void MoveAIPaddle(bool isLeft, float dt);
    void MoveBall(float dt);
    void OnGoal(bool leftScored);
    void OnBallMoved() { _toldAgo = 0; }
    float PaddleRange() const { return (_field.y - _paddleHeight) / 2; }
    bool Move(Flight& flight, float dt) const; // returns whether it hits a wall
    // Off the paddle that it flies to, if that one is in its way, or was for this long.
    bool Bounce(Flight& flight, float paddle, float late = 0) const;
    float SpeedPitch(const Flight& flight) const;
    void ShowBall(float dt);
    void PlaySfx(PongSfx sfx, float pitch) const;
    Sync<float>& PaddleOf(bool isLeft) { return isLeft ? _leftPaddle : _rightPaddle; }

    void CmdUpdatePaddle(Connection& sender, bool isLeft, float y);
    void RpcSnapBall() { _shown = {}; }
    void RpcPlaySfx(PongSfx sfx, float pitch);

    // Set in the scene. Lengths are in units of the play area, whose middle is the origin.
    int scoreToWin = 5;
    float ballSpeed = 200, ballSpeedIncrease = 10, maxBallSpeed = 400, ballServeDelay = 0.8f;
    float paddleSpeed = 250, aiReactionSpeed = 180, aiErrorMargin = 15, paddleSmoothSpeed = 15;
    Ref<RectTransform> playArea, ballRect, leftPaddleRect, rightPaddleRect;
    Ref<UiText> leftScoreText, rightScoreText;
    Sound paddleHitSound, wallHitSound, scoreSound, serveSound;

    Sync<Flight> _flight{this, &ArcadePongGame::OnBallMoved};
    Sync<float> _leftPaddle{this}, _rightPaddle{this};
    Sync<int> _leftScore{this}, _rightScore{this};
    Sync<Phase> _phase{this};

    float _serveTimer = 0;
    bool _servesRight = false;
    float _aiOffsets[2] = {}, _aiOffsetTimer = 0; // left, right

    Vector2 _field{600, 400};
    float _paddleX[2] = {-270, 270}, _paddleHeight = 80, _radius = 6;
    Flight _shown;
    float _toldAgo = 0;     // seconds since the server last told where the ball is
    bool _returned = false; // by this peer's player, which the server doesn't know yet
    float _shownPaddles[2] = {};
};
