#include "game/arcade/games/ArcadePongGame.h"

#include "engine/math/Random.h"
#include "engine/net/NetworkClient.h"
#include "engine/objects/GameObject.h"
#include "game/arcade/cabinet/ArcadeJoystickStation.h"

DESCRIBE_RECORD(ArcadePongGame::Flight, ball, velocity)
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

// A ball in flight

bool ArcadePongGame::Move(Flight& flight, float dt) const {
    flight.ball += flight.velocity * dt;
    float edge = _field.y / 2 - _radius, side = flight.ball.y > 0 ? 1.0f : -1.0f;
    if (Abs(flight.ball.y) <= edge) return false;
    flight.ball.y = 2 * side * edge - flight.ball.y;
    flight.velocity.y = -side * Abs(flight.velocity.y);
    return true;
}

// The nearer to the paddle's end, the steeper.
bool ArcadePongGame::Bounce(Flight& flight, float paddle, float late) const {
    bool isLeft = flight.velocity.x < 0;
    float out = isLeft ? 1.0f : -1.0f; // toward the field
    float before = (flight.ball.x - _paddleX[!isLeft]) * out, high = flight.ball.y - paddle;
    if (before < -late * Abs(flight.velocity.x) || before > 2 * _radius ||
        Abs(high) > _radius + _paddleHeight / 2)
        return false;
    flight.ball.x = _paddleX[!isLeft] + out * 2 * _radius;
    float speed = Min(flight.velocity.Length() + ballSpeedIncrease, maxBallSpeed);
    float angle = Clamp(high / (_paddleHeight / 2), -0.9f, 0.9f) * 60 * DegToRad;
    flight.velocity = Vector2(out * Cos(angle), Sin(angle)) * speed;
    return true;
}

float ArcadePongGame::SpeedPitch(const Flight& flight) const {
    float more = flight.velocity.Length() - ballSpeed;
    return 1 + 0.25f * (maxBallSpeed > ballSpeed ? Clamp01(more / (maxBallSpeed - ballSpeed)) : 0);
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
    _flight = {};
}

void ArcadePongGame::BeginServe() {
    _flight = {};
    _serveTimer = ballServeDelay;
    _phase = Phase::Serving;
    Send<&ArcadePongGame::RpcSnapBall>();
}

void ArcadePongGame::Serve() {
    float angle = Dice().Float(-30, 30) * DegToRad;
    _flight = Flight{{}, Vector2(_servesRight ? Cos(angle) : -Cos(angle), Sin(angle)) * ballSpeed};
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
        int parts = 1 + int(_flight->velocity.Length() * dt / Max(2 * _radius, 1));
        for (int i = 0; i < parts && _phase == Phase::Active && GetState() == State::Playing; ++i)
            MoveBall(dt / float(parts));
        return;
    }
    if ((_serveTimer -= dt) <= 0) _phase == Phase::Goal ? BeginServe() : Serve();
}

void ArcadePongGame::MoveAIPaddle(bool isLeft, float dt) {
    Sync<float>& paddle = PaddleOf(isLeft);
    float reaction = aiReactionSpeed * (0.5f + 0.5f * Clamp01(SideOf(isLeft).aiSkill));
    float off = Ball().y + _aiOffsets[!isLeft] - paddle;
    float input = Clamp(off / Max(dt * reaction, 0.01f), -1.0f, 1.0f);
    paddle = Clamp(paddle + input * paddleSpeed * dt, -PaddleRange(), PaddleRange());
}

void ArcadePongGame::MoveBall(float dt) {
    Flight flight = _flight;
    if (Move(flight, dt)) Send<&ArcadePongGame::RpcPlaySfx>(PongSfx::WallHit, SpeedPitch(flight));
    if (Bounce(flight, PaddleOf(flight.velocity.x < 0)))
        Send<&ArcadePongGame::RpcPlaySfx>(PongSfx::PaddleHit, SpeedPitch(flight));
    _flight = flight;
    if (Abs(flight.ball.x) > _field.x / 2 + _radius) OnGoal(flight.ball.x > 0);
}

void ArcadePongGame::OnGoal(bool leftScored) {
    _flight = Flight{Ball(), {}};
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

// What a guest knows of the ball is old, and the server hears late of the guest's paddle. So the nearer the ball is to
// that paddle, the further ahead of the server it is shown; and when the paddle returns it, it flies back at once.
void ArcadePongGame::ShowBall(float dt) {
    constexpr float MostAhead = 0.3f, LongestSilence = 0.1f;
    if (IsServer()) return void(_shown = _flight);
    _toldAgo = Min(_toldAgo + dt, LongestSilence);
    Flight flight = _flight;
    bool toLeft = flight.velocity.x < 0;
    const Side* own = LocalSide();
    bool isOwnTurn = own == &SideOf(toLeft) && flight.velocity != Vector2();
    _returned &= isOwnTurn;
    if (_returned) return void(Move(_shown, dt)); // the server will see it soon

    float ahead = _toldAgo;
    if (own) {
        float share = Clamp01((flight.ball.x - _paddleX[0]) / (_paddleX[1] - _paddleX[0]));
        ahead +=
            (own == &_left ? 1 - share : share) * Min(float(NetworkClient::Server().RoundTrip()), MostAhead);
    }
    Move(flight, ahead);
    _returned = Bounce(flight, _shownPaddles[!toLeft], isOwnTurn ? dt : _toldAgo) && isOwnTurn;
    if (_returned) PlaySfx(PongSfx::PaddleHit, SpeedPitch(flight));
    Move(_shown, dt);
    _shown = {Lerp(_shown.ball, flight.ball, Clamp01(25 * dt)), flight.velocity};
    float goal = _field.x / 2 + _radius;
    _shown.ball.x = Clamp(_shown.ball.x, -goal, goal);
}

void ArcadePongGame::GameUpdate(float dt) {
    ShowBall(dt);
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
    if (ballRect) ballRect->SetAnchoredPosition(_shown.ball);
    if (leftPaddleRect) leftPaddleRect->SetAnchoredPosition({_paddleX[0], _shownPaddles[0]});
    if (rightPaddleRect) rightPaddleRect->SetAnchoredPosition({_paddleX[1], _shownPaddles[1]});
    if (leftScoreText) leftScoreText->text = std::to_string(_leftScore);
    if (rightScoreText) rightScoreText->text = std::to_string(_rightScore);
}

void ArcadePongGame::RpcPlaySfx(PongSfx sfx, float pitch) {
    if (!_returned || sfx != PongSfx::PaddleHit) PlaySfx(sfx, pitch); // otherwise it was heard at once
}

void ArcadePongGame::PlaySfx(PongSfx sfx, float pitch) const {
    const Sound* sounds[] = {&paddleHitSound, &wallHitSound, &scoreSound, &serveSound};
    if (!IsMuted() && size_t(sfx) < std::size(sounds))
        SoundFX::PlayAt(*sounds[size_t(sfx)], AudioPosition(), pitch);
}
