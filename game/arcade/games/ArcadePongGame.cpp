#include "game/arcade/games/ArcadePongGame.h"

#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "game/arcade/cabinet/ArcadeJoystickStation.h"

COMPONENT_CLASS(ArcadePongGame) {
    FIELDS(scoreToWin, ballSpeed, ballSpeedIncrease, maxBallSpeed, ballServeDelay, paddleSpeed,
           aiReactionSpeed, aiErrorMargin, paddleSmoothSpeed, playArea, ballRect, leftPaddleRect,
           rightPaddleRect, leftScoreText, rightScoreText, paddleHitSound, wallHitSound, scoreSound,
           serveSound);
    COMMAND(CmdUpdatePaddle, AnyClient);
    RPC(RpcSnapBall);
    RPC(RpcPlaySfx);
}

void ArcadePongGame::Awake() {
    Super::Awake();
    if (!playArea || !ballRect || !leftPaddleRect || !rightPaddleRect) return;
    _field = playArea->Size();
    _paddleX[0] = leftPaddleRect->AnchoredPosition().x, _paddleX[1] = rightPaddleRect->AnchoredPosition().x;
    _paddleHeight = leftPaddleRect->Size().y;
    _radius = Max(ballRect->Size().x, ballRect->Size().y) / 2;
}

// On the server

void ArcadePongGame::OnGameStart() {
    OnGameReset();
    _servesRight = Dice().Value() > 0.5f;
    BeginServe();
}

void ArcadePongGame::OnGameReset() {
    _leftScore = _rightScore = 0;
    _leftPaddle = _rightPaddle = 0;
}

void ArcadePongGame::BeginServe() {
    _ball = Vector2();
    _velocity = {};
    _speed = ballSpeed;
    _serveTimer = ballServeDelay;
    _phase = Phase::Serving;
    Send<&ArcadePongGame::RpcSnapBall>();
}

void ArcadePongGame::Serve() {
    float angle = Dice().Float(-30, 30) * DegToRad;
    _velocity = Vector2(_servesRight ? Cos(angle) : -Cos(angle), Sin(angle)) * _speed;
    _servesRight = !_servesRight;
    _phase = Phase::Active;
    Send<&ArcadePongGame::RpcPlaySfx>(PongSfx::Serve, 1.0f);
}

void ArcadePongGame::OnGameUpdate(float dt) {
    if ((_aiOffsetTimer -= dt) <= 0) {
        _aiOffsetTimer = 0.3f;
        for (bool isLeft : {true, false}) {
            float margin = aiErrorMargin * (2.5f - 2 * Clamp01(SideOf(isLeft).aiSkill));
            _aiOffsets[!isLeft] = Dice().Float(-margin, margin);
        }
    }
    for (bool isLeft : {true, false})
        if (!SideOf(isLeft).human) MoveAIPaddle(isLeft, dt);
    if (_phase == Phase::Active) {
        // In steps, or a fast ball would jump over the paddle when a slow host's frames are long.
        int parts = 1 + int(_speed * dt / Max(2 * _radius, 1));
        for (int i = 0; i < parts && _phase == Phase::Active && GetState() == State::Playing; ++i)
            MoveBall(dt / float(parts));
        return;
    }
    if ((_serveTimer -= dt) <= 0) _phase == Phase::Goal ? BeginServe() : Serve();
}

void ArcadePongGame::MoveAIPaddle(bool isLeft, float dt) {
    Sync<float>& paddle = PaddleOf(isLeft);
    float reaction = aiReactionSpeed * (0.5f + 0.5f * Clamp01(SideOf(isLeft).aiSkill));
    float off = _ball.Get().y + _aiOffsets[!isLeft] - paddle;
    float input = Clamp(off / Max(dt * reaction, 0.01f), -1.0f, 1.0f);
    paddle = Clamp(paddle + input * paddleSpeed * dt, -PaddleRange(), PaddleRange());
}

void ArcadePongGame::MoveBall(float dt) {
    Vector2 ball = _ball.Get() + _velocity * dt;
    if (float edge = _field.y / 2 - _radius; Abs(ball.y) > edge) {
        ball.y = ball.y > 0 ? edge : -edge;
        _velocity.y = ball.y > 0 ? -Abs(_velocity.y) : Abs(_velocity.y);
        Send<&ArcadePongGame::RpcPlaySfx>(PongSfx::WallHit, SpeedPitch());
    }
    _ball = ball;
    for (bool isLeft : {true, false})
        if (MeetsPaddle(isLeft)) return BounceOffPaddle(isLeft);
    if (Abs(ball.x) > _field.x / 2 + _radius) OnGoal(ball.x > 0);
}

