// A pointer turns round a dial, and players press while it is in the marked arc. A hit moves a check from their own
// pile to the opponent's; the arc's last part counts twice. Whoever gets rid of all their checks wins.
#pragma once

#include "game/arcade/cabinet/ArcadeGameBase.h"

class ArcadeSkillCheckGame : public ArcadeGameBase {
    COMPONENT(ArcadeSkillCheckGame, ArcadeGameBase);

public:
    struct DialView {
        Ref<GameObject> slider;
        Ref<UiImage> target, doubled, flash;
        Ref<UiText> countText;
        RECORD(DialView);
    };

    int Count(bool left) const { return (left ? _leftDial : _rightDial).count; }

protected:
    int ChampionBit() const override { return 3; }
    void OnGameStart() override;
    void OnGameUpdate(float dt) override;
    void OnGameReset() override;
    void GameUpdate(float dt) override;
    void ApplyVisuals() override;
    void OnStateChanged(State before, State now) override;

private:
    enum class Result : uint8_t { Miss, Hit, Double };

    struct Dial {
        explicit Dial(ArcadeSkillCheckGame* game)
            : count(game), angle(game), round(game), direction(game, 1) {}
        Sync<int> count;
        Sync<uint16_t> angle; // of a whole turn
        Sync<int> round;      // hits so far; each has another arc
        Sync<float> direction;

        // The server's
        float exactAngle = 0, reactionTimer = 0;
        bool waits = false, wasInTarget = false;

        // As this peer shows it; its own player's dial turns by itself.
        float shownAngle = 0, ownDirection = 1;
        uint32_t ownRound = 0; // unsigned, so that any number from a host has a next one
        bool turnsByItself = false;
    };
    Dial& DialOf(bool isLeft) { return isLeft ? _leftDial : _rightDial; }
    const DialView& ViewOf(bool isLeft) const { return isLeft ? leftDial : rightDial; }

    float Speed(int round) const { return Min(maxSpeed, baseSpeed + speedIncrease * float(round)); }
    float TargetFill(int count) const;
    float TargetStart(int round) const; // degrees
    Result Judge(int count, int round, float direction, float angle) const;
    void AdaptAI(float dt);
    void PlayAI(bool isLeft, float dt);
    void Count(bool isLeft, Result result);
    void Press(bool isLeft);
    void Show(bool isLeft, Result result);
    void PlaySkillSound(Result result) const;

    void CmdReport(Connection& sender, bool isLeft, Result result);
    void RpcFlash(bool isLeft, Result result);

    // Set in the scene.
    int startingChecks = 10;
    float baseSpeed = 200, maxSpeed = 200, speedIncrease = 15; // degrees a second
    float baseTargetFill = 0.18f, minTargetFill = 0.06f,
          doubleTargetFillRatio = 0.3f; // of a turn; of the arc
    float sliderHalfWidth = 5;
    float aiReactionFloor = 0.03f, aiReactionCeiling = 0.6f;
    float flashDuration = 0.3f;
    Color flashRed{1, 0, 0, 0.4f}, flashGreen{0, 1, 0, 0.4f}, flashYellow{1, 1, 0, 0.4f};
    DialView leftDial, rightDial;
    Sound hitSound, doubleSound, missSound;

    Dial _leftDial{this}, _rightDial{this};
    SyncList<uint8_t> _targets{this}; // where each round's arc begins

    float _aiReactionMin = 0, _aiReactionMax = 0, _trackTimer = 0;
    int _attempts = 0, _hits = 0; // of players
    bool _lastButton = true;
};
