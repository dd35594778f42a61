// Plays a body's footsteps and their effects on every peer: on the ground as its feet land, and on rungs. A sole that
// lands on soft ground leaves a print.
#pragma once

#include "engine/animation/HumanBone.h"
#include "engine/effects/ImpactMaterial.h"
#include "engine/objects/Component.h"

class Animator;
class NetworkRagdollSync;
class PlayerCharacterModel;

class PlayerFootstepEmitter : public Component {
    COMPONENT(PlayerFootstepEmitter, Component);

public:
    float minIntervalBetweenSteps = 0.18f; // between steps of the same foot
    // How fast a sole lands, in metres per second.
    float runVelocity = 3, walkVelocity = 1.25f, ladderVelocity = 1.75f, stationaryVelocity = 0.8f;
    float runSpeedThreshold = 0.75f; // of the animator's Speed parameter
    std::shared_ptr<ImpactMaterial> ladderMaterial;

    // Events of the walk and run animations.
    void OnAnimEventLeftFoot() { Step(_left, CurrentLocomotionVelocity()); }
    void OnAnimEventRightFoot() { Step(_right, CurrentLocomotionVelocity()); }

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;
    void LateUpdate() override;

private:
    struct Foot {
        HumanBone ankle, toes;
        uint32_t striker;
        double lastStep = -10;

        // For its prints.
        bool isPlanted = true; // it must be lifted before its next print
        std::optional<Vector3> before, lastPrint;
    };

    float CurrentLocomotionVelocity() const;
    bool BodyIsLimp() const;
    bool IsDue(Foot& foot) const;
    void Step(Foot& foot, float speed);
    void StepOnRung(Foot& foot);

    bool CanLeavePrints() const;
    void ResetPrints();
    void TrackSole(Foot& foot, float reference);

    Ref<Animator> _animator;
    Ref<PlayerCharacterModel> _model;
    Ref<NetworkRagdollSync> _ragdoll;
    Foot _left{HumanBone::LeftFoot, HumanBone::LeftToes, Striker::LeftFoot};
    Foot _right{HumanBone::RightFoot, HumanBone::RightToes, Striker::RightFoot};
    std::optional<Vector3> _rootBefore;
};
