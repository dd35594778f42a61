// The base class of tools with a motor. It runs while its button is held: it shakes, hums, and strikes many times a
// second.
//
//     class Drill : public PowerTool {
//         COMPONENT(Drill, PowerTool);
//     protected:
//         SwingOutcome DoWork(const RaycastHit& hit) override; // on the holder's own peer
//         SwingOutcome PredictWork(const RaycastHit& hit) const override;
//         void AnimateMechanism(float spin, float strikePhase) override;
//     };
//
// Each peer simulates the strikes for their effects and sounds. Only those on the holder's peer do work, once every
// few strikes, where the holder is looking.
//
//     PowerTool.cpp       running, striking, working
//     PowerTool_Feel.cpp  its sounds, and how it pulls at the hands
#pragma once

#include "game/player/items/HeldItem.h"
#include "game/player/items/SwingOutcome.h"
#include "game/tools/HitEffectProfileSet.h"

struct CameraShake;
struct RaycastHit;

class PowerTool : public HeldItem {
    COMPONENT(PowerTool, HeldItem);

public:
    bool IsRunning() const { return IsOn() && holder; } // as shown on this peer
    virtual SwingToolKind StrikeKind() const = 0;
    bool StrikesAs(SwingToolKind kind) const override { return StrikeKind() == kind; }
    bool HasMotor() const override { return true; }
    float SecondsPerUse() const override { return 0.2f; } // each click strikes, and nobody clicks faster
    bool HasActionTarget() const override;
    void OnPocket() override { StopRunning(); }
    void OnDrop() override { StopRunning(); }
    void OnUseStart() override;
    void OnUseStop() override;
    ItemPose ComputeHold(const HoldContext& context) override;
    Effort BodyEffort() const override { return {0, 0.5f * _poseBlend}; } // the holder leans on it

protected:
    void Awake() override;
    void Update() override;
    void OnClientStart() override;
    void OnDestroy() override;

    virtual SwingOutcome DoWork(const RaycastHit& hit) = 0;
    virtual SwingOutcome PredictWork(const RaycastHit& hit) const = 0;
    virtual void AnimateMechanism(float /*spin*/, float /*strikePhase*/) {} // both 0 to 1

private:
    bool IsOn() const;
    void StopRunning();
    void CmdSetRunning(bool running);
    bool TryAimHit(RaycastHit& hit, float nearer = 0) const;
    bool WouldWork(float nearer = 0) const;
    bool IsAStepShort() const;
    bool IsAtOwnHole() const;
    bool TryCastStrike(RaycastHit& hit) const;
    void Strike(int strikes);
    void ExplainReach() const;
    void Work(const RaycastHit& hit);

    void StartLoops();
    void FadeLoops();
    void UpdateLoops();
    void ShakeView();

    // Set in content. Times are seconds, lengths metres.
    float strikeRate = 14; // per second, at full speed
    int strikesPerHit = 6; // the work is done once in this many strikes
    float spinUpTime = 0.4f, spinDownTime = 0.2f;
    Ref<GameObject> strikePoint; // the working tip, facing forward
    float strikeReach = 0.25f;
    std::shared_ptr<HitEffectProfileSet> hitProfiles;
    Vector3 runOffset, runRotation; // how it is held while running
    float shakePosition = 0.008f, shakeRotation = 1.5f;
    float airShakeMagnitude = 0, contactShakeMagnitude = 0.35f; // of the holder's view
    Sound startSound, idleLoopSound, strikeLoopSound;
    float spinUpPitch = 0.6f, contactPitch = 1;

    Sync<bool> isRunning{this};

    bool _running = false; // on the holder's own peer
    bool _wasOn = false;
    float _spin = 0, _phase = 0, _poseBlend = 0;
    bool _touches = false;
    float _touchBlend = 0;
    int _strikesUntilHit = 1;
    std::optional<Vector3> _workPlace; // where its holder last did any work
    SoundHandle _idleLoop, _strikeLoop, _fadingIdle, _fadingStrike;
    std::shared_ptr<CameraShake> _viewShake;
    float _seed = 0;
    Vector3 _restOffset, _restRotation;
};
