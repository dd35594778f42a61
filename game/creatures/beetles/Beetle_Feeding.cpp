// How it eats: it smells a piece, walks up until the piece is right in front of its mouth, and chews. The hungrier it
// is, the further it smells.
#include "engine/base/OrderedMap.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/math/Random.h"
#include "engine/navigation/NavigationAgent.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/creatures/beetles/Beetle.h"
#include "game/pickups/PickupFlight.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/ResourcePickupManager.h"

// Which beetle claims which piece

namespace {
PeerLocal<OrderedMap<int, Ref<Beetle>>> s_claims; // by the pickups' ids

// An entry whose beetle is gone counts as free, so a claim cannot outlive its owner.
bool IsClaimedByOther(int pickupId, const Beetle& claimant) {
    const Ref<Beetle>* owner = s_claims->Find(pickupId);
    return owner && *owner && *owner != &claimant;
}

bool ClaimPickup(int pickupId, Beetle& claimant) {
    if (IsClaimedByOther(pickupId, claimant)) return false;
    (*s_claims)[pickupId] = &claimant;
    return true;
}

void ReleasePickup(int pickupId, const Beetle& claimant) {
    const Ref<Beetle>* owner = s_claims->Find(pickupId);
    // Removes the entry only if it is the claimant's own, so a late release cannot undo another
    // beetle's claim.
    if (owner && *owner == &claimant) s_claims->Erase(pickupId);
}

}

void Beetle::ReleaseTarget() {
    // Goes by the stored id rather than the pickup, so the claim is given back even when the
    // pickup no longer exists. A second call does nothing more.
    if (_targetId >= 0) ReleasePickup(_targetId, *this);
    _targetId = -1;
    _target = nullptr;
    _aiming = _parked = false;
    _aimTime = 0;
}

// It leaves that piece alone for a while.
void Beetle::RejectTarget() {
    // The id has to be saved before ReleaseTarget resets it. Only one rejected piece is
    // remembered; the next one replaces it.
    _rejectedId = _targetId;
    _rejectedUntil = Time::Now() + double(giveUpCooldown);
    ReleaseTarget();
}

// The hunt

void Beetle::UpdateFeeding(float delta) {
    if (_state == BeetleState::Eating) return Chew(delta);
    if (_state == BeetleState::Fleeing) return;
    // Two thresholds keep it from dithering. If huntAbove were 0.5 and satedBelow 0.2, a beetle at
    // 0.3 would carry on hunting but not begin.
    bool isHungry = hunger > (_state == BeetleState::Hunting ? satedBelow : huntAbove);
    if (!mouthPoint || !isHungry || Time::Now() < _noFoodUntil) return StopHunting();
    if (!HasTarget(delta) || AimAtFood(delta)) return;
    bool isUnderway = HasPath() && RemainingPathDistance() > arriveRadius;
    bool gaveUp = _aimTime > aimTimeout;
    // It carries on while there is path left, or if it has none but can plan a new one. Having
    // arrived without getting into biting position, or having aimed for too long, it gives the
    // piece up.
    if (!gaveUp && (isUnderway || (!HasPath() && TryApproach(*_target)))) return;
    RejectTarget();
}

void Beetle::StopHunting() {
    _aiming = false;
    if (_state != BeetleState::Hunting) return;
    ReleaseTarget();
    _state = BeetleState::Wandering;
    PickDestination();
}

bool Beetle::HasTarget(float delta) {
    bool isThere = _target && _target->Id >= 0 && _target->IsActive();
    if (!isThere)
        ReleaseTarget();
    else if (IsStuck())
        RejectTarget();
    // Tested afresh because both branches above clear the target. With none left, it searches once
    // per searchInterval; returning false in between leaves the state unchanged.
    if (_target) return true;
    if ((_searchTimer -= delta) > 0) return false;
    _searchTimer = searchInterval;
    if (AcquireTarget()) return true;
    StopHunting(); // otherwise it would circle where its food was
    return false;
}

bool Beetle::AcquireTarget() {
    auto* manager = ResourcePickupManager::Instance();
    if (!manager) return false;
    // At hunger 0 this is senseRadiusPeckish, at 1 senseRadiusStarving, and at 0.5 halfway
    // between.
    float radius = Lerp(senseRadiusPeckish, senseRadiusStarving, hunger);
    ResourcePickup* found = manager->ServerFindNearest(
        transform.Position(), radius, {}, [this](const ResourcePickup& pickup) { return CanEat(pickup); });
    // The claim comes last, so a piece that it cannot walk to is not blocked for other beetles.
    if (!found || !TryApproach(*found) || !ClaimPickup(found->Id, *this)) return false;
    _target = found;
    _targetId = found->Id;
    _pauseTimeRemaining = 0;
    _state = BeetleState::Hunting;
    return true;
}

