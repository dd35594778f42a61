#include "game/arcade/games/ArcadeAsteroidsGame.h"

#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/arcade/cabinet/ArcadeJoystickStation.h"

#include <algorithm>

DESCRIBE_RECORD(ArcadeAsteroidsGame::Size, radius, points, prefab, sprites)
DESCRIBE_RECORD(ArcadeAsteroidsGame::Asteroid, id, size, sprite, place, velocity)

COMPONENT_CLASS(ArcadeAsteroidsGame) {
    FIELDS(rotateSpeed, thrustForce, maxShipSpeed, drag, respawnInvincibility, bulletSpeed, bulletLifetime,
           shootCooldown, maxBullets, asteroidSpeedMin, asteroidSpeedMax, asteroidRotateMin,
           asteroidRotateMax, startingAsteroids, maxAsteroids, sizes, shipCollisionRadius,
           highScoreAchievementScore, playTheGameAchievementScore, attractAimTolerance, attractShootInterval,
           attractAimDurationMin, attractAimDurationMax, attractDriftDurationMin, attractDriftDurationMax,
           startLives, playArea, shipRect, fireRect, fireSineSpeed, fireSineAmount, scoreText, bulletPrefab,
           heartPrefab, livesContainer, shootSound, asteroidBreakSound, shipDeathSound, thrustSound);
    COMMAND(CmdUpdateShip, AnyClient);
    COMMAND(CmdShoot, AnyClient);
    COMMAND(CmdReportAsteroidHit, AnyClient);
    COMMAND(CmdReportDeath, AnyClient);
    COMMAND(CmdRequestSync, AnyClient);
    RPC(RpcSpawnAsteroid);
    RPC(RpcDestroyAsteroid);
    RPC(RpcSpectatorBullet);
    RPC(RpcClearAll);
    RPC(RpcPlayDeath);
    TARGET(TargetSyncAsteroid);
}

namespace {
constexpr float ThrustThreshold = 0.3f;
constexpr float WaveDistance = 80; // from the ship, if a few draws find such a place

Vector2 Direction(float degrees) { return {Cos(degrees * DegToRad), Sin(degrees * DegToRad)}; }
Vector2 Nose(float angle) { return Direction(angle + 90); }
float AngleOf(Vector2 way) { return Atan2(way.y, way.x) * RadToDeg - 90; }

// From the whole way it came in this frame, not only from where it is now.
float SweptDistance(Vector2 from, Vector2 to, Vector2 target) {
    Vector2 way = to - from;
    float length = way.SqrLength();
    Vector2 nearest = length < 1e-6f ? to : from + way * Clamp01(Dot(target - from, way) / length);
    return (target - nearest).Length();
}
}

void ArcadeAsteroidsGame::Awake() {
    Super::Awake();
    if (playArea) _field = playArea->Size();
}

// How things move

// Things leave a little past one edge and come back from past the opposite one.
Vector2 ArcadeAsteroidsGame::Wrap(Vector2 place) const {
    constexpr float Beyond = 4;
    auto wrap = [](float x, float most) { return x < -most ? x + 2 * most : x > most ? x - 2 * most : x; };
    return {wrap(place.x, _field.x / 2 + Beyond), wrap(place.y, _field.y / 2 + Beyond)};
}

void ArcadeAsteroidsGame::Move(Asteroids& asteroids, float dt) const {
    for (Asteroid& asteroid : asteroids) {
        asteroid.place = Wrap(asteroid.place + asteroid.velocity * dt);
        asteroid.angle += asteroid.spin * dt;
    }
}

void ArcadeAsteroidsGame::Move(Bullets& bullets, float dt) const {
    for (Bullet& bullet : bullets) {
        Vector2 next = bullet.place + bullet.velocity * dt, wrapped = Wrap(next);
        bullet.before = wrapped == next ? bullet.place : wrapped; // it hits nothing on its way round
        bullet.place = wrapped;
        bullet.life -= dt;
    }
    std::erase_if(bullets, [](const Bullet& bullet) { return bullet.life <= 0; });
}

void ArcadeAsteroidsGame::Fly(Ship& ship, const Steering& steering, float dt) const {
    if (Abs(steering.turn) > ThrustThreshold) ship.angle -= Sign(steering.turn) * rotateSpeed * dt;
    ship.angle = Repeat(ship.angle, 360);
    if (steering.thrust > ThrustThreshold) {
        ship.velocity += Nose(ship.angle) * (thrustForce * dt);
        if (float speed = ship.velocity.Length(); speed > maxShipSpeed) ship.velocity *= maxShipSpeed / speed;
    }
    ship.velocity *= 1 - drag * dt;
    ship.place = Wrap(ship.place + ship.velocity * dt);
}