bool ArcadePongGame::MeetsPaddle(bool isLeft) const {
    float out = isLeft ? 1.0f : -1.0f; // toward the field
    Vector2 ball = _ball;
    float before = (ball.x - _paddleX[!isLeft]) * out; // how far in front of the paddle
    float high = ball.y - (isLeft ? _leftPaddle : _rightPaddle);
    return _velocity.x * out < 0 && before >= 0 && before <= 2 * _radius &&
           Abs(high) <= _radius + _paddleHeight / 2;
}

// The nearer to the paddle's end, the steeper.
void ArcadePongGame::BounceOffPaddle(bool isLeft) {
    float out = isLeft ? 1.0f : -1.0f;
    Vector2 ball = _ball;
    ball.x = _paddleX[!isLeft] + out * 2 * _radius;
    _ball = ball;
    _speed = Min(_speed + ballSpeedIncrease, maxBallSpeed);
    float angle = Clamp((ball.y - PaddleOf(isLeft)) / (_paddleHeight / 2), -0.9f, 0.9f) * 60 * DegToRad;
    _velocity = Vector2(out * Cos(angle), Sin(angle)) * _speed;
    Send<&ArcadePongGame::RpcPlaySfx>(PongSfx::PaddleHit, SpeedPitch());
}

void ArcadePongGame::OnGoal(bool leftScored) {
    Sync<int>& score = leftScored ? _leftScore : _rightScore;
    score = score + 1;
    _servesRight = leftScored; // toward whoever lost the point
    Send<&ArcadePongGame::RpcPlaySfx>(PongSfx::Score, 1.0f);
    if (score >= scoreToWin)
        return leftScored ? EndGame(Winner::Left, "Arcade_Result_LeftWins")
                          : EndGame(Winner::Right, "Arcade_Result_RightWins");
    _phase = Phase::Goal;
    _serveTimer = ballServeDelay;
}

void ArcadePongGame::CmdUpdatePaddle(Connection& sender, bool isLeft, float y) {
    if (IsPlayedBy(sender, isLeft)) PaddleOf(isLeft) = Clamp(y, -PaddleRange(), PaddleRange());
}

// On every peer

float ArcadePongGame::SpeedPitch() const {
    return 1 + 0.25f * (maxBallSpeed > ballSpeed ? Clamp01((_speed - ballSpeed) / (maxBallSpeed - ballSpeed))
                                                 : 0);
}

void ArcadePongGame::GameUpdate(float dt) {
    _shownBall = IsServer() ? _ball.Get() : Lerp(_shownBall, _ball, Clamp01(25 * dt));
    const Side* own = LocalSide();
    for (bool isLeft : {true, false}) {
        float& shown = _shownPaddles[!isLeft];
        if (own != &SideOf(isLeft)) {
            shown = IsServer() ? PaddleOf(isLeft).Get()
                               : Lerp(shown, PaddleOf(isLeft), Clamp01(paddleSmoothSpeed * dt));
            continue;
        }
        float input = Clamp(own->station->VerticalInput() - own->station->HorizontalInput(), -1.0f, 1.0f);
        shown = Clamp(shown + input * paddleSpeed * dt, -PaddleRange(), PaddleRange());
        if (_reports.IsDue()) Send<&ArcadePongGame::CmdUpdatePaddle>(isLeft, shown);
    }
}

void ArcadePongGame::ApplyVisuals() {
    if (ballRect) ballRect->SetAnchoredPosition(_shownBall);
    if (leftPaddleRect) leftPaddleRect->SetAnchoredPosition({_paddleX[0], _shownPaddles[0]});
    if (rightPaddleRect) rightPaddleRect->SetAnchoredPosition({_paddleX[1], _shownPaddles[1]});
    if (leftScoreText) leftScoreText->text = std::to_string(_leftScore);
    if (rightScoreText) rightScoreText->text = std::to_string(_rightScore);
}

void ArcadePongGame::RpcPlaySfx(PongSfx sfx, float pitch) {
    const Sound* sounds[] = {&paddleHitSound, &wallHitSound, &scoreSound, &serveSound};
    if (!IsMuted() && size_t(sfx) < std::size(sounds))
        SoundFX::PlayAt(*sounds[size_t(sfx)], AudioPosition(), pitch);
}
