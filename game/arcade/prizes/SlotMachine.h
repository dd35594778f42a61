// Three reels of five symbols. A pair pays a little, three of a kind a lot, and three of the best symbol the most.
#pragma once

#include "engine/math/Curve.h"
#include "engine/math/Quaternion.h"
#include "game/arcade/prizes/PrizeMachine.h"

#include <array>

class SlotMachine : public PrizeMachine {
    COMPONENT(SlotMachine, PrizeMachine);

public:
    using Symbols = std::array<int, 3>;

    int MultiplierOf(const Symbols& result) const;
    bool IsJackpot(const Symbols& result) const;
    Symbols GenerateResults(int extraRolls) const;         // luck draws again, and keeps the best
    Symbols ForcedResults(int bet, int leastPayout) const; // one of the cheapest that pay enough
    Symbols LastResult() const { return {_lastResult0, _lastResult1, _lastResult2}; }

protected:
    void Awake() override;
    void OnDestroy() override;
    const Words& GetWords() const override;
    int MaxMultiplier() const override;
    int ServerSpin(int bet, int leastPayout, int extraRolls) override;
    void ServerOnSpinEnded(uint64_t player, int multiplier) override;
    float SpinSeconds() const override { return spinDuration + 2 * wheelStaggerDelay; }
    void SnapToResult() override;
    const Lights& LightsFor(Outcome outcome) const override;
    void OnSpinningChanged() override;

private:
    int TwoMultiplier(int symbol) const;
    int ThreeMultiplier(int symbol) const;
    Symbols PairOf(int symbol) const;
    void RpcSpin(int a, int b, int c, int payout, int matchCount);
    void SpinWheel(size_t index, int landSymbol);
    void TurnWheel(size_t index, float angle);
    void UpdateSpinLoop();

    // Set in content
    std::vector<Ref<GameObject>> wheelTransforms; // show symbol i when turned by i symbols
    int symbolCount = 5;
    Vector3 wheelAxis{1, 0, 0};
    int baseSpins = 3; // rounds of the first reel; each further reel makes one more
    float spinDuration = 1.5f, wheelStaggerDelay = 0.4f;
    Curve spinCurve = Curve::EaseInOut({0, 0}, {1, 1});
    float threeMatchChance = 0.1f, twoMatchChance = 0.35f;
    std::vector<int> threeMatchMultipliers{3, 5, 10, 25, 50}, twoMatchMultipliers{1, 1, 2, 2, 3};
    Sound spinLoopSound, wheelStopSound;
    Vector2 wheelStopPitchRange{0.9f, 1.2f}; // of the first and the last
    Lights noMatchPreset{"No Match", 1, 0.5f, 2}, twoOfKindPreset{"Two of a Kind", 2, 0.5f, 2},
        threeOfKindPreset{"Three of a Kind", 3, 0.75f, 3};

    Sync<int> _lastResult0{this}, _lastResult1{this}, _lastResult2{this};

    std::vector<Quaternion> _wheelRestRotations;
    std::vector<float> _wheelAngles;
    SoundHandle _spinLoop;
};
