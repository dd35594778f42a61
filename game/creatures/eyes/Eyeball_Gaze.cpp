/*
 * Decides each frame where an eye looks and how its skin moves. Update first blends the shapes,
 * then turns the eye towards a player it has picked or, without one, along a wandering glance. The
 * target is searched for only at intervals but followed every frame, and it also drives the iris.
 * Both kinds of gaze are measured from _outward, which keeps them within a cone around it.
 */
#include "engine/math/Noise.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Time.h"
#include "engine/physics/Physics.h"
#include "engine/render/SkinnedMeshRenderer.h"
#include "game/creatures/eyes/Eyeball.h"
#include "game/day/GamePause.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"

Quaternion Eyeball::Facing(Vector3 direction) {
    // Looking along the up vector would leave the roll undefined, so directions within about 8
    // degrees of vertical use another one.
    return Quaternion::LookRotation(direction, Abs(direction.y) > 0.99f ? Vector3::Forward() : Vector3::Up());
}

void Eyeball::Update() {
    BlendShapes(Time::Delta());
    if (!trackViewer || _retracting || !eye) return;
    // Dropping the target behind nearly closed lids also sends the iris back to its idle shape
    // from the next frame.
    if (_lidsOpen < trackFromLidOpen) {
        _target = nullptr;
        return;
    }
    if (Time::Now() >= _nextRetarget) {
        _nextRetarget = Time::Now() + double(retargetInterval);
        _target = FindTarget();
    }
    LookAt(_target ? WatchDirection() : SearchDirection(), _target ? lookSpeed : searchLookSpeed);
}

void Eyeball::LookAt(Vector3 direction, float speed) {
    auto turn = [](Transform& part, Vector3 towards, float rate) {
        part.SetRotation(Slerp(part.Rotation(), Facing(towards), Approach(rate, Time::Delta())));
    };
    turn(eye->transform, direction, speed);
    // The goal is blended from _outward, not from the current rotation: with rootFollow at 0.25
    // the root settles a quarter of the way towards the gaze and goes no further.
    if (rootFollow > 0) turn(transform, Slerp(_outward, direction, rootFollow), rootLookSpeed);
}

// Somebody

Vector3 Eyeball::HeadOf(const Player& player) const {
    return player.WorldPosition() + Vector3(0, targetHeightOffset, 0);
}

bool Eyeball::IsHidden(Vector3 place, const Player& player) const {
    return Physics::Linecast(place, HeadOf(player), Layers::Mask(sightBlockers), Physics::Triggers::Ignore);
}

// By a player it could watch
bool Eyeball::IsSeen(Vector3 centre, float radius, Vector3 outward, Vector3 head) const {
    // Five points on the unit sphere (0.6² + 0.8² = 1), the outer four about 37 degrees off the
    // middle. They are turned to face the head; one may be hidden, but the second ends the test.
    static constexpr std::array<Vector3, 5> Front{
        {{0, 0, 1}, {0.6f, 0, 0.8f}, {-0.6f, 0, 0.8f}, {0, 0.6f, 0.8f}, {0, -0.6f, 0.8f}}};
    static const uint32_t pieces = Layers::Mask({"Debris"});
    Vector3 way = head - centre;
    if (way.Length() > seeDistance || Angle(outward, way) > maxLookAngle) return false;
    int hidden = 0;
    return std::ranges::none_of(Front, [&](Vector3 part) {
        hidden += Physics::Linecast(centre + Facing(way) * part * radius, head,
                                    Layers::Mask(sightBlockers) | pieces, Physics::Triggers::Ignore);
        return hidden > 1;
    });
}

Player* Eyeball::FindTarget() const {
    Vector3 from = (sightOrigin ? *sightOrigin : *eye).transform.Position();
    float nearest = seeDistance;
    Player* found = nullptr;
    for (Player* player : GameManager::GetAllPlayerCharacters()) {
        Vector3 head = HeadOf(*player), way = head - eye->transform.Position();
        if (player->IsAsleep() || way.Length() > nearest || Angle(_outward, way) > maxLookAngle) continue;
        if (requireLineOfSight && IsHidden(from, *player)) continue;
        // Narrows the search for the players that follow: after one at 6 units, another counts
        // only at 6 or less. The line of sight is tested last, so that players already ruled out
        // need no cast.
        nearest = way.Length();
        found = player;
    }
    return found;
}

// As far round as it can turn
Vector3 Eyeball::WatchDirection() const {
    // The target may have moved out of range since the last search; the gaze then stops at
    // maxLookAngle instead of following it round.
    Vector3 way = HeadOf(*_target) - eye->transform.Position();
    return way.SqrLength() > 1e-4f ? RotateTowards(_outward, way.Normalized(), maxLookAngle * DegToRad, 0)
                                   : _outward;
}

// Nobody

// All peers see it glance the same way at the same time.
Vector3 Eyeball::SearchDirection() const {
    if (searchCone <= 0) return _outward;
    // Stays the same for a whole interval: at time 7 with interval 2 and seed 0.5 it is 4, which
    // hashes 9 and 10 below. The next glance hashes 11 and 12, so no number is shared.
    float glance =
        float(std::floor(GameTime::Now() / double(Max(searchInterval, 0.05f)) + double(_noiseSeed)));
    float widest = 2 * maxLookAngle * searchCone;
    return Quaternion::AngleAxis((Hash(2 * glance + 1) - 0.5f) * widest, _up) *
           (Quaternion::AngleAxis((Hash(2 * glance + 2) - 0.5f) * widest, _right) * _outward);
}

// Its own life

void Eyeball::BlendShapes(float delta) {
    if (!eyeMesh) return;
    float share = Approach(blendResponse, delta);
    if (shiftShapeIndex >= 0) {
        float noise = Clamp01(GradientNoise(_noiseSeed, float(Time::Now()) * shiftSpeed));
        _shift = Lerp(_shift, Lerp(shiftRange.x, shiftRange.y, noise), share);
        eyeMesh->SetShape(shiftShapeIndex, _shift);
    }
    if (irisShapeIndex >= 0) {
        float goal = irisIdle;
        // Update leaves _target set while the eye retracts, so that has to be tested here as well.
        if (_target && !_retracting) {
            float distance = Distance(eye->transform.Position(), HeadOf(*_target));
            float near = Clamp01(InverseLerp(irisDistanceRange.x, irisDistanceRange.y, distance));
            goal = Lerp(irisSeen.x, irisSeen.y, near);
        }
        _iris = Lerp(_iris, goal, share);
        eyeMesh->SetShape(irisShapeIndex, _iris);
    }
}
