#include "game/player/body/PlayerFootIK.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Physics.h"
#include "game/player/motor/GroundLayers.h"

COMPONENT_CLASS(PlayerFootIK) {
    FIELDS(raycastDistance, highestGround, footOffset, ikSmoothing, groundThreshold, walkingThreshold,
           footReleaseDistance, replantDuration, stepHeight, replantCurve, stepHeightCurve,
           ladderFootBlendSpeed);
    type.Requires<Animator>();
}

void PlayerFootIK::Awake() { _animator = gameObject.Get<Animator>(); }

void PlayerFootIK::SetGroundIKEnabled(bool enabled) {
    _groundIKEnabled = enabled;
    if (enabled) return;
    for (Foot* foot : {&_left, &_right}) {
        foot->stepping = foot->planted = false;
        foot->plantWeight = foot->weight = 0;
    }
    _needsInitialPlant = true;
}

void PlayerFootIK::SetReplantEnabled(bool enabled) {
    _replantEnabled = enabled;
    if (enabled) _needsInitialPlant = true;
    for (Foot* foot : {&_left, &_right})
        if (!enabled) foot->planted = foot->stepping = false, foot->stepTime = 0;
}

void PlayerFootIK::Foot::SetTarget(Vector3 position, Quaternion rotation) {
    hasTarget = true;
    target = position;
    targetRotation = rotation;
}

void PlayerFootIK::Foot::BeginStep(Vector3 position, Quaternion rotation) {
    stepping = true;
    planted = false;
    stepTime = 0;
    stepFrom = position;
    stepFromRotation = rotation;
}

void PlayerFootIK::OnAnimatorIK() {
    LimbGoal &left = _animator->leftFoot, &right = _animator->rightFoot;
    float share = Clamp01(1 - Exp(-ladderFootBlendSpeed * Time::Delta()));
    bool hasTargets = _left.hasTarget || _right.hasTarget;
    FollowTarget(_left, left, share);
    FollowTarget(_right, right, share);
    if (hasTargets || !_groundIKEnabled) return;

    FollowGround(_left, left, _right.stepping, LeftFootReplanted);
    FollowGround(_right, right, _left.stepping, RightFootReplanted);
    if (_left.planted && _right.planted) _needsInitialPlant = false;
}

// Without a target the weight fades unseen: the next one begins from there.
void PlayerFootIK::FollowTarget(Foot& foot, LimbGoal& goal, float share) const {
    foot.targetWeight = Lerp(foot.targetWeight, foot.hasTarget ? 1 : 0, share);
    if (!_left.hasTarget && !_right.hasTarget) return;
    goal.positionWeight = goal.rotationWeight = Min(foot.targetWeight, _ladderMaxWeight);
    if (goal.positionWeight > 0.01f) goal.position = foot.target, goal.rotation = foot.targetRotation;
}

void PlayerFootIK::FollowGround(Foot& foot, LimbGoal& goal, bool otherSteps, Event<Vector3>& landed) {
    float deltaTime = Time::Delta(), ease = Clamp01(deltaTime * ikSmoothing);
    float fadedPlant = MoveTowards(foot.plantWeight, 0, deltaTime / replantDuration);
    Vector3 animated = goal.position, up = Vector3::Up();

    RaycastHit hit; // not of what a foot would have to climb
    Vector3 from{animated.x, transform.Position().y + highestGround, animated.z};
    if (!Physics::Raycast(from, -up, hit, raycastDistance + highestGround, GroundLayers(),
                          Physics::Triggers::Ignore)) {
        foot.planted = false;
        foot.plantWeight = fadedPlant;
        foot.weight = Lerp(foot.weight, 0, ease);
        goal.positionWeight = goal.rotationWeight = foot.weight;
        return;
    }
    Vector3 ground = hit.point + up * footOffset;
    float threshold = _replantEnabled ? groundThreshold : walkingThreshold;
    float groundWeight = 1 - Clamp01(Max(0, animated.y - ground.y) / threshold);
    foot.weight = Lerp(foot.weight, groundWeight, ease);
    Quaternion rotation =
        _positionOnly
            ? goal.rotation
            : Quaternion::LookRotation(ProjectOnPlane(goal.rotation.Forward(), hit.normal), hit.normal);

    bool plantable = groundWeight > 0.5f && _replantEnabled;
    if (plantable && !foot.planted && !foot.stepping && foot.plantWeight < 0.01f && !otherSteps) {
        if (_needsInitialPlant) {
            foot.planted = true;
            foot.plantPosition = ground;
            foot.plantRotation = rotation;
        } else {
            foot.BeginStep(ground, rotation);
        }
    }
    if (foot.planted && !foot.stepping) {
        Vector3 drift = animated - foot.plantPosition;
        drift.y = 0;
        if (drift.Length() > 1)
            foot.plantPosition = ground; // the body was put elsewhere
        else if (drift.Length() > footReleaseDistance && !otherSteps)
            foot.BeginStep(foot.plantPosition, foot.plantRotation);
    }
    if (foot.stepping) return Step(foot, goal, ground, rotation, landed);

    foot.planted = foot.planted && plantable;
    if (foot.planted) {
        foot.plantWeight = 1;
        foot.plantPosition.y = ground.y;
        foot.plantRotation = rotation;
    } else {
        foot.plantWeight = fadedPlant;
    }
    goal.positionWeight = goal.rotationWeight = Max(foot.weight, foot.plantWeight);
    goal.position = Lerp(ground, foot.plantPosition, foot.plantWeight);
    goal.rotation = Slerp(rotation, foot.plantRotation, foot.plantWeight);
}

void PlayerFootIK::Step(Foot& foot, LimbGoal& goal, Vector3 ground, Quaternion rotation,
                        Event<Vector3>& landed) {
    foot.plantWeight = 1;
    foot.stepTime = Min(foot.stepTime + Time::Delta() / replantDuration, 1);
    float way = replantCurve.Evaluate(foot.stepTime);
    goal.positionWeight = goal.rotationWeight = 1;
    goal.position = Lerp(foot.stepFrom, ground, way);
    goal.position.y = ground.y + stepHeightCurve.Evaluate(foot.stepTime) * stepHeight;
    goal.rotation = Slerp(foot.stepFromRotation, rotation, way);
    if (foot.stepTime < 1) return;
    foot.stepping = false;
    foot.planted = true;
    foot.plantPosition = ground;
    foot.plantRotation = rotation;
    landed.Raise(ground);
}
