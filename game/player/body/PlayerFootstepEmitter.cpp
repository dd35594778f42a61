/*
 * Turns foot contacts into impact effects and footprints, along two separate paths. Steps arrive
 * as events from the walk and run animations, from feet replanted while standing and from ladder
 * limbs; each must pass an interval check for its foot and is then queued as a downward impact.
 * Prints use no events: LateUpdate compares the speed of each sole with that of the body, and
 * stamps a print when a lifted sole becomes slow and low enough. So a step can sound without
 * leaving a print, and the other way round.
 */
#include "game/player/body/PlayerFootstepEmitter.h"

#include "engine/animation/Animator.h"
#include "engine/effects/ImpactEffects.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "game/effects/FootprintSystem.h"
#include "game/player/Player.h"
#include "game/player/body/PlayerCharacterModel.h"
#include "game/player/body/PlayerFootIK.h"
#include "game/player/body/PlayerLadderLimbs.h"
#include "game/player/motor/GroundLayers.h"
#include "game/player/ragdoll/NetworkRagdollSync.h"

COMPONENT_CLASS(PlayerFootstepEmitter) {
    FIELDS(minIntervalBetweenSteps, runVelocity, walkVelocity, ladderVelocity, stationaryVelocity,
           runSpeedThreshold, ladderMaterial);
    OPERATION(OnAnimEventLeftFoot);
    OPERATION(OnAnimEventRightFoot);
}

namespace {
constexpr float RayUp = 0.2f, RayDown = 1;

// A foot is down when it is slower than the body, and lifted when it is clearly faster.
constexpr float PlantSpeedRatio = 1, LiftSpeedRatio = 1.5f, MinReferenceSpeed = 0.5f;
constexpr float MaxPlantedToeHeight = 0.05f;
constexpr float TeleportDistance = 1;
constexpr float MinPrintSpacing = 0.2f;
constexpr float SoleCentreForward = 0.045f, MaxSoleAboveGround = 0.06f;

}

void PlayerFootstepEmitter::Awake() {
    _animator = gameObject.Get<Animator>();
    _model = gameObject.Get<PlayerCharacterModel>();
    _ragdoll = gameObject.GetInParents<NetworkRagdollSync>(true);
}

void PlayerFootstepEmitter::OnEnable() {
    if (auto* feet = gameObject.Get<PlayerFootIK>()) {
        feet->LeftFootReplanted.Add(this, [this](Vector3) { Step(_left, stationaryVelocity); });
        feet->RightFootReplanted.Add(this, [this](Vector3) { Step(_right, stationaryVelocity); });
    }
    if (auto* limbs = gameObject.Get<PlayerLadderLimbs>()) {
        limbs->LeftLadderFootStepped.Add(this, [this] { StepOnRung(_left); });
        limbs->RightLadderFootStepped.Add(this, [this] { StepOnRung(_right); });
    }
}

void PlayerFootstepEmitter::OnDisable() {
    if (auto* feet = gameObject.Get<PlayerFootIK>()) {
        feet->LeftFootReplanted.Remove(this);
        feet->RightFootReplanted.Remove(this);
    }
    if (auto* limbs = gameObject.Get<PlayerLadderLimbs>()) {
        limbs->LeftLadderFootStepped.Remove(this);
        limbs->RightLadderFootStepped.Remove(this);
    }
}

// Players who are out of their body still hear their own steps.
bool PlayerFootstepEmitter::BodyIsLimp() const {
    // Without a ragdoll component, a body never counts as limp. The exception holds only where
    // this peer owns the body, so for other peers the same body stays limp and silent.
    return _ragdoll && _ragdoll->IsRagdolled() &&
           !(_ragdoll->IsOwner() && _ragdoll->gameObject.Get<Player>()->IsOutOfBody());
}

// Steps

float PlayerFootstepEmitter::CurrentLocomotionVelocity() const {
    return _animator->GetFloat("Speed") >= runSpeedThreshold ? runVelocity : walkVelocity;
}

// Each foot has its own clock, so left and right may land together, but one foot reported twice
// within 0.18 s sounds once. As lastStep starts at -10, a first step at time 0 is due.
bool PlayerFootstepEmitter::IsDue(Foot& foot) const {
    return ImpactEffects::IsRunning() && _animator->Bone(foot.ankle) &&
           Time::Now() - foot.lastStep >= double(minIntervalBetweenSteps);
}

