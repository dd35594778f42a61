// Targets are thrown up in waves, and two players shoot at them for a minute. A hit on a player's own screen counts,
// unless the other player was quicker.
#pragma once

#include "game/arcade/cabinet/ArcadeGameBase.h"
#include "game/arcade/cabinet/ScreenPieces.h"

class ArcadeAimTrainerGame : public ArcadeGameBase {
    COMPONENT(ArcadeAimTrainerGame, ArcadeGameBase);

public:
    int Score(bool left) const { return left ? _leftScore : _rightScore; }
    size_t TargetCount() const { return _shownTargets.size(); }

protected:
    int ChampionBit() const override { return 1; }
    void Awake() override;
    void OnClientStart() override;
    void OnGameStart() override;
    void OnGameUpdate(float dt) override;
    void OnGameOver() override;
    void OnGameReset() override;
    void GameUpdate(float dt) override;
    void ApplyVisuals() override;
    void OnStateChanged(State before, State now) override;

private:
    struct Target {
        uint8_t id;
        Vector2 place, velocity;
    };
    struct Shooter { // the machine's
        bool hasTarget = false;
        uint8_t target = 0;
        float reaction = 0, cooldown = 0;
        Vector2 offset;
    };
    struct TargetHit {
        bool isLeft = false;
        double at = 0;
    };
    using Targets = std::vector<Target>;

    static Target* Find(Targets& targets, uint8_t id);
    Target* Nearest(Targets& targets, Vector2 place, float within) const;
    // Targets are gone once they have fallen `below` past the edge.
    void Move(Targets& targets, float dt, float below,
              const std::function<void(const Target&)>& onGone) const;
    Vector2 Within(Vector2 place) const;
    void LaunchWave();
    void RemoveTarget(uint8_t id);
    void PlayAI(bool isLeft, float dt);
    void Fire(bool isLeft, Vector2 at);
    void Shoot(bool isLeft);
    void ShowShot(bool isLeft, bool isHit);
    Sync<Vector2>& CursorOf(bool isLeft) { return isLeft ? _leftCursor : _rightCursor; }
    bool Hit(bool isLeft, uint8_t id, double at); // returns whether it counts

    void CmdUpdateCursor(Connection& sender, bool isLeft, Vector2 place);
    void CmdReportShot(Connection& sender, bool isLeft, int target); // -1: none
    void CmdRequestTargets(Connection& sender);
    void RpcSpawnTarget(uint8_t id, Vector2 place, Vector2 velocity);
    void RpcDestroyTarget(uint8_t id);
    void RpcClearTargets() { _shownTargets.clear(); }
    void RpcOnShoot(bool isLeft, bool isHit);
    void TargetSyncTarget(Connection&, uint8_t id, Vector2 place, Vector2 velocity);

    // Set in the scene. Lengths are in units of the play area, whose middle is the origin.
    float gameDuration = 60, waveInterval = 5;
    int waveMaxTargets = 5;
    float launchMinSpeed = 300, launchMaxSpeed = 500, launchAngleMin = 70, launchAngleMax = 110,
          gravity = 400;
    float targetRadius = 25, spawnXMargin = 50, cursorSpeed = 500;
    float aiMoveSpeed = 200, aiReactionMin = 0.3f, aiReactionMax = 0.8f, aiAimJitter = 35,
          aiShootDistance = 15, aiShotCooldownMin = 0.4f, aiShotCooldownMax = 1, aiMissChance = 0.25f;
    Ref<RectTransform> playArea, leftCrosshair, rightCrosshair;
    Ref<UiText> leftScoreText, rightScoreText, timerText;
    Ref<UiImage> flashBackground;
    float flashDuration = 0.25f, shotKick = 0.7f; // a crosshair's size while it fires
    Ref<GameObject> targetPrefab;
    Sound shootSound, hitSound;

    Sync<int> _leftScore{this}, _rightScore{this};
    Sync<float> _time{this}; // left
    Sync<Vector2> _leftCursor{this}, _rightCursor{this};

    Targets _targets; // the server's
    uint8_t _nextId = 0;
    float _waveTimer = 0;
    int _wave = 0;
    Shooter _shooters[2]; // left, right
    TargetHit _hits[256]; // the last one for each number of a target

    Targets _shownTargets;
    ScreenPieces _pieces;
    Vector2 _field{800, 600}, _cursors[2], _restingCursors[2];
    float _kicks[2] = {}; // seconds
    bool _lastButton = false;
};