bool Beetle::CanEat(const ResourcePickup& pickup) const {
    bool isRejected = pickup.Id == _rejectedId && Time::Now() < _rejectedUntil;
    return pickup.Id >= 0 && !isRejected && !IsClaimedByOther(pickup.Id, *this) &&
           Navigation::Sample(pickup.transform.Position(), reachSampleRadius, agent->areas);
}

// To where its mouth reaches the near side of the piece
bool Beetle::TryApproach(ResourcePickup& pickup) {
    Bounds food = pickup.GetWorldBounds();
    Vector3 middle = food.Center(), half = food.Extents(), away = (transform.Position() - middle).Flat();
    away = away.SqrLength() > 1e-4f ? away.Normalized() : -transform.Forward();
    // Uses the wider horizontal half of the box, whichever side it comes from. Halves of 0.1 and
    // 0.3 with a mouth reach of 0.2 give 0.5, unless minStandoff is larger.
    float standoff = Max(minStandoff, Max(half.x, half.z) + _mouthReach);
    std::optional<Vector3> place =
        Navigation::Sample(middle + away * standoff, reachSampleRadius, agent->areas);
    return place && TrySetDestination(*place);
}

// The bite

// True while it is busy with the piece in front of it
bool Beetle::AimAtFood(float delta) {
    Vector3 place = transform.Position();
    Bounds food = _target->GetWorldBounds();
    _aimPoint = food.ClosestPoint(place);
    // Inside the box the closest point is its own position, which gives no direction to face, so
    // it aims at the middle.
    if (Distance(_aimPoint, place) < 0.01f) _aimPoint = food.Center();
    float distance = (_aimPoint - place).Flat().Length(), standoff = Max(minStandoff, _mouthReach);
    _aiming = distance <= aimSlack + standoff;
    if (!_aiming) {
        _aimTime = 0;
        return false;
    }
    _aimTime += delta;
    // Positive while it is still too far from the aim point, negative when it is too close.
    _aimGap = distance - standoff;
    if (distance > 0.01f && CanBite(food)) {
        StartEating();
        return true;
    }
    // Once this turns false, UpdateFeeding sees the same expired timer and rejects the piece.
    return _aimTime <= aimTimeout;
}

bool Beetle::CanBite(const Bounds& food) const {
    // The range is measured from the mouth but the angle from the body, so it has to be both close
    // enough and facing the food.
    Vector3 mouth = mouthPoint->transform.Position(), way = (_aimPoint - transform.Position()).Flat();
    return Distance(mouth, food.ClosestPoint(mouth)) <= eatRange &&
           Angle(transform.Forward(), way) <= eatFacingAngle;
}

void Beetle::StartEating() {
    _swallowed = false;
    _state = BeetleState::Eating;
    _chewTimer = chewTime;
    _pauseTimeRemaining = 0;
    _aiming = false;
}

void Beetle::Chew(float delta) {
    _chewTimer -= delta;
    // The timer counts down. With a chewTime of 2 and swallowAt of 0.25, it swallows when 1.5
    // seconds are left, half a second in. The flag limits this to once per meal.
    if (!_swallowed && _chewTimer <= chewTime * (1 - swallowAt)) {
        _swallowed = true;
        ConsumeTarget();
    }
    if (_chewTimer > 0) return;
    ReleaseTarget();
    // Lets the next hunt search at once instead of waiting out the interval.
    _searchTimer = 0;
    BackToWandering();
}

// Somebody else may have been quicker.
void Beetle::ConsumeTarget() {
    auto* manager = ResourcePickupManager::Instance();
    // Copied first, because ReleaseTarget clears both. A negative result from the manager's Claim
    // ends the meal without lowering hunger or showing anything.
    Ref<ResourcePickup> food = _target;
    int id = _targetId;
    ReleaseTarget();
    if (!manager || !food || manager->Claim(id) < 0) return;
    hunger = Clamp01(hunger - fullnessPerMeal);
    Send<&Beetle::RpcEat>(id);
    TweenPickupToMouth(food.Get());
}

void Beetle::RpcEat(int pickupId) {
    auto* manager = ResourcePickupManager::Instance();
    // The server has already started the flight in ConsumeTarget.
    if (IsServer() || !manager) return;
    // Looked up before Untrack, while the manager can still find it by its id.
    ResourcePickup* pickup = manager->GetPickup(pickupId);
    manager->Untrack(pickupId);
    TweenPickupToMouth(pickup);
}

void Beetle::TweenPickupToMouth(ResourcePickup* pickup) {
    if (!pickup) return;
    // The flight may outlast the beetle, so the callback holds a Ref and checks it before using
    // any member.
    FlyPickup(*pickup, mouthPoint.Get(), tweenDuration, tweenArcHeight, [self = Ref(this)] {
        if (!self) return;
        if (self->eatParticles) self->eatParticles->Play();
        SoundFX::PlayAttached(self->eatSound, self->transform);
    });
}
