// A deposit that breaks open in place when struck. It hums, higher with each strike, and bursts with the last one.
#pragma once

#include "game/audio/SoundFX.h"
#include "game/deposits/FreedDeposit.h"

class StrikeableDeposit : public FreedDeposit {
    COMPONENT(StrikeableDeposit, FreedDeposit);

public:
    bool WantsStrikeEvents() const override { return true; }
    bool OwnsHitEffects() const override { return true; }
    int Strikes() const { return _strikes; }
    float Damage() const; // 0 to 1, excluding the last strike

protected:
    virtual int StrikesToBreak() const = 0;
    virtual void ServerOnBreak(Connection* striker) = 0; // releases its contents
    virtual void ShowHit(Vector3 point, Vector3 normal); // on every peer

    void ServerOnStruck(const Strike& strike) override;
    void ServerShowHit(const Strike& strike);
    int ServerCountStrike(); // returns the number so far
    void ServerBreak(Connection* striker);
    bool IsBroken() const { return _broken; }

    void OnClientStart() override;
    void Update() override;
    void OnDestroy() override;

private:
    Routine ServerDestroyAfterVazir();
    void RpcHit(Vector3 point, Vector3 normal) { ShowHit(point, normal); }
    void RpcVazir(Vector3 at);
    float TargetPitch() const;
    void StopHum(float fadeOut);

    // Set in content
    Sound hitSound, vazirSound, idleLoop;
    Ref<GameObject> hitEffect, breakEffect; // templates
    Vector2 idlePitchRange{1, 1.8f};
    float idlePitchGlide = 6; // 1/s
    float idleFadeOut = 0.15f, idleEarshotPadding = 5;

    Sync<int> _strikes{this};
    bool _broken = false, _idleWanted = false;
    SoundHandle _idle; // only while somebody can hear it
    float _idlePitch = 1;
};
