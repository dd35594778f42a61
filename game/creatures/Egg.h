// An egg from the fridge. Thrown against something, it breaks: its shells fly apart, and the yolk stays where it hit,
// even if that is somebody's face. The thrower's peer detects the impact, and all others show the same.
#pragma once

#include "engine/math/Quaternion.h"
#include "game/player/items/HeldItem.h"

class Player;

struct EggImpact {
    Vector3 velocity, point, normal;
    uint32_t targetNetId = 0; // where the yolk sticks, see ThrownAttach.h
    int boneIndex = -1;
    std::string followPath;
    Vector3 localPosition; // relative to the target
    Quaternion localRotation;
    RECORD(EggImpact);
};

class Egg : public HeldItem {
    COMPONENT(Egg, HeldItem);

public:
    void OnPickUp() override { _inFlight = false; }
    void OnDrop() override;

protected:
    void Awake() override;
    void FixedUpdate() override;

private:
    void CheckFlight();
    void CmdBreak(Connection& sender, EggImpact impact);
    void RpcBreak(EggImpact impact) { ApplyBreak(impact); }
    void ServerCreditHeadshot(const EggImpact& impact, const Connection& thrower) const;
    void ApplyBreak(const EggImpact& impact);
    void ReleaseShells(const EggImpact& impact);
    void ReleaseYolk(const EggImpact& impact);
    void HideIntactEgg();
    GameObject* Release(const Ref<GameObject>& part) const; // it then outlives the egg

    // Set by the template
    float _minBreakSpeed = 4, _sweepRadius = 0.06f;
    std::vector<std::string> _bodyLayers{"Ragdoll"}; // where to look for the body part that it hit
    float _throwerGraceDuration = 0.25f;             // for this long, it can't hit its thrower
    float _bodyProbeDistance = 0.7f, _bodyProbeRadius = 0.03f;
    Ref<GameObject> _shellHalfA, _shellHalfB, _yolk, _splatEffect;
    Sound _vazirSound;
    float _shellVelocityInherit = 0.35f, _shellSplitSpeed = 1.6f, _shellBounceSpeed = 1.2f, _shellSpin = 540,
          _shellLifetime = 12;

    bool _inFlight = false, _broken = false;
    Ref<Player> _thrower;
    double _throwTime = 0;
    Vector3 _lastPlace, _lastVelocity; // in the last physics step
};
