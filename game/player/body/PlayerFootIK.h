// Puts the feet on the ground, or on rungs.
//
// A standing body plants its feet: they stay where they are until the animation or a turn of the body has carried
// them too far away, and then take a step, one at a time. While it walks, its feet only follow the ground's height
// and slope. The hips are left to the animation.
#pragma once

#include "engine/animation/Animator.h"
#include "engine/math/Curve.h"
#include "engine/objects/Event.h"

#include <optional>

class PlayerFootIK : public Component, public AnimationListener {
    COMPONENT(PlayerFootIK, Component);

public:
    float raycastDistance = 1.5f, highestGround = 0.45f; // below and above the ground that the body is on
    float footOffset = 0.05f;                            // from the sole up to the ankle
    float ikSmoothing = 10;                              // 1/s
    // Above this height, only the animation counts. With the first one, a walk would lose its lift.
    float groundThreshold = 0.4f, walkingThreshold = 0.12f;
    float footReleaseDistance = 0.3f, replantDuration = 0.3f, stepHeight = 0.08f;
    Curve replantCurve = Curve::EaseInOut({0, 0}, {1, 1});
    Curve stepHeightCurve{{{0, 0}, {0.5f, 1}, {1, 0}}};
    float ladderFootBlendSpeed = 10;

    Event<Vector3> LeftFootReplanted, RightFootReplanted; // a step has landed

    void SetGroundIKEnabled(bool enabled);
    void SetReplantEnabled(bool enabled); // while the body stands still
    void SetPositionOnly(bool only) { _positionOnly = only; }

    // Rungs and the like, instead of the ground.
    void SetLeftFootTarget(Vector3 position, Quaternion rotation) { _left.SetTarget({position, rotation}); }
    void SetRightFootTarget(Vector3 position, Quaternion rotation) { _right.SetTarget({position, rotation}); }
    void ClearFootTargets() { _left.hasTarget = _right.hasTarget = false; }
    void SetLadderMaxWeight(float weight) { _ladderMaxWeight = Clamp01(weight); }

protected:
    void Awake() override;
    void OnAnimatorIK() override;

private:
    struct Placement {
        Vector3 position;
        Quaternion rotation;
    };
    struct Foot {
        float weight = 0; // the ground's

        bool planted = false;
        float plantWeight = 0;
        Placement plant;

        bool stepping = false;
        float stepTime = 0; // 0 to 1
        Placement stepFrom;

        bool hasTarget = false;
        float targetWeight = 0;
        Placement target;

        void SetTarget(Placement place) { hasTarget = true, target = place; }
        void BeginStep(Placement from);
    };
    void FollowTarget(Foot& foot, LimbGoal& goal, float share) const;
    void FollowGround(Foot& foot, LimbGoal& goal, bool otherSteps, Event<Vector3>& landed);
    std::optional<Placement> FindGround(const LimbGoal& goal) const;
    void PlantOrStep(Foot& foot, Vector3 animated, Placement ground, bool mayStand, bool otherSteps);
    void Step(Foot& foot, LimbGoal& goal, Placement ground, Event<Vector3>& landed);

    Ref<Animator> _animator;
    Foot _left, _right;
    bool _groundIKEnabled = true, _replantEnabled = true, _positionOnly = false;
    bool _needsInitialPlant = true; // feet are planted where they are, without a step
    float _ladderMaxWeight = 1;
};
