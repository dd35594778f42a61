// Adjusts the animated pose: first the body turns towards what it looks at, then hands and feet reach their
// goals.
#include "engine/animation/Animator.h"
#include "engine/animation/Limb.h"
#include "engine/objects/GameObject.h"

static constexpr float EyeReach = 5; // degrees

void Animator::BeginGoals() {
    auto begin = [&](LimbGoal& goal, HumanBone bone) {
        goal = {};
        if (Transform* end = Bone(bone)) goal.position = end->Position(), goal.rotation = end->Rotation();
    };
    begin(leftFoot, HumanBone::LeftFoot), begin(rightFoot, HumanBone::RightFoot);
    begin(leftHand, HumanBone::LeftHand), begin(rightHand, HumanBone::RightHand);
    look = {};
}

void Animator::SolveGoals() {
    SolveLook();
    using enum HumanBone;
    SolveLimb(leftFoot, LeftUpperLeg, LeftLowerLeg, LeftFoot, 1);
    SolveLimb(rightFoot, RightUpperLeg, RightLowerLeg, RightFoot, 1);
    SolveLimb(leftHand, LeftUpperArm, LeftLowerArm, LeftHand, -1);
    SolveLimb(rightHand, RightUpperArm, RightLowerArm, RightHand, -1);
}

// `hinge`: which way round the body's x axis the lower bone turns when the limb bends.
void Animator::SolveLimb(const LimbGoal& goal, HumanBone upperBone, HumanBone lowerBone, HumanBone endBone,
                         float hinge) {
    if (goal.positionWeight <= 0 && goal.rotationWeight <= 0) return;
    Transform *upper = Bone(upperBone), *lower = Bone(lowerBone), *end = Bone(endBone);
    if (!upper || !lower || !end) return;

    Quaternion rotation = Slerp(end->Rotation(), goal.rotation, goal.rotationWeight);
    if (goal.positionWeight > 0) {
        Vector3 axis = upper->Rotation() * (_bones[size_t(upperBone)]->turn.Inverse() * Vector3(hinge, 0, 0));
        Vector3 position = Lerp(end->Position(), goal.position, goal.positionWeight);
        LimbBend bend = BendLimb(upper->Position(), lower->Position(), end->Position(), axis, position);
        Quaternion lowerRotation = bend.lower * lower->Rotation();
        upper->SetRotation(bend.upper * upper->Rotation());
        lower->SetRotation(lowerRotation);
    }
    // A forearm follows half of the hand's twist, as real ones do. A shin doesn't.
    if (hinge < 0) {
        Quaternion rest = _bones[size_t(lowerBone)]->turn.Inverse() * _bones[size_t(endBone)]->turn;
        Quaternion bent = lower->Rotation().Inverse() * rotation * rest.Inverse();
        Vector3 line = end->LocalPosition().Normalized();
        float along = Dot({bent.x, bent.y, bent.z}, line);
        Quaternion twist = Quaternion(line.x * along, line.y * along, line.z * along, bent.w).Normalized();
        lower->SetRotation(lower->Rotation() * Slerp({}, twist, 0.5f));
    }
    end->SetRotation(rotation);
    for (HumanBone bone : {upperBone, lowerBone, endBone}) KeepShown(bone);
}

// A transition starts from there, so that limbs don't jump when they are let go.
void Animator::KeepShown(HumanBone bone) {
    const Part* part = _bones[size_t(bone)];
    for (size_t i = 0; i < _parts.size(); ++i)
        if (_parts[i] == part)
            _shown[i] = part->parent * part->object->transform.LocalRotation() * part->turn.Inverse();
}

void Animator::SolveLook() {
    if (look.weight <= 0) return;
    using enum HumanBone;
    TurnTowardsLook({Spine, Chest, UpperChest}, look.body);
    TurnTowardsLook({Neck, Head}, look.head);
    TurnTowardsLook({LeftEye}, look.eyes);
    TurnTowardsLook({RightEye}, look.eyes);
}

// Turns these bones, each on top of the ones before it, by a share of the last one's error in direction. They
// only turn up, down and sideways, so that the head never tilts.
void Animator::TurnTowardsLook(std::initializer_list<HumanBone> bones, float share) {
    auto count = std::count_if(bones.begin(), bones.end(), [&](HumanBone bone) { return Bone(bone); });
    HumanBone aiming = bones.size() == 1 ? *bones.begin() : HumanBone::Head;
    Transform* eye = Bone(aiming);
    if (count == 0 || !eye || share <= 0) return;

    Quaternion body = transform.Rotation();
    Vector3 facing = body.Inverse() * (eye->Rotation() * (_bones[size_t(aiming)]->turn.Inverse().Forward()));
    Vector3 goal = body.Inverse() * (look.position - eye->Position());
    float farthest = 180 * (1 - Clamp01(look.clamp));
    goal = RotateTowards(Vector3::Forward(), goal.Normalized(), farthest * DegToRad, 0);

    float pitch = -Asin(facing.y) * RadToDeg, pitchWay = -Asin(goal.y) * RadToDeg - pitch;
    float yaw = Atan2(facing.x, facing.z) * RadToDeg;
    float yawWay = DeltaAngle(yaw, Atan2(goal.x, goal.z) * RadToDeg);
    auto at = [&](float way) { return Quaternion::Euler(pitch + pitchWay * way, yaw + yawWay * way, 0); };
    share *= Clamp01(look.weight) / float(count);
    int done = 0;
    for (HumanBone bone : bones) {
        Transform* turned = Bone(bone);
        if (!turned) continue;
        Quaternion turn = at(share * float(done + 1)) * at(share * float(done)).Inverse();
        if (aiming != HumanBone::Head) turn = RotateTowards({}, turn, EyeReach);
        turned->SetRotation(body * turn * body.Inverse() * turned->Rotation());
        ++done;
    }
}