ArcadeAsteroidsGame::Bullet ArcadeAsteroidsGame::ShotFrom(const Ship& ship) const {
    Vector2 nose = Nose(ship.angle), start = ship.place + nose * (shipCollisionRadius + 2);
    return {start, start, nose * bulletSpeed + ship.velocity, bulletLifetime};
}

void ArcadeAsteroidsGame::Collide(Bullets& bullets, Asteroids& asteroids,
                                  const std::function<void(const Asteroid&)>& onHit) const {
    for (size_t i = bullets.size(); i-- > 0;) {
        Bullet bullet = bullets[i];
        for (size_t j = asteroids.size(); j-- > 0;) {
            if (SweptDistance(bullet.before, bullet.place, asteroids[j].place) > SizeOf(asteroids[j]).radius)
                continue;
            Asteroid hit = asteroids[j];
            bullets.erase(bullets.begin() + ptrdiff_t(i));
            asteroids.erase(asteroids.begin() + ptrdiff_t(j));
            onHit(hit);
            break;
        }
    }
}

bool ArcadeAsteroidsGame::MeetsAsteroid(Vector2 ship, const Asteroids& asteroids) const {
    return std::ranges::any_of(asteroids, [&](const Asteroid& asteroid) {
        return (ship - asteroid.place).Length() <= SizeOf(asteroid).radius + shipCollisionRadius;
    });
}

// The game, on the server

void ArcadeAsteroidsGame::OnGameStart() {
    _score = 0;
    _lives = startLives;
    _shipPlace = Vector2();
    _shipAngle = 0;
    _shipThrusts = false;
    _shipVisible = _shipInvincible = true;
    _invincibleFor = respawnInvincibility;
    _asteroids.clear();
    _wave = _nextId = 0;
    _dead = false;
    _pilot = {};
    Send<&ArcadeAsteroidsGame::RpcClearAll>();
    SpawnWave();
}

void ArcadeAsteroidsGame::OnGameReset() {
    _score = _lives = 0;
    _shipVisible = false;
    _asteroids.clear();
    Send<&ArcadeAsteroidsGame::RpcClearAll>();
}

void ArcadeAsteroidsGame::OnGameUpdate(float dt) {
    if (_dead) return;
    Move(_asteroids, dt);
    if (_invincibleFor > 0 && (_invincibleFor -= dt) <= 0) _shipInvincible = false;
    if (IsAttractMode()) FlyByItself(dt);
    if (!(_left.human ? _left : _right).IsOccupied()) CheckUnmannedShip();
    if (_asteroids.empty() && !_dead) SpawnWave();
}

void ArcadeAsteroidsGame::SpawnWave() {
    int count = std::min(startingAsteroids + _wave++, maxAsteroids);
    Vector2 most = _field / 2;
    for (int i = 0; i < count; ++i) {
        Vector2 place;
        for (int draw = 0; draw < 10 && (draw == 0 || (place - _shipPlace.Get()).Length() < WaveDistance);
             ++draw) {
            float side = Dice().Int(0, 2) ? 1 : -1;
            if (Dice().Int(0, 2))
                place = {Dice().Float(-most.x, most.x), side * most.y};
            else
                place = {side * most.x, Dice().Float(-most.y, most.y)};
        }
        Spawn(place, Dice().Float(asteroidSpeedMin, asteroidSpeedMax), 0);
    }
}

void ArcadeAsteroidsGame::Spawn(Vector2 place, float speed, int size) {
    Asteroid asteroid{_nextId++, uint8_t(size), 0, place, Direction(Dice().Float(0, 360)) * speed};
    asteroid.sprite = uint8_t(Dice().Int(0, int(SizeOf(asteroid).sprites.size())));
    _asteroids.push_back(asteroid);
    Send<&ArcadeAsteroidsGame::RpcSpawnAsteroid>(asteroid);
}

// The asteroid is already out of the list.
void ArcadeAsteroidsGame::Destroy(const Asteroid& asteroid) {
    AddScore(SizeOf(asteroid).points);
    for (int i = 0; i < 2 && size_t(asteroid.size) + 1 < sizes.size(); ++i)
        Spawn(asteroid.place, asteroid.velocity.Length() * 1.2f, asteroid.size + 1);
    Send<&ArcadeAsteroidsGame::RpcDestroyAsteroid>(asteroid.id);
}