void PlayerFootstepEmitter::Step(Foot& foot, float speed) {
    if (!IsDue(foot) || BodyIsLimp()) return;
    RaycastHit ground;
    Vector3 ankle = _animator->Bone(foot.ankle)->Position();
    // The ray starts 0.2 m above the ankle, so a foot slightly below the surface still finds it,
    // and ends 1 m below the ankle. A miss returns before lastStep is set and doesn't use up the
    // interval.
    if (!Physics::Raycast(ankle + Vector3(0, RayUp, 0), {0, -1, 0}, ground, RayUp + RayDown, GroundLayers(),
                          Physics::Triggers::Ignore))
        return;
    foot.lastStep = Time::Now();
    ImpactEffects::Queue({.collider = ground.collider,
                          .point = ground.point,
                          .normal = ground.normal,
                          .velocity = {0, -speed, 0},
                          .striker = foot.striker});
}

void PlayerFootstepEmitter::StepOnRung(Foot& foot) {
    if (!ladderMaterial || !IsDue(foot)) return;
    foot.lastStep = Time::Now();
    // No ray is cast here: the impact sits at the ankle and names its surface itself, so without
    // ladderMaterial there is nothing to queue.
    ImpactEffects::Queue({.point = _animator->Bone(foot.ankle)->Position(),
                          .normal = {0, 1, 0},
                          .velocity = {0, -ladderVelocity, 0},
                          .striker = foot.striker,
                          .surface = ladderMaterial});
}

// Prints

bool PlayerFootstepEmitter::CanLeavePrints() const {
    Stance stance = _model->CurrentStance();
    return (stance == Stance::Stand || stance == Stance::Crouch) && _animator->GetBool("Grounded") &&
           !BodyIsLimp();
}

void PlayerFootstepEmitter::ResetPrints() {
    // Feet that count as planted must lift before they can print, so nothing is stamped merely
    // because tracking resumes. lastPrint is kept and still bars a second print on the same spot.
    for (Foot* foot : {&_left, &_right}) foot->before.reset(), foot->isPlanted = true;
    _rootBefore.reset();
}

void PlayerFootstepEmitter::LateUpdate() {
    float deltaTime = Time::Delta();
    if (!FootprintSystem::Instance() || deltaTime <= 0) return;
    if (!CanLeavePrints()) return ResetPrints();
    Vector3 root = transform.Position().Flat();
    float move = _rootBefore ? Distance(root, *_rootBefore) : 0;
    if (move > TeleportDistance) return ResetPrints();
    _rootBefore = root;
    // Without the lower limit, a standing body's reference would be 0, and the slightest sway of a
    // foot would count as lifting it.
    float reference = Max(move / deltaTime, MinReferenceSpeed);
    TrackSole(_left, reference);
    TrackSole(_right, reference);
}

void PlayerFootstepEmitter::TrackSole(Foot& foot, float reference) {
    const Transform *ankle = _animator->Bone(foot.ankle), *toes = _animator->Bone(foot.toes);
    if (!ankle || !toes) return;
    Vector3 middle = (ankle->Position() + toes->Position()).Flat() * 0.5f;
    std::optional<Vector3> before = std::exchange(foot.before, middle);
    if (!before) return;
    float speed = Distance(middle, *before) / Time::Delta();
    float toeHeight = toes->Position().y;
    if (foot.isPlanted) {
        // The gap between the two ratios keeps a sole from flickering between states. With the
        // body at 2 m/s, a planted sole lifts above 3 m/s and lands again at 2 m/s or less; for a
        // standing body, the limits are 0.75 and 0.5 m/s.
        foot.isPlanted = speed <= LiftSpeedRatio * reference;
        return;
    }
    if (speed > PlantSpeedRatio * reference || toeHeight - transform.Position().y > MaxPlantedToeHeight)
        return;
    // Set before the checks below, so a landing that is too close to the last print or finds no
    // ground is used up until the foot lifts again.
    foot.isPlanted = true;
    Vector3 facing = (toes->Position() - ankle->Position()).Flat().Normalized();
    Vector3 centre = ankle->Position().Flat() + facing * SoleCentreForward;
    if (foot.lastPrint && Distance(*foot.lastPrint, centre) < MinPrintSpacing) return;
    RaycastHit ground;
    // The centre is flat, so the toes' height is added back. Starting 0.2 m above the toes, the
    // 0.26 m ray finds ground at most 0.06 m below them.
    if (!Physics::Raycast(centre + Vector3(0, toeHeight + RayUp, 0), {0, -1, 0}, ground,
                          RayUp + MaxSoleAboveGround, GroundLayers(), Physics::Triggers::Ignore))
        return;
    foot.lastPrint = centre;
    FootprintSystem::Instance()->Stamp(ground, facing);
}
