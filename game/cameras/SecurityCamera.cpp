#include "game/cameras/SecurityCamera.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/Physics.h"
#include "game/audio/BotMotorLoop.h"
#include "game/day/GamePause.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"

#include <cmath>

COMPONENT_CLASS(SecurityCamera) {
    FIELDS(swivel, upperArm, forearm, cameraHead, indicator, swivelAxis, armBendAxis, cameraTiltAxis,
           lensAxis, maxYaw, tiltRange, seeDistance, retargetInterval, sightBlockers, targetHeightOffset,
           trackResponse, trackMaxSpeed, upperArmReach, forearmReach, leanDistanceRange, searchLean,
           leanResponse, searchYawRange, searchDip, sweepSpeed, sweepPause, searchResponse, searchMaxSpeed,
           servo, servoFullSpeed, blinkPeriod, blinkOnTime);
}

namespace {

float Hash01(Vector3 point, float seed) {
    float x = Sin(point.x * 12.9898f + point.y * 78.233f + point.z * 37.719f + seed * 19.191f) * 43758.547f;
    return x - std::floor(x);
}

// The crew, looked up once a frame for all cameras.
const std::vector<Ref<Player>>& PlayersThisFrame() {
    struct Cache {
        std::vector<Ref<Player>> players;
        int64_t frame = -1;
    };
    static const PeerLocal<Cache> s_cache;
    Cache& cache = *s_cache;
    if (std::exchange(cache.frame, Time::FrameNumber()) == Time::FrameNumber()) return cache.players;
    auto players = GameManager::GetAllPlayerCharacters();
    cache.players.assign(players.begin(), players.end());
    return cache.players;
}
}

// As built

void SecurityCamera::Awake() {
    _valid = HasAllParts();
    if (!_valid) return;
    _swivelRest = swivel->transform.LocalRotation();
    _upperRest = upperArm->transform.LocalRotation();
    _forearmRest = forearm->transform.LocalRotation();
    _cameraRest = cameraHead->transform.LocalRotation();
    _swivelAxisInParent = (_swivelRest * swivelAxis).Normalized();
    FindRestHeading();
    _searchSeed = Hash01(transform.Position(), 7);
}

bool SecurityCamera::HasAllParts() const {
    if (!swivel) LogError("SecurityCamera: 'swivel' is not assigned.");
    if (!upperArm) LogError("SecurityCamera: 'upperArm' is not assigned.");
    if (!forearm) LogError("SecurityCamera: 'forearm' is not assigned.");
    if (!cameraHead) LogError("SecurityCamera: 'cameraHead' is not assigned.");
    if (!indicator) LogError("SecurityCamera: 'indicator' is not assigned");
    if (!servo) LogError("SecurityCamera: 'servo' is not assigned");
    return swivel && upperArm && forearm && cameraHead && swivel->transform.Parent();
}

void SecurityCamera::FindRestHeading() {
    const Transform &base = *swivel->transform.Parent(), &head = cameraHead->transform;
    Vector3 axis = base.ToWorldDirection(_swivelAxisInParent);
    Vector3 heading = ProjectOnPlane(head.ToWorldDirection(lensAxis), axis);
    if (heading.SqrLength() < 1e-4f)
        heading = ProjectOnPlane(head.Position() - swivel->transform.Position(), axis);
    if (heading.SqrLength() < 1e-8f)
        LogError("SecurityCamera: rest heading is degenerate, lens and arm line up with the swivel axis");
    _headingInParent = base.ToLocalDirection(heading.Normalized());
}

// Each frame

void SecurityCamera::Update() {
    UpdateIndicator();
    if (!_valid) return;
    if (Time::Now() >= _nextRetarget) {
        _nextRetarget = Time::Now() + double(retargetInterval);
        _target = FindTarget();
    }

    const Transform &base = *swivel->transform.Parent(), &head = cameraHead->transform;
    Vector3 axis = base.ToWorldDirection(_swivelAxisInParent);
    Vector3 heading = base.ToWorldDirection(_headingInParent);
    Vector3 aim = head.Position() + SearchDirection(axis, heading) * 10;
    float leanGoal = searchLean;
    Pace pace{searchResponse, searchMaxSpeed};
    if (_target) {
        aim = TargetPoint(*_target);
        leanGoal = InverseLerp(leanDistanceRange.x, leanDistanceRange.y, Distance(head.Position(), aim));
        pace = {trackResponse, trackMaxSpeed};
    }

    float yawBefore = _yaw, tiltBefore = _tilt, time = Time::Delta();
    TurnTo(aim, axis, heading, pace);
    _lean += (leanGoal - _lean) * Approach(leanResponse, time);
    ApplyLean(_lean);
    TiltTo(aim, pace);
    if (servo && time > 0)
        servo->Drive((Abs(_tilt - tiltBefore) + Abs(DeltaAngle(yawBefore, _yaw))) / time / servoFullSpeed,
                     true);
}

