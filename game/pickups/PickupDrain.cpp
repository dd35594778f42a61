/*
 * Pushes a piece towards the exit with forces that depend on its contacts and on how long it has
 * been stuck. RecordContact keeps the best surface normal and how long it counts; Step refreshes
 * the route, updates the stall timers and hands both to Drive. CanSettle reads the same timers, so
 * a piece with a route stays awake until it has made no progress for `giveUpAfter` seconds.
 */
#include "game/pickups/PickupDrain.h"

#include "engine/math/Quaternion.h"
#include "engine/math/Random.h"
#include "engine/math/Scalar.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/tunnel/TunnelDrainRoute.h"

namespace {
constexpr float FullTurn = 6.2831853f;
constexpr Vector3 Up{0, 1, 0};
}

bool PickupDrain::HasRoute() const { return _drainDirection.SqrLength() >= 1e-10f; }
bool PickupDrain::InContact() const { return Time::Fixed() < _contactUntil; }
bool PickupDrain::CanSettle() const {
    return !Enabled() || !HasRoute() || _noProgressFor >= _settings->giveUpAfter;
}

void PickupDrain::Step() {
    if (!Enabled()) return;
    if (!_jitterReady) DrawJitter();
    double now = Time::Fixed();
    if (now >= _nextDirectionSample) {
        _nextDirectionSample = now + _settings->directionRefresh;
        LookForRoute();
    }
    if (!HasRoute()) {
        // The stall starts afresh when a route is found again, but `_bestExitCells` is kept.
        _noProgressFor = _stallRamp = 0;
        return;
    }
    _noProgressFor += Time::FixedDelta;
    // The ramp follows the stalled share at a limited rate, so that the extra push fades after
    // progress instead of stopping at once.
    _stallRamp = MoveTowards(_stallRamp, Clamp01(_noProgressFor / _settings->giveUpAfter),
                             Time::FixedDelta / _settings->stallRampTime);

    // Pieces that touch nothing aren't pushed.
    float contact = Clamp01((float(_contactUntil - now) + Time::FixedDelta) / _settings->contactMemory);
    // Contact fades after the last touch: with a memory of 0.2 s and steps of 0.02 s, it is (0.1 +
    // 0.02) / 0.2 = 0.6 after 0.1 s.
    if (contact <= 0) return;
    float wander = Sin((float(now) + _wanderPhase) * FullTurn / _settings->wanderPeriod);
    float yaw = _yawOffset + _settings->stallWander * _stallRamp * wander;
    Drive(Quaternion::AngleAxis(yaw, Up) * _drainDirection, contact);
}

void PickupDrain::DrawJitter() {
    Random& random = Dice();
    _accelScale = random.Float(1 - _settings->accelJitter, 1);
    _yawOffset = random.Float(-_settings->yawJitter, _settings->yawJitter);
    _wanderPhase = random.Float(0, 100);
    _stopFraction = random.Value();
    _jitterReady = true;
}

void PickupDrain::LookForRoute() {
    Vector3 place = _body->Position();
    int cells = INT32_MAX;
    TunnelDrainRoute* tunnel = TunnelDrainRoute::Instance();
    EggDrainField* egg = EggTerrainSync::Drain();
    // The tunnel goes first; the egg is asked only if the tunnel has no answer.
    if (!(tunnel && tunnel->TryGetDrainDirection(place, _stopFraction, _drainDirection, cells)) &&
        !(egg && egg->TryGetDrainDirection(place, _drainDirection, cells))) {
        _drainDirection = {};
        return;
    }
    // Only a new record counts as progress: going from 12 cells to 9 restarts the timer, while
    // going back to 11 and then to 10 doesn't.
    if (cells >= _bestExitCells) return;
    _bestExitCells = cells;
    _noProgressFor = 0;
}

// Along the surface it touches, and upward where the way climbs.
void PickupDrain::Drive(Vector3 direction, float contact) {
    const DrainSettings& s = *_settings;
    Vector3 along = ProjectOnPlane(direction, _contactNormal);
    // A way that runs straight into the surface leaves no direction to normalize.
    if (along.SqrLength() > 1e-6f) {
        along = along.Normalized();
        Vector3 push = Slerp(along, _contactNormal, _stallRamp * s.stallLift);
        if (Dot(_body->Velocity(), push) < s.targetSpeed) {
            float boost = 1 + (s.stallBoost - 1) * _stallRamp;
            _body->AddForce(push * (contact * s.driveAccel * _accelScale * boost), ForceMode::Acceleration);
        }
        // This axis rolls the piece forwards: with the normal up and the way along +x, it is -z.
        if (s.rollTorque > 0)
            _body->AddTorque(Cross(_contactNormal, along) * (contact * s.rollTorque),
                             ForceMode::Acceleration);
    }
    if (s.climbAccel > 0 && direction.y > 0 && _body->Velocity().y < s.climbSpeed)
        _body->AddForce(Up * (contact * direction.y * s.climbAccel), ForceMode::Acceleration);
}

// Of all the surfaces that the piece touches, the one that leads best along its way counts; without a way, the one that
// faces up most.
void PickupDrain::RecordContact(const Contact& contact) {
    if (!_settings) return;
    // Scores of unit normals lie between -1 and 1, so after a pause any point beats -2.
    float best = InContact() ? Score(_contactNormal) : -2;
    for (const ContactPoint& point : contact.points) {
        float score = Score(point.normal);
        if (score <= best) continue;
        best = score;
        _contactNormal = point.normal;
    }
    _contactUntil = Time::Fixed() + _settings->contactMemory;
}

float PickupDrain::Score(Vector3 normal) const {
    // 1 for a surface that runs along the way, 0 for a wall square across it.
    return HasRoute() ? ProjectOnPlane(_drainDirection, normal).Length() : normal.y;
}