void ArcadeAsteroidsGame::AddScore(int points) {
    _score = _score + points;
    ServerReportArcadeScore(WorkOrderVerb::ArcadeAsteroidsScore, _score);
    if (_score >= highScoreAchievementScore) ServerGrantPlayers("HIGH_SCORE");
    if (_score >= playTheGameAchievementScore) ServerGrantPlayers("PLAY_THE_GAME");
}

void ArcadeAsteroidsGame::LoseLife() {
    _lives = _lives - 1;
    Send<&ArcadeAsteroidsGame::RpcPlayDeath>();
    if (_lives < 1) {
        _dead = true;
        _shipVisible = false;
        int score = _score;
        return EndGame(Winner::Tie, "Arcade_Result_GameOverScore", {score});
    }
    _shipPlace = Vector2();
    _shipAngle = 0;
    _shipInvincible = true;
    _invincibleFor = respawnInvincibility;
    _pilot.velocity = {};
    _pilot.bullets.clear();
}

// Reports from the player's peer

void ArcadeAsteroidsGame::CmdUpdateShip(Connection& sender, Vector2 place, float angle, bool thrusts) {
    if (!IsPilot(sender)) return;
    Vector2 most = _field / 2 + Vector2(4, 4);
    _shipPlace = Vector2(Clamp(place.x, -most.x, most.x), Clamp(place.y, -most.y, most.y));
    _shipAngle = Repeat(angle, 360);
    _shipThrusts = thrusts;
}

void ArcadeAsteroidsGame::CmdShoot(Connection& sender, Vector2 place, Vector2 velocity) {
    if (IsPilot(sender)) Send<&ArcadeAsteroidsGame::RpcSpectatorBullet>(place, velocity);
}

void ArcadeAsteroidsGame::CmdReportAsteroidHit(Connection& sender, uint8_t id) {
    if (!IsPilot(sender)) return;
    auto found = std::ranges::find(_asteroids, id, &Asteroid::id);
    if (found == _asteroids.end()) return;
    Asteroid hit = *found;
    _asteroids.erase(found);
    Destroy(hit);
}

void ArcadeAsteroidsGame::CmdReportDeath(Connection& sender) {
    if (IsPilot(sender)) LoseLife();
}

void ArcadeAsteroidsGame::CmdRequestSync(Connection& sender) {
    if (GetState() != State::Playing) return;
    for (const Asteroid& asteroid : _asteroids)
        Send<&ArcadeAsteroidsGame::TargetSyncAsteroid>(sender, asteroid);
}

// While nobody plays, on the server: it aims and fires for a while, then drifts on

ArcadeAsteroidsGame::Steering ArcadeAsteroidsGame::DecideByItself(float dt) {
    if ((_pilot.phaseTimer -= dt) <= 0) {
        _pilot.drifts = !_pilot.drifts;
        _pilot.phaseTimer = _pilot.drifts ? Dice().Float(attractDriftDurationMin, attractDriftDurationMax)
                                          : Dice().Float(attractAimDurationMin, attractAimDurationMax);
        if (_pilot.drifts) _pilot.driftAngle = Dice().Float(0, 360);
    }
    float angle = _pilot.driftAngle;
    if (!_pilot.drifts) {
        if (_asteroids.empty()) return {};
        Vector2 ship = _shipPlace;
        auto distance = [&](const Asteroid& asteroid) { return (asteroid.place - ship).Length(); };
        angle = AngleOf(std::ranges::min_element(_asteroids, {}, distance)->place - ship);
    }
    float rest = DeltaAngle(_shipAngle, angle);
    return {.turn = Abs(rest) <= 5 ? 0 : -Sign(rest),
            .thrust = _pilot.drifts ? 1.0f : 0.0f,
            .fires = !_pilot.drifts && Abs(rest) < attractAimTolerance};
}

void ArcadeAsteroidsGame::FlyByItself(float dt) {
    Steering steering = DecideByItself(dt);
    Ship ship{_shipPlace, _pilot.velocity, _shipAngle};
    Fly(ship, steering, dt);
    _shipPlace = ship.place;
    _shipAngle = ship.angle;
    _shipThrusts = steering.thrust > ThrustThreshold;
    _pilot.velocity = ship.velocity;

    _pilot.shotTimer -= dt;
    if (steering.fires && _pilot.shotTimer <= 0 && int(_pilot.bullets.size()) < maxBullets) {
        _pilot.shotTimer = attractShootInterval;
        _pilot.bullets.push_back(ShotFrom(ship));
        Send<&ArcadeAsteroidsGame::RpcSpectatorBullet>(_pilot.bullets.back().place,
                                                       _pilot.bullets.back().velocity);
    }
    Move(_pilot.bullets, dt);
    Collide(_pilot.bullets, _asteroids, [this](const Asteroid& hit) { Destroy(hit); });
}

