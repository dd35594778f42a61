/*
 * Moves hands and feet from rung to rung and passes their places to the hand and foot IK. Climb
 * finds the ladder, estimates the climbing speed, advances the steps under way and lets resting
 * limbs begin new ones; SetTargets then turns the limbs' state into targets. A resting limb
 * remembers only a height, so its place follows the ladder's middle and normal as found in this
 * frame. Climb must also be called after the body has left the ladder, because the first call that
 * finds none is what resets the limbs.
 */
#include "game/player/body/PlayerLadderLimbs.h"

#include "engine/math/Curve.h"
#include "engine/objects/GameObject.h"
#include "game/player/body/PlayerFootIK.h"
#include "game/player/body/PlayerHandIK.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/motor/Ladder.h"
#include "game/player/motor/PlayerLadder.h"

COMPONENT_CLASS(PlayerLadderLimbs) {
    FIELDS(ladderRungSpacing, ladderRungVerticalOffset, ladderFootHeight, ladderHandHeight, ladderFootStagger,
           ladderHandStagger, ladderFootSpacing, ladderHandSpacing, ladderSurfaceOffset,
           ladderFootRotationOffset, ladderLeftHandRotationOffset, ladderRightHandRotationOffset,
           ladderStepThreshold, ladderStepDuration, ladderFootStepPull, ladderHandStepPull,
           ladderIKBlendInSpeed, ladderDetectRayDistance, ladderDetectHandRayHeight);
    type.Requires<PlayerFootIK>();
    type.Requires<PlayerHandIK>();
}

void PlayerLadderLimbs::Awake() {
    _footIK = gameObject.Get<PlayerFootIK>();
    _handIK = gameObject.Get<PlayerHandIK>();
}

void PlayerLadderLimbs::SetLadder(PlayerLadder* ladder) { _ladder = ladder; }
void PlayerLadderLimbs::SetItemHolder(PlayerItemHolder* holder) { _itemHolder = holder; }

bool PlayerLadderLimbs::Climb(bool inLadderStance, const Transform& motor, float deltaTime) {
    if (!FindLadder(inLadderStance, motor)) {
        if (_wasOnLadder) Leave();
        return false;
    }
    if (!_wasOnLadder) {
        _blendWeight = _climbSpeed = 0;
        _leftFoot.Reset();
        _rightFoot.Reset();
        _footIK->SetGroundIKEnabled(false);
        _footIK->SetReplantEnabled(false);
    }
    // On the first frame, _lastHeight may date from an earlier climb, and the difference would
    // pass for a huge speed.
    if (_wasOnLadder && deltaTime > 0)
        _climbSpeed = Lerp(_climbSpeed, (_base.y - _lastHeight) / deltaTime, Approach(20, deltaTime));
    _lastHeight = _base.y;
    _wasOnLadder = true;
    _blendWeight = Lerp(_blendWeight, 1, Approach(ladderIKBlendInSpeed, deltaTime));
    _footIK->SetLadderMaxWeight(_blendWeight);

    Pair feet = Feet();
    if (Advance(feet, _leftFoot, deltaTime)) LeftLadderFootStepped.Raise();
    if (Advance(feet, _rightFoot, deltaTime)) RightLadderFootStepped.Raise();
    // Runs after both feet have advanced, so when one foot lands, the other can set off in the
    // same frame.
    StepOne(feet);
    MoveHands(deltaTime);
    SetTargets();
    return true;
}

void PlayerLadderLimbs::Leave() {
    _wasOnLadder = false;
    _footIK->ClearFootTargets();
    _footIK->SetLadderMaxWeight(1);
    // This cap applies to whatever the hands hold, so a climb that ended half blended in would
    // otherwise weaken later grips on items.
    _handIK->SetMaxWeight(1);
    OpenHands();
    _leftHand.Reset();
    _rightHand.Reset();
    _heldItem[0] = _heldItem[1] = false;
}

