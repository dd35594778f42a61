// A ship among drifting rocks. The player's own peer flies it without waiting for anybody, and reports what it hits;
// the server owns the rocks, the score and the lives. While nobody plays, the server flies too.
//
// Every peer moves the rocks the same way from where they appeared. Angles are in degrees, counter-clockwise; at 0 the
// nose points up.
#pragma once

#include "game/arcade/cabinet/ArcadeGameBase.h"
#include "game/arcade/cabinet/ScreenPieces.h"
#include "game/services/LeaderboardIds.h"

class ArcadeAsteroidsGame : public ArcadeGameBase {
    COMPONENT(ArcadeAsteroidsGame, ArcadeGameBase);

public:
    struct Size { // of asteroids
        float radius = 10;
        int points = 100;
        Ref<GameObject> prefab;
        std::vector<std::shared_ptr<Sprite>> sprites; // if empty, the prefab's own
        RECORD(Size);
    };
    struct Asteroid {
        uint8_t id = 0, size = 0, sprite = 0; // sizes: 0 is large, 2 small
        Vector2 place, velocity;
        float angle = 0, spin = 0; // of its picture: each peer has its own
        RECORD(Asteroid);
    };

    int Score() const { return _score; }
    int Lives() const { return _lives; }
    size_t AsteroidCount() const { return _shownAsteroids.size(); }

protected:
    bool IsSinglePlayer() const override { return true; }
    int HighScore() const override { return _score; }
    const char* LeaderboardId() const override { return LeaderboardIds::Redozevuzur; }
    const char* GetCountdownEndMessage() const override { return "Arcade_Countdown_Go"; }
    void Awake() override;
    void OnClientStart() override;
    void OnClientStop() override;
    void OnGameStart() override;
    void OnGameUpdate(float dt) override;
    void OnGameReset() override;
    void GameUpdate(float dt) override;
    void ApplyVisuals() override;
    void OnStateChanged(State before, State now) override;

private:
    struct Bullet {
        Vector2 before, place, velocity;
        float life = 0; // seconds left
    };
    struct Ship {
        Vector2 place, velocity;
        float angle = 0;
    };
    struct Steering {
        float turn = 0, thrust = 0; // turn: 1 is clockwise
        bool fires = false;
    };
    using Asteroids = std::vector<Asteroid>;
    using Bullets = std::vector<Bullet>;

    const Size& SizeOf(const Asteroid& asteroid) const {
        return sizes[std::min(size_t(asteroid.size), sizes.size() - 1)];
    }
    Vector2 Wrap(Vector2 place) const;
    void Move(Asteroids& asteroids, float dt) const;
    void Move(Bullets& bullets, float dt) const;
    void Fly(Ship& ship, const Steering& steering, float dt) const;
    Bullet ShotFrom(const Ship& ship) const;
    // Each bullet breaks one asteroid at most, which `onHit` gets.
    void Collide(Bullets& bullets, Asteroids& asteroids,
                 const std::function<void(const Asteroid&)>& onHit) const;
    bool MeetsAsteroid(Vector2 ship, const Asteroids& asteroids) const;

    // The server's
    void SpawnWave();
    void Spawn(Vector2 place, float speed, int size);
    void Destroy(const Asteroid& asteroid);
    void AddScore(int points);
    void LoseLife();
    void CheckUnmannedShip();
    void FlyByItself(float dt);
    Steering DecideByItself(float dt);

    void CmdUpdateShip(Connection& sender, Vector2 place, float angle, bool thrusts);
    void CmdShoot(Connection& sender, Vector2 place, Vector2 velocity);
    void CmdReportAsteroidHit(Connection& sender, uint8_t id);
    void CmdReportDeath(Connection& sender);
    void CmdRequestSync(Connection& sender);
    bool IsPilot(const Connection& sender) {
        return !_dead && (IsPlayedBy(sender, true) || IsPlayedBy(sender, false));
    }

    // Each peer's
    void FlyOwnShip(const ArcadeJoystickStation& station, float dt);
    void PlayBreak(const Asteroid& asteroid) const;
    void ShowShip(const Ship& ship, bool isShown, bool blinks, bool thrusts);
    void ShowPieces();

    void RpcSpawnAsteroid(const Asteroid& asteroid);
    void RpcDestroyAsteroid(uint8_t id);
    void RpcSpectatorBullet(Vector2 place, Vector2 velocity);
    void RpcClearAll();
    void RpcPlayDeath();
    void TargetSyncAsteroid(Connection&, const Asteroid& asteroid);

    // Set in the scene. Lengths are in units of the play area, whose middle is the origin.
    float rotateSpeed = 200, thrustForce = 300, maxShipSpeed = 250, drag = 0.5f;
    float respawnInvincibility = 2; // seconds
    float bulletSpeed = 400, bulletLifetime = 1.2f, shootCooldown = 0.2f;
    int maxBullets = 4;
    float asteroidSpeedMin = 40, asteroidSpeedMax = 80, asteroidRotateMin = 20, asteroidRotateMax = 120;
    int startingAsteroids = 4, maxAsteroids = 12;
    std::vector<Size> sizes{{30, 20, {}, {}}, {18, 50, {}, {}}, {10, 100, {}, {}}};
    float shipCollisionRadius = 10;
    int highScoreAchievementScore = 10000, playTheGameAchievementScore = 50000;
    float attractAimTolerance = 12, attractShootInterval = 0.6f, attractAimDurationMin = 2,
          attractAimDurationMax = 4, attractDriftDurationMin = 0.5f, attractDriftDurationMax = 1.2f;
    int startLives = 3;
    Ref<RectTransform> playArea, shipRect, fireRect;
    float fireSineSpeed = 20, fireSineAmount = 0.3f;
    Ref<UiText> scoreText;
    Ref<GameObject> bulletPrefab, heartPrefab, livesContainer;
    Sound shootSound, asteroidBreakSound, shipDeathSound, thrustSound;

    Sync<int> _score{this}, _lives{this};
    Sync<Vector2> _shipPlace{this};
    Sync<float> _shipAngle{this};
    Sync<bool> _shipThrusts{this}, _shipVisible{this, true}, _shipInvincible{this};

    // The server's
    Asteroids _asteroids;
    int _wave = 0;
    uint8_t _nextId = 0;
    bool _dead = false;
    float _invincibleFor = 0;
    struct {
        Vector2 velocity;
        Bullets bullets;
        float shotTimer = 0, phaseTimer = 0, driftAngle = 0;
        bool drifts = false; // otherwise it aims
    } _pilot;                // the machine

    // Each peer's
    Vector2 _field{800, 600};
    Asteroids _shownAsteroids;
    Bullets _shownBullets;
    Ship _own, _watched;
    float _ownInvincibleFor = 0, _ownShotTimer = 0;
    bool _ownDead = false, _ownButton = false;
    ScreenPieces _rocks[3], _bulletPieces, _hearts;
    SoundHandle _thrust;
};
