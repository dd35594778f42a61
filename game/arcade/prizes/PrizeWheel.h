// A wheel of fortune: the section where it stops multiplies the bet. A flapper ticks against its pegs.
#pragma once

#include "engine/math/Curve.h"
#include "engine/math/Ease.h"
#include "game/arcade/prizes/PrizeMachine.h"

class PrizeWheel : public PrizeMachine {
    COMPONENT(PrizeWheel, PrizeMachine);

public:
    int MultiplierAt(int section) const;
    int RollSection(int extraRolls) const;             // luck draws again, and keeps the best
    int ForcedSection(int bet, int leastPayout) const; // one of the cheapest that pay enough
    int LastSection() const { return _lastResultSection; }
    int SectionAtFlapper() const; // as this peer shows it

protected:
    void Awake() override;
    void Update() override;
    const Words& GetWords() const override;
    int MaxMultiplier() const override;
    int ServerSpin(int bet, int leastPayout, int extraRolls) override;
    void ServerOnSpinEnded(uint64_t player, int multiplier) override;
    float SpinSeconds() const override { return spinDuration; }
    void SnapToResult() override;
    const Lights& LightsFor(Outcome outcome) const override;

private:
    float SectionWidth() const { return 360 / float(sectionCount); }
    void PopulateSectionLabels();
    void RpcSpin(int section, int payout, int multiplier, float randomOffset);
    void SpinWheel(int section, float randomOffset);
    void TurnWheel(float angle);
    Routine StopFlapperAfterDelay();
    void SwingFlapper(float angle);

    // Set in content. Angles are degrees.
    Ref<GameObject> wheelTransform;
    Vector3 wheelAxis{0, 1, 0};
    int sectionCount = 24;
    std::vector<int> sectionMultipliers{0, 1, 2, 0, 5,  1, 0, 10, 1, 2, 0, 15,
                                        0, 1, 2, 0, 20, 1, 0, 25, 1, 5, 0, 10};
    Ref<GameObject> sectionLabelPrefab;
    int fullSpins = 2;
    float spinDuration = 6;
    Ease spinEase = Ease::OutCubic;
    Ref<GameObject> flapperTransform;
    Vector3 flapperAxis{0, 1, 0};
    float flapperImpulseMin = 400, flapperImpulseMax = 1350; // a second, at the slowest and the fastest
    Curve flapperCurve = Curve::Linear({0, 0}, {1, 1});
    float springStiffness = 750, springDamping = 15;
    float flapperAngleOffset = 180; // of the wheel, where the flapper points
    Sound flapperTickSound;
    Lights lossPreset{"Loss", 1, 0.5f, 2}, smallWinPreset{"Small Win", 3, 0.5f, 2.5f},
        bigWinPreset{"Big Win", 5, 0.75f, 3};
    int bigWinThreshold = 5;

    Sync<int> _lastResultSection{this};

    float _currentWheelAngle = 0; // not wrapped
    float _flapperAngle = 0, _flapperVelocity = 0;
    float _wheelSpeed = 0; // 1 at the start of a spin, 0 at its end
    int _lastStep = -1;
    bool _flapperActive = false;
    RoutineHandle _flapperStop;
};