// The player's own peer reports when the ship is hit. Once the player has walked away, the server does, or the cabinet
// would never be free again.
void ArcadeAsteroidsGame::CheckUnmannedShip() {
    if (!IsAttractMode()) _shipThrusts = false;
    if (_invincibleFor <= 0 && MeetsAsteroid(_shipPlace, _asteroids)) LoseLife();
}

// On every peer

// Players who join mid-game ask for the rocks.
void ArcadeAsteroidsGame::OnClientStart() {
    Super::OnClientStart();
    if (GetState() != State::Playing || IsServer()) return;
    _watched = {_shipPlace, {}, _shipAngle};
    Send<&ArcadeAsteroidsGame::CmdRequestSync>();
}

void ArcadeAsteroidsGame::OnClientStop() {
    Super::OnClientStop();
    _thrust.Stop();
}

void ArcadeAsteroidsGame::OnStateChanged(State, State now) {
    _own = _watched = {};
    _ownInvincibleFor = respawnInvincibility;
    _ownShotTimer = 0;
    _ownDead = _ownDead && now == State::GameOver; // its ship doesn't come back
    _ownButton = now == State::Playing && LocalSide() && LocalSide()->station->ButtonPressed();
}

void ArcadeAsteroidsGame::GameUpdate(float dt) {
    if (GetState() != State::Playing) return;
    Move(_shownAsteroids, dt);
    Move(_shownBullets, dt);
    if (const Side* own = LocalSide(); own && !_ownDead) FlyOwnShip(*own->station, dt);
}

void ArcadeAsteroidsGame::FlyOwnShip(const ArcadeJoystickStation& station, float dt) {
    Steering steering{station.HorizontalInput(), station.VerticalInput(), false};
    Fly(_own, steering, dt);
    _ownInvincibleFor -= dt;
    _ownShotTimer -= dt;
    bool wasPressed = std::exchange(_ownButton, station.ButtonPressed());
    if (_ownButton && !wasPressed && _ownShotTimer <= 0 && int(_shownBullets.size()) < maxBullets) {
        _ownShotTimer = shootCooldown;
        Bullet bullet = ShotFrom(_own);
        _shownBullets.push_back(bullet);
        SoundFX::PlayAt(shootSound, AudioPosition());
        Send<&ArcadeAsteroidsGame::CmdShoot>(bullet.place, bullet.velocity);
    }
    Collide(_shownBullets, _shownAsteroids, [this](const Asteroid& hit) {
        PlayBreak(hit);
        Send<&ArcadeAsteroidsGame::CmdReportAsteroidHit>(hit.id);
    });
    if (_ownInvincibleFor <= 0 && MeetsAsteroid(_own.place, _shownAsteroids)) {
        _ownDead = _lives < 2;
        if (!_ownDead) _own = {};
        _ownInvincibleFor = respawnInvincibility;
        Send<&ArcadeAsteroidsGame::CmdReportDeath>();
    }
    if (_reports.IsDue())
        Send<&ArcadeAsteroidsGame::CmdUpdateShip>(_own.place, _own.angle, steering.thrust > ThrustThreshold);
}

void ArcadeAsteroidsGame::PlayBreak(const Asteroid& asteroid) const {
    SoundFX::PlayAt(asteroidBreakSound, AudioPosition(), 0.85f + 0.35f * Clamp01(float(asteroid.size) / 2));
}

void ArcadeAsteroidsGame::RpcSpawnAsteroid(const Asteroid& asteroid) {
    // Numbers are unique, whatever a host says.
    std::erase_if(_shownAsteroids, [&](const Asteroid& other) { return other.id == asteroid.id; });
    Asteroid& shown = _shownAsteroids.emplace_back(asteroid);
    shown.spin = Dice().Float(asteroidRotateMin, asteroidRotateMax) * (Dice().Value() > 0.5f ? 1 : -1);
}

void ArcadeAsteroidsGame::TargetSyncAsteroid(Connection&, const Asteroid& asteroid) {
    if (std::ranges::find(_shownAsteroids, asteroid.id, &Asteroid::id) == _shownAsteroids.end())
        RpcSpawnAsteroid(asteroid);
}

void ArcadeAsteroidsGame::RpcDestroyAsteroid(uint8_t id) {
    auto found = std::ranges::find(_shownAsteroids, id, &Asteroid::id);
    if (found == _shownAsteroids.end()) return; // its player has already broken it
    if (!LocalSide() && !IsMuted()) PlayBreak(*found);
    _shownAsteroids.erase(found);
}

