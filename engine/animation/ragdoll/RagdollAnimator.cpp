/*
 * Pulls a body's rigidbodies toward the animated pose and shows on the skeleton what physics made
 * of it. Before a physics step the bodies get velocities toward their targets, and after it their
 * places are recorded. Once a frame the animation is read from the bones, which are then
 * overwritten with the bodies' motion. The poses animatedPose, before and now are relative to the
 * animator's object, while target and left are in world space. The blend runs from limp at 0 to
 * fully driven at 1.
 */
#include "engine/animation/ragdoll/RagdollAnimator.h"

#include "engine/animation/ragdoll/RagdollSettings.h"
#include "engine/objects/FrameOrder.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"

COMPONENT_CLASS(RagdollAnimator) {
    FIELDS(animator, masterBlend, transitionTime, forceTargetPose);
    PRIVATE_FIELDS(profile);
    type.Requires<RagdollSettings>();
}

// The enabled ragdolls of one peer. Functions run through Each must not enable or disable a
// ragdoll, since that changes the list while it is being walked.
struct Ragdolls {
    std::vector<RagdollAnimator*> active;

    static void Each(void (RagdollAnimator::*function)());
    static void BeforeStep() { Each(&RagdollAnimator::BeforeStep); }
    static void AfterStep() { Each(&RagdollAnimator::AfterStep); }
    static void Show() {
        // Reading comes first: ShowBodies writes to the same bones, and its result would otherwise
        // be taken for animation.
        Each(&RagdollAnimator::TakeAnimation);
        Each(&RagdollAnimator::ShowBodies);
    }
};

static PeerLocal<Ragdolls> s_ragdolls;
static FrameHook s_before(FrameStep::Simulate, "Ragdolls", &Ragdolls::BeforeStep, -1);
static FrameHook s_after(FrameStep::Contacts, "Ragdolls", &Ragdolls::AfterStep, -1);
static FrameHook s_show(FrameStep::Animation, "Ragdolls", &Ragdolls::Show, 1);

void Ragdolls::Each(void (RagdollAnimator::*function)()) {
    for (RagdollAnimator* ragdoll : s_ragdolls->active)
        if (ragdoll->animator) (ragdoll->*function)();
}

namespace {
BoneProfile Blend(const BoneProfile& a, const BoneProfile& b, float t) {
    return {
        Lerp(a.positionAlpha, b.positionAlpha, t), Lerp(a.positionDampingRatio, b.positionDampingRatio, t),
        Lerp(a.rotationAlpha, b.rotationAlpha, t), Lerp(a.rotationDampingRatio, b.rotationDampingRatio, t)};
}

// The rotation as an axis times its angle in radians, the short way round.
Vector3 AsVector(Quaternion turn) {
    float degrees;
    Vector3 axis;
    turn.ToAngleAxis(degrees, axis);
    // A turn of 350 degrees becomes -10, about -0.17 radians around the same axis.
    return axis * (DeltaAngle(0, degrees) * DegToRad);
}

// The speed that a damped spring gives a body within this step. `way` leads to where the spring will pull at
// the end of the step, `speed` is how fast that place moves. Everything is taken as it will be at the end of
// the step, so that it never starts to swing by itself, however strong it is.
Vector3 Pull(Vector3 now, Vector3 way, Vector3 speed, float alpha, float damping) {
    // With alpha 0 the speed stays as it is; with alpha 1 it is exactly what covers the way in one
    // step. With alpha 0.5 and damping 1 the weights are 0.25 for the present speed, 0.25 for the
    // spring and 0.5 for the target's speed. Their sum can't be zero for alpha from 0 to 1 and
    // damping not below 0.
    float slack = 1 - alpha;
    float inertia = slack * slack, spring = alpha * alpha, damper = 2 * damping * alpha * slack;
    return (now * inertia + way * (spring / Time::FixedDelta) + speed * damper) / (inertia + spring + damper);
}
}

void RagdollAnimator::OnEnable() { s_ragdolls->active.push_back(this); }

void RagdollAnimator::OnDisable() { std::erase(s_ragdolls->active, this); }

