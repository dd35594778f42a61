// A parasite in the flesh, where players hear it chatter. Once dug out, it grows restless, then bursts: better not in
// their hands.
#pragma once

#include "game/deposits/FreedDeposit.h"

class BotMotorLoop;
class GrubAnimator;

class Grub : public FreedDeposit {
    COMPONENT(Grub, FreedDeposit);

public:
    bool IsTicking() const { return fuseEndsAt > 0 && !_bursting; }
    const Sound& ChatterSound() const { return chatterSound; }
    float NextChatterGap() const; // seconds

    bool SavePersisted() const override { return false; }
    bool CanSavePersist() const override { return false; }
    bool CanPocket() const override { return false; }
    std::string HoldTip() const override { return IsTicking() ? "Tip_Grub" : ""; }
    void OnPocketRefused() override;

protected:
    void OnServerStart() override;
    void OnServerReload() override;
    void OnClientStop() override;
    void Update() override;

private:
    void ServerTickFuse();
    void UpdateChatter();
    void DriveAgitation();
    Routine ServerBurst();
    void RagdollHolder();
    void RpcBurst(Vector3 where);
    Routine PlayBurst();
    void LandBurst();

    // Set by the template
    Ref<GrubAnimator> grubAnimator;
    Ref<GameObject> burstEffect; // a template
    Ref<BotMotorLoop> pulseLoop, chargeLoop;
    Sound chatterSound, burstSound;
    float chatterGapMin = 3, chatterGapMax = 11;
    float fuseSeconds = 22;
    Curve agitationOverFuse;
    float burstSeconds = 0.22f;
    Curve burstCurve = Curve::EaseInOut({0, 0}, {1, 1});
    float holderRagdollSeconds = 3, holderImpulse = 55, holderUpwardBias = 0.6f;

    Sync<double> fuseEndsAt{this}; // in GameTime; 0 while it is unlit
    bool _bursting = false, _burstLanded = false;
    float _chatterIn = 0;
    Vector3 _burstFrom;
};