// Finds the ladder. A body in the climbing stance is on one even if no ray hits it.
bool PlayerLadderLimbs::FindLadder(bool inLadderStance, const Transform& motor) {
    const Ladder* ladder = nullptr;
    Vector3 up = Vector3::Up(), position = motor.Position();
    if (_ladder) {
        // Where the motor is known, its answer is final: neither the stance nor a ray is
        // consulted.
        if (!_ladder->IsOnLadder()) return false;
        ladder = _ladder->CurrentLadder();
        _normal = _ladder->LadderNormal();
        _isAtHandHeight = _ladder->LadderAtHandHeight();
    } else if (inLadderStance) {
        Vector3 ahead = motor.Forward();
        // A miss keeps the ladder found before, so the limbs don't jump to the fallback below. It
        // is forgotten once the stance ends.
        if (Ladder* found = Ladder::Find(position + up * 0.5f, ahead, ladderDetectRayDistance))
            _remoteLadder = found;
        ladder = _remoteLadder.Get();
        // Until a ladder is found, the limbs climb an imagined one at the body's own position,
        // with rungs at hand height.
        _normal = ladder ? ladder->FaceNormal() : -ahead;
        _isAtHandHeight = !ladder || Ladder::Find(position + up * ladderDetectHandRayHeight, ahead,
                                                  ladderDetectRayDistance);
    } else {
        _remoteLadder = nullptr;
        return false;
    }
    _base = ladder ? ladder->transform.Position() : position;
    _base.y = position.y;
    return true;
}

// Steps

float PlayerLadderLimbs::SnapToRung(float height) const {
    // A height of 1.3 gives Round(2.6) = 3, and so the rung at 1.54.
    return ladderRungSpacing * Round(height / ladderRungSpacing) + ladderRungVerticalOffset;
}

// Where the body will be at the end of a step, as its limbs would otherwise always lag behind.
float PlayerLadderLimbs::IdealHeight(const Pair& pair, const Limb& limb) const {
    // With the body at 2 m and climbing at 1 m/s, the left foot's ideal is 2 + 0.2 + 0.15 + 0.15 =
    // 2.5 and the right one's 2.2, which snap to the rungs at 2.54 and 2.04.
    return _base.y + _climbSpeed * ladderStepDuration + pair.height +
           (limb.isLeft ? pair.stagger : -pair.stagger);
}

Vector3 PlayerLadderLimbs::PlaceOn(const Pair& pair, const Limb& limb, float rung) const {
    Vector3 left = Cross(Vector3::Up(), _normal).Normalized(); // from the climber's point of view
    Vector3 offset = _normal * ladderSurfaceOffset + left * (limb.isLeft ? pair.spacing : -pair.spacing);
    return Vector3(_base.x, rung, _base.z) + offset;
}

Vector3 PlayerLadderLimbs::PlaceOf(const Pair& pair, const Limb& limb) const {
    if (!limb.stepping) return PlaceOn(pair, limb, limb.rung);
    static const Curve along = Curve::EaseInOut({0, 0}, {1, 1}), lift{{{0, 0}, {0.5f, 1}, {1, 0}}};
    // Halfway from 2.04 to 2.54, a foot is at 2.29 and pulled 0.06 m away from the ladder. The
    // start stays fixed, while the end is worked out anew on each call.
    return Lerp(limb.from, PlaceOn(pair, limb, limb.nextRung), along.Evaluate(limb.stepTime)) +
           _normal * (lift.Evaluate(limb.stepTime) * pair.pull);
}

// Returns true when a step ends.
bool PlayerLadderLimbs::Advance(const Pair& pair, Limb& limb, float deltaTime) {
    if (!limb.seeded) {
        limb.seeded = true;
        // A new limb is put on its nearest rung at once, without a step or an event.
        limb.rung = limb.nextRung = SnapToRung(IdealHeight(pair, limb));
    }
    limb.cooldown = Max(limb.cooldown - deltaTime, 0);
    if (!limb.stepping) return false;
    limb.stepTime += deltaTime / ladderStepDuration;
    if (limb.stepTime < 1) return false;
    limb.stepping = false;
    limb.rung = limb.nextRung;
    // This pause leaves the next turn to the other limb; on a fast climb, the same one could
    // otherwise go twice in a row.
    limb.cooldown = ladderStepDuration / 4;
    return true;
}

