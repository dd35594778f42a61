// How it gets about: in short legs to places nearby, with pauses and darts in between. The agent only plans; the beetle
// itself turns and runs, never quite straight.
#include "engine/math/Noise.h"
#include "engine/math/Random.h"
#include "engine/navigation/NavigationAgent.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/creatures/beetles/Beetle.h"

static Quaternion Yaw(float degrees) { return Quaternion::AngleAxis(degrees, Vector3::Up()); }

// Where to go

bool Beetle::TrySetDestination(Vector3 point) {
    NavigationPath path;
    // A partial path counts as failure too. On false the old corners, index and timers stay as
    // they were, so a caller can go on trying other points without losing the present path.
    if (!Navigation::FindPath(agent->NextPosition(), point, agent->areas, path) ||
        path.status != NavigationPath::Complete)
        return false;
    _corners = std::move(path.corners);
    // Corner 0 is where the path starts, so walking begins at corner 1, and a path without one is
    // kept as no path at all.
    if (_corners.size() < 2) _corners.clear();
    _cornerIndex = 1;
    _legTime = _stuckTime = 0;
    _stuckAnchor = transform.Position();
    return true;
}

// Usually onward, sometimes somewhere else entirely, but never back to where it has just been
void Beetle::PickDestination() {
    constexpr int Tries = 12;
    for (int i = 0; i < Tries; ++i) {
        float turn = Dice().Value() < bigTurnChance
                         ? Dice().Float(bearingDrift, 180) * (Dice().Value() < 0.5f ? -1.0f : 1.0f)
                         : Dice().Float(-bearingDrift, bearingDrift);
        Vector3 goal = transform.Position() + Yaw(_bearing + turn) * Vector3::Forward() *
                                                  Dice().Float(legDistanceMin, legDistanceMax);
        // A goal beyond the home circle is pulled back onto its edge: with a radius of 10, one 14
        // m out lands at 10 m in the same direction. A radius of 0 sets no limit.
        if (homeRadius > 0 && Distance(goal, _home) > homeRadius)
            goal = _home + (goal - _home).Normalized() * homeRadius;
        std::optional<Vector3> point = Navigation::Sample(goal, legDistanceMax / 2, agent->areas);
        // TrySetDestination comes last because it replaces the path; a point refused earlier in
        // the line must leave it alone.
        if (!point || Distance(*point, _prevDestination) < revisitRadius || !TrySetDestination(*point))
            continue;
        _prevDestination = *point;
        _bearing = Repeat(_bearing + turn, 360);
        return;
    }
    // With all tries spent, the old path stays. Clearing the leg time keeps the timeout from
    // asking again on the next call.
    _legTime = 0;
}

void Beetle::MaintainDestination(float delta) {
    _legTime += delta;
    // Without corners the remaining distance is 0, so a beetle with no path counts as near and
    // picks a destination at once.
    bool isNear =
        RemainingPathDistance() <= Max(retargetDistance, Max(arriveRadius, agent->stoppingDistance));
    if (isNear || _legTime > maxLegSeconds || IsStuck()) PickDestination();
}

void Beetle::UpdateRhythm(float delta) {
    if (!IsPaused()) {
        if ((_moveTimeRemaining -= delta) <= 0)
            _pauseTimeRemaining = Dice().Float(pauseTimeMin, pauseTimeMax);
        return;
    }
    if ((_pauseTimeRemaining -= delta) > 0) return;
    _bearing += Dice().Float(-pauseTwitchAngle, pauseTwitchAngle);
    PickDestination();
    // Multiplies the wanted speed in WantedSpeed; Advance lets it sink back to 1.
    _dart = dartBoost;
    _moveTimeRemaining = Dice().Float(moveTimeMin, moveTimeMax);
}

void Beetle::UpdateStuck(float delta) {
    // While it stands on purpose the anchor is renewed at each call, so the stuck time stays 0.
    // Otherwise it must get more than stuckDistance away from the anchor; running in a small
    // circle still adds up.
    bool standsOnPurpose = IsPaused() || _aiming || _state == BeetleState::Eating;
    _stuckTime += delta;
    if (!standsOnPurpose && Distance(transform.Position(), _stuckAnchor) <= stuckDistance) return;
    _stuckAnchor = transform.Position();
    _stuckTime = 0;
}

// Along the path

float Beetle::RemainingPathDistance() const {
    float distance = 0;
    Vector3 from = transform.Position();
    for (size_t i = _cornerIndex; i < _corners.size(); from = _corners[i++])
        distance += (_corners[i] - from).Flat().Length();
    return distance;
}

