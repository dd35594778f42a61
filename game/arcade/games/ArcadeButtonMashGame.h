// Two players hammer their buttons, and the bar between them gives way. The machine keeps up with its opponent, within
// limits.
#pragma once

#include "game/arcade/cabinet/ArcadeGameBase.h"

class ArcadeButtonMashGame : public ArcadeGameBase {
    COMPONENT(ArcadeButtonMashGame, ArcadeGameBase);

public:
    float Bar() const { return _bar; } // 1: the left side has won

protected:
    int ChampionBit() const override { return 2; }
    const char* GetCountdownEndMessage() const override { return "Arcade_Countdown_Mash"; }
    void OnGameStart() override;
    void OnGameUpdate(float dt) override;
    void OnGameReset() override { _bar = 0.5f; }
    void GameUpdate(float dt) override;
    void OnStateChanged(State, State) override { _shownBar = _bar; }
    void ApplyVisuals() override;

private:
    void MeasurePlayers(int presses, float dt);
    float AIInterval(float bar, bool isLeft) const;

    // Set in the scene.
    float pressForce = 0.01f;
    float aiBaseMinInterval = 0.08f, aiBaseMaxInterval = 0.22f,
          aiTrackingSpeed = 3; // the intervals: seconds between presses
    float aiRubberBand =
        0.4f; // how much it tires when it is winning; below 0 when it is losing, so that games end
    float aiSkillRatio = 0.9f, aiJitter = 0.3f, aiBurstCycle = 2.5f, aiBurstStrength = 0.25f;
    float mashRateWindow = 1;
    Ref<UiImage> redFillImage;

    Sync<float> _bar{this, 0.5f};

    float _aiTimers[2] = {}, _aiInterval = 0, _burstPhase = 0; // left, right
    float _mashRate = 0, _pressTimer = 0;
    int _presses = 0;
    float _shownBar = 0.5f;
};
