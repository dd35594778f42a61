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

void PlayerFootIK::Foot::BeginStep(Placement from) {
    stepping = true;
    planted = false;
    stepTime = 0;
    stepFrom = from;
}

void PlayerFootIK::OnAnimatorIK() {
    LimbGoal &left = _animator->leftFoot, &right = _animator->rightFoot;
    float share = Approach(ladderFootBlendSpeed, Time::Delta());
    bool hasTargets = _left.hasTarget || _right.hasTarget;
    FollowTarget(_left, left, share);
    FollowTarget(_right, right, share);
    if (hasTargets || !_groundIKEnabled) return;

    FollowGround(_left, left, _right.stepping, LeftFootReplanted);
    FollowGround(_right, right, _left.stepping, RightFootReplanted);
    if (_left.planted && _right.planted) _needsInitialPlant = false;
}

// Without a target the weight fades invisibly, and the next target starts from there.
void PlayerFootIK::FollowTarget(Foot& foot, LimbGoal& goal, float share) const {
    foot.targetWeight = Lerp(foot.targetWeight, foot.hasTarget ? 1 : 0, share);
    if (!_left.hasTarget && !_right.hasTarget) return;
    goal.positionWeight = goal.rotationWeight = Min(foot.targetWeight, _ladderMaxWeight);
    if (goal.positionWeight > 0.01f)
        goal.position = foot.target.position, goal.rotation = foot.target.rotation;
}

// Ignores ground that the foot would have to climb.
std::optional<PlayerFootIK::Placement> PlayerFootIK::FindGround(const LimbGoal& goal) const {
    RaycastHit hit;
    Vector3 up = Vector3::Up(),
            from{goal.position.x, transform.Position().y + highestGround, goal.position.z};
    if (!Physics::Raycast(from, -up, hit, raycastDistance + highestGround, GroundLayers(),
                          Physics::Triggers::Ignore))
        return {};
    Vector3 ahead = ProjectOnPlane(goal.rotation.Forward(), hit.normal);
    return Placement{hit.point + up * footOffset,
                     _positionOnly ? goal.rotation : Quaternion::LookRotation(ahead, hit.normal)};
}

void PlayerFootIK::FollowGround(Foot& foot, LimbGoal& goal, bool otherSteps, Event<Vector3>& landed) {
    float ease = Clamp01(Time::Delta() * ikSmoothing), fading = Time::Delta() / replantDuration;
    std::optional<Placement> ground = FindGround(goal);
    if (!ground) {
        foot.planted = false;
        foot.plantWeight = MoveTowards(foot.plantWeight, 0, fading);
        foot.weight = Lerp(foot.weight, 0, ease);
        goal.positionWeight = goal.rotationWeight = foot.weight;
        return;
    }
    float threshold = _replantEnabled ? groundThreshold : walkingThreshold;
    float groundWeight = 1 - Clamp01(Max(0, goal.position.y - ground->position.y) / threshold);
    foot.weight = Lerp(foot.weight, groundWeight, ease);

    bool mayStand = groundWeight > 0.5f && _replantEnabled;
    PlantOrStep(foot, goal.position, *ground, mayStand, otherSteps);
    if (foot.stepping) return Step(foot, goal, *ground, landed);

    foot.planted = foot.planted && mayStand;
    if (foot.planted) {
        foot.plantWeight = 1;
        foot.plant.position.y = ground->position.y;
        foot.plant.rotation = ground->rotation;
    } else {
        foot.plantWeight = MoveTowards(foot.plantWeight, 0, fading);
    }
    goal.positionWeight = goal.rotationWeight = Max(foot.weight, foot.plantWeight);
    goal.position = Lerp(ground->position, foot.plant.position, foot.plantWeight);
    goal.rotation = Slerp(ground->rotation, foot.plant.rotation, foot.plantWeight);
}

// If the animation moves the foot too far from where it is planted, it takes a step.
void PlayerFootIK::PlantOrStep(Foot& foot, Vector3 animated, Placement ground, bool mayStand,
                               bool otherSteps) {
    if (foot.stepping) return;
    if (foot.planted) {
        Vector3 drift = animated - foot.plant.position;
        drift.y = 0;
        if (drift.Length() > 1)
            foot.plant.position = ground.position; // the body was teleported
        else if (drift.Length() > footReleaseDistance && !otherSteps)
            foot.BeginStep(foot.plant);
    } else if (mayStand && foot.plantWeight < 0.01f && !otherSteps) {
        if (_needsInitialPlant)
            foot.planted = true, foot.plant = ground;
        else
            foot.BeginStep(ground);
    }
}

void PlayerFootIK::Step(Foot& foot, LimbGoal& goal, Placement ground, Event<Vector3>& landed) {
    foot.plantWeight = 1;
    foot.stepTime = Min(foot.stepTime + Time::Delta() / replantDuration, 1);
    float way = replantCurve.Evaluate(foot.stepTime);
    goal.positionWeight = goal.rotationWeight = 1;
    goal.position = Lerp(foot.stepFrom.position, ground.position, way);
    goal.position.y = ground.position.y + stepHeightCurve.Evaluate(foot.stepTime) * stepHeight;
    goal.rotation = Slerp(foot.stepFrom.rotation, ground.rotation, way);
    if (foot.stepTime < 1) return;
    foot.stepping = false;
    foot.planted = true;
    foot.plant = ground;
    landed.Raise(ground.position);
}