void SecurityCamera::UpdateIndicator() {
    if (!indicator) return;
    bool on = std::fmod(Time::Now(), double(blinkPeriod)) < double(blinkOnTime);
    if (on != indicator->IsActiveSelf()) indicator->SetActive(on);
}

float SecurityCamera::Step(float delta, Pace pace) {
    float most = pace.maxSpeed * Time::Delta();
    return Clamp(Approach(pace.response, Time::Delta()) * delta, -most, most);
}

void SecurityCamera::TurnTo(Vector3 aim, Vector3 axis, Vector3 heading, Pace pace) {
    Vector3 way = ProjectOnPlane(aim - swivel->transform.Position(), axis);
    if (way.SqrLength() > 1e-6f) {
        float goal = Clamp(SignedAngle(heading, way, axis), -maxYaw, maxYaw);
        // A camera that can't turn all the way round never turns across its back.
        float delta = maxYaw >= 180 ? DeltaAngle(_yaw, goal) : goal - _yaw;
        _yaw = DeltaAngle(0, _yaw + Step(delta, pace));
    }
    swivel->transform.SetLocalRotation(_swivelRest * Quaternion::AngleAxis(_yaw, swivelAxis));
}

void SecurityCamera::ApplyLean(float lean) {
    upperArm->transform.SetLocalRotation(_upperRest *
                                         Quaternion::AngleAxis(upperArmReach * lean, armBendAxis));
    forearm->transform.SetLocalRotation(_forearmRest *
                                        Quaternion::AngleAxis(forearmReach * lean, armBendAxis));
}

void SecurityCamera::TiltTo(Vector3 aim, Pace pace) {
    Transform& head = cameraHead->transform;
    Quaternion untilted = head.Parent()->Rotation() * _cameraRest;
    Vector3 axis = untilted * cameraTiltAxis;
    Vector3 lens = ProjectOnPlane(untilted * lensAxis, axis);
    Vector3 way = ProjectOnPlane(aim - head.Position(), axis);
    if (lens.SqrLength() > 1e-6f && way.SqrLength() > 1e-6f)
        _tilt += Step(Clamp(SignedAngle(lens, way, axis), tiltRange.x, tiltRange.y) - _tilt, pace);
    head.SetLocalRotation(_cameraRest * Quaternion::AngleAxis(_tilt, cameraTiltAxis));
}

// Where it looks

Vector3 SecurityCamera::TargetPoint(const Player& player) const {
    return player.WorldPosition() + Vector3(0, targetHeightOffset, 0);
}

Player* SecurityCamera::FindTarget() const {
    Vector3 head = cameraHead->transform.Position();
    uint32_t blockers = sightBlockers.empty() ? Layers::All : Layers::Mask(sightBlockers);
    float nearest = seeDistance * seeDistance;
    Player* found = nullptr;
    for (const Ref<Player>& player : PlayersThisFrame()) {
        if (!player) continue;
        Vector3 point = TargetPoint(*player);
        float distance = (point - head).SqrLength();
        if (distance > nearest || Physics::Linecast(head, point, blockers, Physics::Triggers::Ignore))
            continue;
        nearest = distance;
        found = player.Get();
    }
    return found;
}

// There and back, with a rest at each end.
float SecurityCamera::SweepAngle() const {
    double range = double(Min(searchYawRange, maxYaw)), speed = double(Max(sweepSpeed, 0.01f));
    double pause = double(sweepPause), sweep = 2 * range / speed;
    double period = std::max(2 * (pause + sweep), 0.01);
    double phase = std::fmod(GameTime::Now() + double(_searchSeed) * period, period);
    double there = std::clamp(phase - pause, 0.0, sweep), back = std::max(phase - 2 * pause - sweep, 0.0);
    return float((there - back) * speed - range);
}

Vector3 SecurityCamera::SearchDirection(Vector3 axis, Vector3 heading) const {
    Vector3 way = Quaternion::AngleAxis(SweepAngle(), axis) * heading;
    float dip = searchDip * DegToRad;
    return (way * Cos(dip) + Vector3(0, -Sin(dip), 0)).Normalized();
}
