// An item that players use by swinging it. The holder's peer starts a swing at once and decides what it hits; the
// others see the swing and the same impact when the server tells them.
//
// Subclasses override what a hit does:
//
//     SwingOutcome OnSwingHit(const RaycastHit& hit) override { return Dig(hit); }
//
// The item moves from its resting pose towards the start pose, and is at the end pose when the curve reaches 1. A
// short pause there makes the blow noticeable.
#pragma once

#include "engine/math/Curve.h"
#include "game/notices/Tips.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/SwingOutcome.h"
#include "game/tools/HitEffectProfileSet.h"

class Collider;
struct RaycastHit;

class SwingItem : public HeldItem {
    COMPONENT(SwingItem, HeldItem);

public:
    struct SwingPose {
        Vector3 position, rotation; // rotation in degrees
        bool operator==(const SwingPose&) const = default;
        RECORD(SwingPose);
    };
    struct Impact {
        float timeScale = 0.15f, duration = 0.08f;
        float magnitude = 2, roughness = 15, fadeIn = 0.01f, fadeOut = 0.25f;
        RECORD(Impact);
    };

    bool IsSwinging() const; // as shown on this peer
    bool IsAltSwing() const;
    bool HasActionTarget() const override;
    bool StrikesAs(SwingToolKind kind) const override; // with one of its swings
    float SecondsPerUse() const override;

    void OnPocket() override;
    void OnDrop() override;
    void OnUseStart() override { Press(false); }
    void OnUseHeld() override { Begin(false); }
    void OnSecondaryUseStart() override { Press(true); }
    void OnSecondaryUseHeld() override { Begin(true); }
    ItemPose ComputeHold(const HoldContext& context) override;
    Effort BodyEffort() const override;

protected:
    void Awake() override;
    void Update() override;

    virtual bool UseHitDetection() const { return true; } // false: OnSwingPeak is called instead
    bool TryGetSwingHit(RaycastHit& hit) const { return TryGetHitWithin(hitRange, hit); } // of a blow now
    virtual bool TryGetHitWithin(float range, RaycastHit& hit) const;
    virtual SwingToolKind StrikeKind(bool /*alt*/) const { return SwingToolKind::Other; }
    virtual bool WouldAffect(const RaycastHit&) const { return false; }
    virtual Tips::Tip WhyMissed() const; // for a blow that hit nothing; usually empty
    virtual void OnSwingPeak() {}
    virtual SwingOutcome OnSwingHit(const RaycastHit&) { return SwingOutcome::None; }
    virtual SwingOutcome OnAltSwingHit(const RaycastHit&) { return SwingOutcome::None; }
    virtual void OnImpactEnd() {}  // of the short pause
    virtual void OnLastStrike() {} // before the blow breaks the tool
    virtual void OnSwingStart(bool alt);
    virtual void OnSwingEnd(bool /*alt*/) {}
    void TuneHit(float share); // sets this blow's pitch within its range; call it while handling the hit

    bool IsAStepShort() const;
    bool HasAltSwing() const { return hasAltSwing; }

private:
    bool WorksWithin(float range) const; // a blow right now
    void Press(bool alt);
    void Begin(bool alt);
    void StartSwing(bool alt, float blend);
    void EndOwnSwing();
    float PillCooldownScale() const;
    void Strike();
    bool TryHitQuarry(RaycastHit& hit) const;
    void FallShort();
    void ShowImpact(Vector3 point, Vector3 normal, const ImpactSurface& surface);
    void Impinge(Vector3 point, Vector3 normal, const ImpactSurface& surface, bool alt);
    void EndImpact();
    const HitEffectProfile* ProfileFor(const ImpactSurface& surface, bool alt) const;
    float PoseValue() const; // of the curve, a little ahead of the blow
    float BlowTime() const;  // when the curve first reaches hitAtCurveValue

    void CmdSwing(float lookBias, bool alt);
    void CmdEndSwing();
    void CmdTuneHit(float share);
    void RpcTuneHit(float share) { _hitTune = share; }
    void CmdImpactEffects(Connection& sender, Vector3 point, Vector3 normal, bool alt, SurfaceType surface,
                          int layerId, bool effective);
    void RpcImpactEffects(Vector3 point, Vector3 normal, bool alt, SurfaceType surface, int layerId,
                          bool effective);
    void OnSwingStateChanged(bool before, bool now);

    // Set in content: two variants of each pose, which each swing blends.
    SwingPose startA{{0.15f, 0.1f, 0}, {-10, -20, 15}}, startB{{0.1f, 0.15f, 0}, {-15, -10, -15}};
    SwingPose endA{{-0.1f, -0.2f, 0.1f}, {50, 25, -10}}, endB{{-0.15f, -0.15f, 0.1f}, {45, 15, 10}};
    float swingDuration = 0.5f, cooldown = 0.5f, altCooldown = 0.5f;
    Curve swingCurve;
    float hitRange = 3, hitRadius = 0.05f, hitAtCurveValue = 0.85f;
    Impact impact, altImpact{0.3f, 0.06f, 1, 10, 0.01f, 0.15f};
    std::shared_ptr<HitEffectProfileSet> hitProfiles, altHitProfiles;
    Sound swingSound;
    Vector2 hitPitchRange{1, 1}; // for blows that call TuneHit
    bool hasAltSwing = false;

    Sync<bool> isAltSwing{this};
    Sync<float> syncedBlend{this};
    Sync<bool> isSwinging{this, &SwingItem::OnSwingStateChanged};

    Vector3 _restOffset, _restRotation;
    ItemPose _start, _end;                // of the current swing
    bool _swinging = false, _alt = false; // on the owner
    float _time = 0, _cooldownLeft = 0, _lookBias = 0;
    float _pressLeft = 0; // how long the last press still counts
    bool _pressedAlt = false;
    static constexpr float Never = 1e9f;
    float _blowAt = Never;       // in this swing
    Ref<const Collider> _quarry; // that this swing is aimed at
    float _impactLeft = 0, _impactTimeScale = 1;
    HitEffectProfile::Recoil _recoil;
    float _recoilTime = Never; // since the blow
    std::optional<float> _hitTune;
};