void ArcadeAsteroidsGame::RpcSpectatorBullet(Vector2 place, Vector2 velocity) {
    int most = 2 * maxBullets; // some come late, and together
    if (LocalSide() || int(_shownBullets.size()) >= most) return;
    if (!IsMuted()) SoundFX::PlayAt(shootSound, AudioPosition());
    _shownBullets.push_back({place, place, velocity, bulletLifetime});
}

void ArcadeAsteroidsGame::RpcClearAll() {
    _shownAsteroids.clear();
    _shownBullets.clear();
}

void ArcadeAsteroidsGame::RpcPlayDeath() {
    if (!IsMuted()) SoundFX::PlayAt(shipDeathSound, AudioPosition());
}

// The picture

void ArcadeAsteroidsGame::ApplyVisuals() {
    if (scoreText) scoreText->text = std::to_string(_score);
    ShowPieces();
    const Side* own = LocalSide();
    bool isPlaying = GetState() == State::Playing;
    if (!isPlaying && GetState() != State::GameOver) return ShowShip({}, false, false, false);
    if (own) {
        bool thrusts = isPlaying && !_ownDead && own->station->VerticalInput() > ThrustThreshold;
        return ShowShip(_own, !_ownDead, _ownInvincibleFor > 0, thrusts);
    }
    constexpr float Follow = 25;
    float share = Clamp01(Follow * Time::Delta());
    Vector2 way = _shipPlace.Get() - _watched.place;
    bool hasJumped = way.Length() > Min(_field.x, _field.y) / 4;
    _watched.place += way * (hasJumped ? 1 : share);
    _watched.angle += DeltaAngle(_watched.angle, _shipAngle) * share;
    ShowShip(_watched, _shipVisible, _shipInvincible, isPlaying && _shipThrusts && _shipVisible);
}

void ArcadeAsteroidsGame::ShowShip(const Ship& ship, bool isShown, bool blinks, bool thrusts) {
    float now = float(Time::Now());
    auto show = [](const Ref<RectTransform>& rect, bool shown) {
        if (rect && rect->gameObject.IsActiveSelf() != shown) rect->gameObject.SetActive(shown);
    };
    show(shipRect, isShown && (!blinks || int(now * 10) % 2 == 0));
    show(fireRect, thrusts);
    if (shipRect) {
        shipRect->SetAnchoredPosition(ship.place);
        shipRect->transform.SetLocalRotation(Quaternion::Euler(0, 0, ship.angle));
    }
    if (fireRect) fireRect->transform.SetLocalScale({1, 1 + fireSineAmount * Sin(now * fireSineSpeed), 1});

    bool sounds = thrusts && thrustSound && !IsMuted();
    if (sounds && !_thrust.IsPlaying()) _thrust = SoundFX::PlayLoopAt(thrustSound, AudioPosition());
    if (sounds || !_thrust.IsValid()) return;
    _thrust.Stop(0.1f);
    _thrust = {};
}

void ArcadeAsteroidsGame::ShowPieces() {
    for (ScreenPieces* pieces : {&_rocks[0], &_rocks[1], &_rocks[2], &_bulletPieces, &_hearts})
        pieces->Begin();
    bool isShown = playArea && (GetState() == State::Playing || GetState() == State::GameOver);
    auto show = [&](ScreenPieces& pieces, const Ref<GameObject>& prefab, Vector2 place, float angle) {
        RectTransform& piece = pieces.Add(*prefab, playArea->gameObject);
        piece.SetAnchoredPosition(place);
        piece.transform.SetLocalRotation(Quaternion::Euler(0, 0, angle));
        return &piece;
    };
    for (const Asteroid& asteroid : isShown ? _shownAsteroids : Asteroids()) {
        const Size& size = SizeOf(asteroid);
        if (!size.prefab) continue;
        ScreenPieces& pieces = _rocks[std::min(size_t(asteroid.size), std::size(_rocks) - 1)];
        UiImage* image = show(pieces, size.prefab, asteroid.place, asteroid.angle)->gameObject.Get<UiImage>();
        if (image && !size.sprites.empty())
            image->sprite = size.sprites[asteroid.sprite % size.sprites.size()];
    }
    if (bulletPrefab)
        for (const Bullet& bullet : isShown ? _shownBullets : Bullets())
            show(_bulletPieces, bulletPrefab, bullet.place, AngleOf(bullet.velocity));
    if (heartPrefab && livesContainer)
        for (int i = 0; i < std::min(Lives(), startLives); ++i) _hearts.Add(*heartPrefab, *livesContainer);
    for (ScreenPieces* pieces : {&_rocks[0], &_rocks[1], &_rocks[2], &_bulletPieces, &_hearts}) pieces->End();
}