const std::vector<RagdollBone>& RagdollAnimator::Bones() {
    // Built by the first call that finds an animator, then kept, so bindings that change later
    // aren't picked up.
    if (!_bones.empty() || !animator) return _bones;
    for (const RagdollBindings::Bone& bound : gameObject.Get<RagdollBindings>()->Bones()) {
        Transform* animated = animator->Bone(bound.bone);
        if (!animated) continue;
        RagdollBone bone{bound.bone, animated->gameObject, bound.body, bound.joint};
        // Finds a parent only among the bones already added, so the bindings must list parents
        // before their children.
        for (size_t i = 0; i < _bones.size(); ++i)
            if (bound.joint && _bones[i].body == bound.joint->connected) bone.parent = int(i);
        if (_profile) bone.from = bone.to = _profile->Of(bound.bone);
        _bones.push_back(bone);
    }
    // Fills the poses from where bones and bodies are now. Target and before must match them, or
    // the first step would see a huge speed and the first frame would glide in from an empty pose.
    TakeAnimation();
    AfterStep();
    for (RagdollBone& bone : _bones) bone.target = InWorld(bone.animatedPose), bone.before = bone.now;
    for (Component* component : gameObject.Components())
        if (auto* modifier = dynamic_cast<BoneProfileModifier*>(component))
            Peer::Current().Run("Initialize", component, [&] { modifier->Initialize(_bones); });
    return _bones;
}

// Stored poses are relative to the animator's object, so they keep up when it moves between
// physics steps. FromBody is the way back.
RagdollBone::Pose RagdollAnimator::InWorld(const RagdollBone::Pose& pose) const {
    const Transform& root = animator->transform;
    return {root.ToWorldPoint(pose.position), root.Rotation() * pose.rotation};
}

RagdollBone::Pose RagdollAnimator::FromBody(Vector3 position, Quaternion rotation) const {
    const Transform& root = animator->transform;
    return {root.ToLocalPoint(position), root.Rotation().Inverse() * rotation};
}

void RagdollAnimator::SetProfile(std::shared_ptr<AnimationProfile> profile) {
    // Before _profile changes, or bones built here would start with the new profile and have no
    // transition.
    Bones();
    for (RagdollBone& bone : _bones) {
        // Starts from the mix in force now, so that a change during a transition doesn't jump: a
        // quarter of the way from 0.4 to 0.8, the new start is 0.5.
        bone.from = Blend(bone.from, bone.to, _transition);
        bone.to = profile ? profile->Of(bone.bone) : BoneProfile();
    }
    _transition = 0;
    _profile = std::move(profile);
}

void RagdollAnimator::SnapToTargetPose() {
    Bones();
    for (RagdollBone& bone : _bones) {
        if (!bone.body) continue;
        bone.target = InWorld(bone.animatedPose);
        bone.body->Teleport(bone.target.position, bone.target.rotation);
        bone.body->SetVelocity({});
        bone.body->SetAngularVelocity({});
        // Both, so that ShowBodies doesn't glide from where the body was before.
        bone.before = bone.now = bone.animatedPose;
    }
}

// Gives the animation's pose in world space, not the body's. For a bone that isn't bound it
// returns false and leaves both outputs as they were.
bool RagdollAnimator::AnimatedPose(HumanBone number, Vector3& position, Quaternion& rotation) {
    for (const RagdollBone& bone : Bones()) {
        if (bone.bone != number) continue;
        RagdollBone::Pose pose = InWorld(bone.animatedPose);
        position = pose.position, rotation = pose.rotation;
        return true;
    }
    return false;
}

// Physics

