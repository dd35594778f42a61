#include "game/arcade/games/ArcadeButtonMashGame.h"

#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"

COMPONENT_CLASS(ArcadeButtonMashGame) {
    FIELDS(pressForce, aiBaseMinInterval, aiBaseMaxInterval, aiTrackingSpeed, aiSkillRatio, aiJitter,
           aiRubberBand, aiBurstCycle, aiBurstStrength, mashRateWindow, redFillImage);
}

void ArcadeButtonMashGame::OnGameStart() {
    Random& random = Dice();
    _bar = 0.5f;
    _aiInterval = aiBaseMaxInterval;
    _presses = 0;
    _pressTimer = _mashRate = 0;
    for (float& timer : _aiTimers) timer = random.Float(0.1f, 0.3f);
    _burstPhase = random.Float(0, 2 * Pi);
}

void ArcadeButtonMashGame::OnGameUpdate(float dt) {
    constexpr float AtEnd = 0.0001f; // sums of hundredths don't quite meet
    float bar = _bar;
    int presses = 0;
    for (Side* side : {&_left, &_right})
        if (side->pressed && side->human) {
            bar += side == &_left ? pressForce : -pressForce;
            ++presses;
        }
    MeasurePlayers(presses, dt);
    _burstPhase += dt;
    for (Side* side : {&_left, &_right}) {
        bool isLeft = side == &_left;
        if (side->human || (_aiTimers[!isLeft] -= dt) > 0) continue;
        bar += isLeft ? pressForce : -pressForce;
        _aiTimers[!isLeft] = AIInterval(bar, isLeft);
    }
    _bar = bar = Clamp01(bar);
    if (bar >= 1 - AtEnd)
        EndGame(Winner::Left, "Arcade_Result_RedWins");
    else if (bar <= AtEnd)
        EndGame(Winner::Right, "Arcade_Result_BlueWins");
}

void ArcadeButtonMashGame::MeasurePlayers(int presses, float dt) {
    _presses += presses;
    if ((_pressTimer += dt) >= mashRateWindow) {
        _mashRate = float(_presses) / _pressTimer;
        _presses = 0;
        _pressTimer = 0;
    }
    float target = _mashRate > 0.1f
                       ? Clamp(1 / (_mashRate * aiSkillRatio), aiBaseMinInterval, aiBaseMaxInterval)
                       : aiBaseMaxInterval;
    _aiInterval = Lerp(_aiInterval, target, Clamp01(aiTrackingSpeed * dt));
}

float ArcadeButtonMashGame::AIInterval(float bar, bool isLeft) const {
    float fromVictory = Clamp01(isLeft ? 1 - bar : bar);
    float rubber = 1 + aiRubberBand - 2 * aiRubberBand * fromVictory;
    float burst = 1 + aiBurstStrength * Sin(-2 * Pi * _burstPhase / aiBurstCycle);
    float jitter = 1 + Dice().Float(-aiJitter, aiJitter);
    float skill = 1.8f - 0.95f * Clamp01((isLeft ? _left : _right).aiSkill);
    return Max(Min(jitter * _aiInterval * rubber * burst * skill, 1.5f * aiBaseMaxInterval),
               0.8f * aiBaseMinInterval);
}

void ArcadeButtonMashGame::GameUpdate(float dt) {
    _shownBar = IsServer() ? _bar.Get() : Lerp(_shownBar, _bar, Clamp01(25 * dt));
}

void ArcadeButtonMashGame::ApplyVisuals() {
    if (redFillImage) redFillImage->fillAmount = _shownBar;
}