// If both limbs of a pair are resting, moves the one farther from where it would like to be.
void PlayerLadderLimbs::StepOne(const Pair& pair) {
    if (pair.left.stepping || pair.right.stepping) return;
    Limb* next = nullptr;
    float farthest = ladderStepThreshold;
    for (Limb* limb : {&pair.left, &pair.right}) {
        float stretch = Abs(limb->rung - IdealHeight(pair, *limb));
        if (!limb->seeded || limb->cooldown > 0 || stretch <= farthest) continue;
        next = limb;
        farthest = stretch;
    }
    if (!next) return;
    float rung = SnapToRung(IdealHeight(pair, *next));
    // A height that snaps to the current rung is at most half a spacing plus the offset away from
    // it, 0.29 m by default. The default threshold lies just above that, but with a smaller one,
    // limbs would step on the spot without this check.
    if (Approximately(rung, next->rung)) return;
    next->from = PlaceOn(pair, *next, next->rung);
    next->nextRung = rung;
    next->stepping = true;
    next->stepTime = 0;
}

bool PlayerLadderLimbs::IsFree(const Limb& hand) const {
    return !_itemHolder || !_itemHolder->IsHandUsedByItem(hand.isLeft ? HoldHand::Left : HoldHand::Right);
}

void PlayerLadderLimbs::MoveHands(float deltaTime) {
    if (!_isAtHandHeight) { // only the feet reach rungs
        _leftHand.Reset();
        _rightHand.Reset();
        return;
    }
    _handIK->SetMaxWeight(_blendWeight);
    Pair hands = Hands();
    for (Limb* hand : {&_leftHand, &_rightHand}) {
        bool isFree = IsFree(*hand), heldItem = std::exchange(_heldItem[hand->isLeft], !isFree);
        if (!isFree) continue;
        // Has to be read before Advance, which seeds the hand and thereby sets the rung that the
        // step below leads to.
        bool isNew = !hand->seeded;
        Advance(hands, *hand, deltaTime);
        if (isNew && heldItem) { // the hand starts from the item that it let go of
            hand->stepping = true;
            hand->stepTime = 0;
            hand->from = hand->isLeft ? _handIK->LeftResolvedPosition() : _handIK->RightResolvedPosition();
        }
    }
    StepOne(hands);
}

// Applying the result

void PlayerLadderLimbs::SetTargets() {
    Quaternion facing = Quaternion::LookRotation(-_normal);
    Quaternion foot = facing * Quaternion::Euler(ladderFootRotationOffset);
    _footIK->SetLeftFootTarget(PlaceOf(Feet(), _leftFoot), foot);
    _footIK->SetRightFootTarget(PlaceOf(Feet(), _rightFoot), foot);
    if (!_isAtHandHeight) {
        _handIK->ReleaseLeftHand();
        _handIK->ReleaseRightHand();
        OpenHands();
        return;
    }
    for (const Limb* hand : {&_leftHand, &_rightHand})
        if (IsFree(*hand)) HoldRung(*hand);
}

// The fingers close around the rung, and open on the way to the next one.
void PlayerLadderLimbs::HoldRung(const Limb& hand) {
    Vector3 offset = hand.isLeft ? ladderLeftHandRotationOffset : ladderRightHandRotationOffset;
    Quaternion rotation = Quaternion::LookRotation(-_normal) * Quaternion::Euler(offset);
    // Hold expects the handle itself and works out the wrist from it, so the surface offset that
    // PlaceOn added is taken off again.
    Vector3 rung = PlaceOf(Hands(), hand) - _normal * ladderSurfaceOffset;
    _handIK->Hold(hand.isLeft ? HoldHand::Left : HoldHand::Right, rung, rotation);
    // Has to follow Hold, which sets a full grip for a handle of the default radius.
    if (hand.stepping) hand.isLeft ? _handIK->SetLeftGrip(0.3f) : _handIK->SetRightGrip(0.3f);
}

void PlayerLadderLimbs::OpenHands() {
    _handIK->SetLeftGrip(0);
    _handIK->SetRightGrip(0);
}

void PlayerLadderLimbs::UpdateLadderIK() {
    // Uses the state of the last Climb and advances no step, so an extra call in a frame doesn't
    // speed up the limbs.
    if (_wasOnLadder) SetTargets();
}