void RagdollAnimator::BeforeStep() {
    Bones();
    std::vector<RagdollBindings::Bone>& bound = gameObject.Get<RagdollBindings>()->Bones();
    // With a transition time of 0.5 and steps of 0.02 seconds, this takes about 25 steps.
    _transition = transitionTime > 0 ? Min(_transition + Time::FixedDelta / transitionTime, 1) : 1;
    float blend = forceTargetPose ? 1 : Clamp01(masterBlend);
    for (RagdollBone& bone : _bones) {
        if (!bone.body) continue;
        Rigidbody& body = *bone.body;
        RagdollBone::Pose last = bone.target;
        bone.target = InWorld(bone.animatedPose);
        auto [position, rotation] = bone.target;
        // The target is renewed even while limp, so that the first driven step doesn't measure its
        // speed from an old place.
        if (blend <= 0) continue;
        if (body.IsKinematic()) {
            body.MoveTo(position, rotation);
            continue;
        }

        // A copy for this step, so modifiers leave the bone's own profiles alone.
        BoneProfile profile = Blend(bone.from, bone.to, _transition);
        for (Component* component : gameObject.Components())
            if (auto* modifier = dynamic_cast<BoneProfileModifier*>(component))
                Peer::Current().Run("Modify", component,
                                    [&] { modifier->Modify(profile, bone, Time::FixedDelta); });
        // After the modifiers, so that it overrules them. Pull then ignores the present speed and
        // goes all the way in one step.
        if (forceTargetPose) profile = {1, 1, 1, 1};

        // The target moves, and the body can too without a speed of its own, as objects take their children
        // along. Speeds are those of the centre of mass. Whatever jumped has none.
        Vector3 center = body.Rotation().Inverse() * (body.CenterOfMass() - body.Position());
        auto speedOf = [&](const RagdollBone::Pose& from, const RagdollBone::Pose& to) {
            return (to.position + to.rotation * center - from.position - from.rotation * center) /
                   Time::FixedDelta;
        };
        Vector3 goal = position + rotation * center;
        // Takes off what moved the body since AfterStep. If its parent carried it 0.04 m and the
        // target moved the same 0.04 m, the difference is zero and the body isn't sped up for a
        // way it has already gone.
        Vector3 speed = speedOf(last, bone.target) - speedOf(bone.left, {body.Position(), body.Rotation()});
        Vector3 spin = (AsVector(rotation * last.rotation.Inverse()) -
                        AsVector(body.Rotation() * bone.left.rotation.Inverse())) /
                       Time::FixedDelta;
        // The square of 50 m/s, which is 1 m in a step of 0.02 seconds. The spring still pulls
        // toward the goal.
        if (speed.SqrLength() > 2500) speed = spin = {};
        // The blend scales alpha, whose square is the spring's weight: at half blend, 0.8 becomes
        // 0.4 and the weight falls from 0.64 to 0.16.
        body.SetVelocity(Pull(body.Velocity(), goal - body.CenterOfMass(), speed,
                              profile.positionAlpha * blend, profile.positionDampingRatio));
        body.SetAngularVelocity(Pull(body.AngularVelocity(), AsVector(rotation * body.Rotation().Inverse()),
                                     spin, profile.rotationAlpha * blend, profile.rotationDampingRatio));
    }

    // Limp joints keep their friction, so that the bodies come to rest.
    for (const RagdollBindings::Bone& each : bound) {
        if (!each.joint) continue;
        each.joint->drive = {each.power.spring * blend, each.power.damper, each.power.maxForce};
    }
    // Not sooner: the drives above must be set at blend 0 too, or limp joints would keep their
    // last spring.
    if (blend <= 0) return;
    // Joints aim for the angle between the two targets, wherever the bodies are at the moment.
    for (const RagdollBone& bone : _bones)
        if (bone.joint && bone.parent >= 0)
            bone.joint->targetRotation =
                bone.joint->Turn(bone.target.rotation, _bones[size_t(bone.parent)].target.rotation);
}

// Keeps the last two poses for ShowBodies to glide between, and the world pose in left, by which
// BeforeStep can tell what moved the body outside physics.
void RagdollAnimator::AfterStep() {
    for (RagdollBone& bone : _bones) {
        if (!bone.body) continue;
        bone.before = bone.now;
        bone.left = {bone.body->Position(), bone.body->Rotation()};
        bone.now = FromBody(bone.left.position, bone.left.rotation);
    }
}

// What is seen

void RagdollAnimator::TakeAnimation() {
    for (RagdollBone& bone : _bones)
        if (bone.animated)
            bone.animatedPose =
                FromBody(bone.animated->transform.Position(), bone.animated->transform.Rotation());
}

// A driven body is shown where it was relative to the animator's object, which has moved on since the last
// physics step; a limp one where it lies. Bones without a body relax in a limp one.
void RagdollAnimator::ShowBodies() {
    float blend = forceTargetPose ? 1 : Clamp01(masterBlend);
    // Covers bones with bodies too, so it has to run before the loop below, which gives those
    // their final rotation.
    if (blend < 1)
        for (int number = 0; number < int(HumanBone::Count); ++number)
            if (Transform* bone = animator->Bone(HumanBone(number)))
                bone->SetLocalRotation(
                    Slerp(animator->RestOf(HumanBone(number)), bone->LocalRotation(), blend));

    // The share of a step since the last one: 0.005 seconds into a step of 0.02 shows a quarter of
    // the way from before to now. The picture is thus up to one step late.
    float way = Clamp01(float((Time::Now() - Time::Fixed()) / double(Time::FixedDelta)));
    // Turning a bone takes its children along, so this too relies on parents coming first.
    for (const RagdollBone& bone : _bones) {
        if (!bone.body || !bone.animated) continue;
        RagdollBone::Pose driven = InWorld({Lerp(bone.before.position, bone.now.position, way),
                                            Slerp(bone.before.rotation, bone.now.rotation, way)});
        const Transform& limp = bone.body->transform;
        Transform& seen = bone.animated->transform;
        seen.SetRotation(Slerp(limp.Rotation(), driven.rotation, blend));
        // Other bones get only a rotation and stay at their place on their parent, so limbs keep
        // their length even where joints give.
        if (bone.bone == HumanBone::Hips) seen.SetPosition(Lerp(limp.Position(), driven.position, blend));
    }
}