// Aims some way ahead on the path, so that it cuts corners.
std::optional<Vector3> Beetle::TryPathLookahead() {
    if (!HasPath()) return {};
    Vector3 from = transform.Position();
    while (_cornerIndex + 1 < _corners.size() &&
           (_corners[_cornerIndex] - from).Flat().Length() <= arriveRadius)
        ++_cornerIndex;
    float left = pathLookahead;
    for (size_t i = _cornerIndex; i < _corners.size(); from = _corners[i++]) {
        // Spends the lookahead leg by leg: with 1 m of it and a corner 0.4 m away, the aim is 0.6
        // m beyond that corner along the next leg.
        Vector3 way = (_corners[i] - from).Flat();
        if (way.Length() >= left) return from + way.Normalized() * left;
        left -= way.Length();
    }
    return _corners.back();
}

Vector3 Beetle::DesiredHeading() {
    std::optional<Vector3> ahead = TryPathLookahead();
    Vector3 way = ahead ? (*ahead - transform.Position()).Flat() : Vector3();
    // With no path, or right on its end, it keeps its heading, since a near-zero vector gives no
    // direction.
    if (way.SqrLength() < 1e-4f) way = transform.Forward().Flat();
    float astray = headingJitter * (2 * GradientNoise(_jitterPhase, _noiseSeed) - 1);
    return (Yaw(astray) * way).Normalized();
}

Vector3 Beetle::AimHeading() const {
    Vector3 way = (_aimPoint - transform.Position()).Flat();
    return way.Length() > 0.01f ? way.Normalized() : transform.Forward();
}

// Its body

float Beetle::Steer(float error, float delta) {
    // Speed over radius gives radians per second: 0.5 m/s on a 0.25 m circle is 2 rad/s, about 115
    // degrees. The lower bound on the speed lets it turn even when standing.
    float atThisSpeed = Max(Abs(_speed), cruiseSpeed * turnAuthorityAtRest) / turnRadius * RadToDeg;
    float rate = Min(maxTurnRate, Lerp(atThisSpeed, maxTurnRate, Abs(error) / sharpTurnAngle));
    float step = Clamp(error, -rate * delta, rate * delta);
    transform.SetRotation(Yaw(step) * transform.Rotation());
    return error - step;
}

void Beetle::Advance(float remainingError, float delta) {
    _dart = MoveTowards(_dart, 1, dartDecay * delta);
    _parked = _aiming && Abs(_aimGap) < aimStopBand;
    if (_state == BeetleState::Eating || _parked) {
        _speed = 0;
    } else {
        float wanted = WantedSpeed(remainingError);
        _speed = MoveTowards(_speed, wanted, (wanted > _speed ? acceleration : deceleration) * delta);
    }
    Vector3 before = transform.Position();
    // The agent decides where the step really ends, and the transform takes over that place.
    agent->Move(transform.Forward() * (_speed * delta));
    transform.SetPosition(agent->NextPosition());
    FaceActualTravel(before, delta);
}

float Beetle::WantedSpeed(float remainingError) const {
    if (_aiming) { // if it is too close, it backs up
        float most = cruiseSpeed * aimSpeedFraction;
        // A negative gap means too close. With 1 m/s cruising and a fraction of 0.5, the speed
        // stays between -0.3 and 0.5.
        return Clamp(_aimGap * aimApproachGain, -0.6f * most, most);
    }
    if (IsPaused()) return 0;
    float pace = Lerp(minPaceFraction, 1, GradientNoise(_paceNoisePhase, _noiseSeed + 61.7f));
    float haste = _state == BeetleState::Fleeing ? fleeSpeedMultiplier : 1;
    float care = 1 - corneringSlowdown * Clamp01(Abs(remainingError) / fullSlowdownAngle);
    return pace * cruiseSpeed * _dart * haste * care;
}

// Sliding along a wall, it turns the way it slides.
void Beetle::FaceActualTravel(Vector3 before, float delta) {
    Vector3 travel = (transform.Position() - before).Flat();
    // Not while aiming, when it must keep facing the point even as it backs up; tiny steps give no
    // reliable direction.
    if (_aiming || _speed < 0.05f || travel.Length() < 0.001f) return;
    float most = slideCorrection * delta, error = SignedAngle(transform.Forward(), travel, Vector3::Up());
    transform.SetRotation(Yaw(Clamp(error, -most, most)) * transform.Rotation());
}
