#include "game/player/camera/PlayerCamera.h"

#include "engine/input/Input.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "engine/render/Camera.h"
#include "game/settings/PlayerOptions.h"

COMPONENT_CLASS(PlayerCamera) {
    FIELDS(maxAngleFromWall, maxAngleFromTorso, softLimitZone, positionSmoothTime, verticalSmoothTime,
           lookSmoothTime, cinematicPositionSmoothTime, cinematicVerticalSmoothTime, cinematicLookSmoothTime,
           cinematicZoomSpeed, cinematicZoomSmoothTime, cinematicMinFov, cinematicMaxFov, effectFovSmoothTime,
           ragdollEnterBlendTime, collisionPadding);
}

namespace {

constexpr float StationLensBlendTime = 0.25f;
PeerLocal<bool> s_cinematicMode;

float Smooth(float t) { return t * t * (3 - 2 * t); }
float PitchOf(Vector3 direction) { return -Asin(direction.y) * RadToDeg; }
float YawOf(Vector3 direction) { return Atan2(direction.x, direction.z) * RadToDeg; }
bool HasYaw(Vector3 direction) { return direction.x * direction.x + direction.z * direction.z > 0.001f; }

// 120 degrees horizontally, or less with a share below 1. Narrow screens show as much from side to side as wide ones.
float DefaultLens(const Camera* camera, float share) {
    constexpr float Vertical = 88.50716f, Wide = 16 / 9.0f;
    Vector2 size = camera ? camera->PixelSize() : Vector2(16, 9);
    float narrowness = Max(Wide * size.y / Max(size.x, 1), 1);
    return Min(2 * Atan(Tan(Vertical * share * DegToRad / 2) * narrowness) * RadToDeg, 170);
}
}

bool& PlayerCamera::CinematicMode() { return *s_cinematicMode; }

void PlayerCamera::Init(const Transform& target, const Transform* headBone, const Transform* modelRoot) {
    gameObject.SetActive(true);
    _camera = gameObject.GetInChildren<Camera>(true);
    transform.SetPosition(target.Position());
    SetEulerAngles({PitchOf(target.Forward()), YawOf(target.Forward()), 0});
    _smoothInitialized = false;
    if (headBone && modelRoot) _ragdollOffset = headBone->Rotation().Inverse() * modelRoot->Rotation();
}

// Looking around

void PlayerCamera::UpdateRotation(Vector2 look, bool ignoreInvertY) {
    if (_overridden) return;
    float deltaTime = Time::Delta();
    UpdateLens(deltaTime);

    const PlayerOptions& options = PlayerOptions::Current();
    float yawInput = options.LookSensitivity * look.x;
    float pitchInput = options.LookSensitivity * (options.InvertY && !ignoreInvertY ? -look.y : look.y);
    if (_ragdoll && _ragdoll->head) return LookFromRagdoll(deltaTime);

    float ease = Approach(10, deltaTime);
    _pitchMin = Lerp(_pitchMin, _targetPitchMin, ease);
    _pitchMax = Lerp(_pitchMax, _targetPitchMax, ease);
    pitchInput = LimitPitch(pitchInput);
    if (_station) return LookFromStation(yawInput, pitchInput, deltaTime);

    if (_torsoYaw)
        yawInput = LimitYaw(yawInput, Quaternion::Euler(0, *_torsoYaw, 0).Forward(), maxAngleFromTorso);
    if (_wallNormal != Vector3()) yawInput = LimitYaw(yawInput, -_wallNormal, _wallConstraintAngle);

    _pitch = Clamp(_pitch - pitchInput, _pitchMin, _pitchMax);
    _yaw += yawInput;
    SmoothLook(deltaTime);
}

// Positive input looks up, which reduces the pitch.
float PlayerCamera::LimitPitch(float input) const {
    if (softLimitZone <= 0) return input;
    float beyond = input < 0 ? _pitch - (_pitchMax - softLimitZone) : _pitchMin + softLimitZone - _pitch;
    return input * (1 - Clamp01(beyond / softLimitZone));
}

// The next offset from the middle of a cone. The way back to the middle isn't limited.
float PlayerCamera::LimitOffset(float offset, float input, float cone) const {
    float inner = cone - softLimitZone;
    bool outward = Abs(offset + input) >= Abs(offset);
    if (outward && Abs(offset) >= inner && softLimitZone > 0)
        input *= 1 - Clamp01((Abs(offset) - inner) / softLimitZone);
    return Clamp(offset + input, -cone, cone);
}

float PlayerCamera::LimitYaw(float input, Vector3 center, float cone) const {
    Vector3 view = transform.Forward();
    center.y = view.y = 0;
    if (center.SqrLength() < 0.001f || view.SqrLength() < 1e-10f) return input;
    float angle = Angle(center, view), inner = cone - softLimitZone;
    if (angle < inner || softLimitZone <= 0) return input;
    float next = Angle(center, Quaternion::Euler(0, _yaw + input, 0).Forward());
    return next < angle ? input : input * (1 - Clamp01((angle - inner) / softLimitZone));
}

void PlayerCamera::SmoothLook(float deltaTime) {
    float time = CinematicMode()                                 ? cinematicLookSmoothTime
                 : PlayerOptions::Current().LookSmoothingEnabled ? lookSmoothTime
                                                                 : 0;
    if (!_lookSmoothInit || time <= 0) {
        _smoothedYaw = _yaw;
        _smoothedPitch = _pitch;
        _smoothYawVelocity = _smoothPitchVelocity = 0;
        _lookSmoothInit = true;
    } else {
        _smoothedYaw = SmoothDampAngle(_smoothedYaw, _yaw, _smoothYawVelocity, time, deltaTime);
        _smoothedPitch = SmoothDamp(_smoothedPitch, _pitch, _smoothPitchVelocity, time, deltaTime);
    }
    transform.SetRotation(Quaternion::Euler(_smoothedPitch, _smoothedYaw, 0));
}

void PlayerCamera::SetEulerAngles(Vector3 angles) {
    _pitch = angles.x;
    _yaw = angles.y;
    transform.SetRotation(Quaternion::Euler(_pitch, _yaw, 0));
    _lookSmoothInit = false;
}

void PlayerCamera::SetWallConstraint(Vector3 normal, float overrideMaxAngle) {
    _wallNormal = normal.SqrLength() < 0.001f ? Vector3() : normal.Normalized();
    _wallConstraintAngle = overrideMaxAngle > 0 ? overrideMaxAngle : maxAngleFromWall;
}

// Stations: a centre that follows what the station shows, and an offset from it

void PlayerCamera::SetStationConstraint(Vector3 lookDirection, float maxAngle, float sensitivityMultiplier) {
    _station = StationView{.centerYaw = _yaw,
                           .centerPitch = _pitch,
                           .targetYaw = _yaw,
                           .maxAngle = maxAngle,
                           .sensitivityMultiplier = sensitivityMultiplier};
    UpdateStationTarget(lookDirection);
}

void PlayerCamera::UpdateStationTarget(Vector3 lookDirection) {
    if (!_station) return;
    lookDirection = lookDirection.Normalized();
    if (HasYaw(lookDirection)) _station->targetYaw = YawOf(lookDirection);
    _station->targetPitch = PitchOf(lookDirection);
}

void PlayerCamera::LookFromStation(float yawInput, float pitchInput, float deltaTime) {
    constexpr float centerSmoothSpeed = 3;
    StationView& s = *_station;
    float ease = Approach(centerSmoothSpeed, deltaTime);
    s.centerYaw += ease * DeltaAngle(s.centerYaw, s.targetYaw);
    s.centerPitch += ease * (s.targetPitch - s.centerPitch);
    s.offsetYaw = LimitOffset(s.offsetYaw, yawInput * s.sensitivityMultiplier, s.maxAngle);
    s.offsetPitch = LimitOffset(s.offsetPitch, -pitchInput * s.sensitivityMultiplier, s.maxAngle);
    SetEulerAngles({s.centerPitch + s.offsetPitch, s.centerYaw + s.offsetYaw, 0});
}

void PlayerCamera::ClearStationConstraint() {
    _station.reset();
    Vector3 forward = transform.Forward();
    SetEulerAngles({PitchOf(forward), YawOf(forward), 0});
}

// The limp body

void PlayerCamera::SetRagdollLock(const Transform& headBone) {
    _ragdoll = RagdollView{.head = headBone.gameObject};
}

void PlayerCamera::SetRagdollRecovering(float recoveryYaw, float progress) {
    if (!_ragdoll) return;
    _ragdoll->recovering = true;
    _ragdoll->recoveryYaw = recoveryYaw;
    _ragdoll->recoveryProgress = Clamp01(progress);
}

void PlayerCamera::ClearRagdollLock() {
    float yaw = _ragdoll ? _ragdoll->recoveryYaw : 0;
    _ragdoll.reset();
    SetEulerAngles({0, yaw, 0});
    _smoothInitialized = false;
}

void PlayerCamera::LookFromRagdoll(float deltaTime) {
    RagdollView& view = *_ragdoll;
    if (!view.enterRotation) view.enterRotation = transform.Rotation();
    Quaternion head = view.head->transform.Rotation() * _ragdollOffset;
    if (view.recovering) {
        head = Slerp(head, Quaternion::Euler(0, view.recoveryYaw, 0), Smooth(view.recoveryProgress));
    } else if (view.enterTimer < ragdollEnterBlendTime) {
        view.enterTimer += deltaTime;
        head = Slerp(*view.enterRotation, head, Smooth(Clamp01(view.enterTimer / ragdollEnterBlendTime)));
    }
    transform.SetRotation(head);
}

// The position of the eyes

void PlayerCamera::UpdatePosition(Vector3 eyePosition, Vector3 motorPosition, Quaternion motorRotation) {
    if (_overridden) return HoldOverridePose(); // the body might have turned, and the view with it
    Vector3 local = motorRotation.Inverse() * (eyePosition - motorPosition);
    bool cinematic = CinematicMode();
    float time = cinematic ? cinematicPositionSmoothTime : positionSmoothTime;
    if (_ragdoll || !_smoothInitialized || time <= 0) {
        _localSmoothed = local;
        _localVelocity = {};
        _smoothInitialized = true;
    } else {
        float deltaTime = Time::Delta(), velocityY = _localVelocity.y;
        float y = SmoothDamp(_localSmoothed.y, local.y, velocityY,
                             cinematic ? cinematicVerticalSmoothTime : verticalSmoothTime, deltaTime);
        Vector3 velocity = _localVelocity.Flat();
        _localSmoothed = SmoothDamp(_localSmoothed.Flat(), local.Flat(), velocity, time, deltaTime);
        _localSmoothed.y = y;
        _localVelocity = {velocity.x, velocityY, velocity.z};
    }
    transform.SetPosition(motorPosition + motorRotation * _localSmoothed);
}

// Only static and kinematic things come between the anchor and the eyes.
Vector3 PlayerCamera::ResolveCollision(Vector3 anchor, uint32_t mask, const Transform& ownRoot) {
    Vector3 way = transform.Position() - anchor;
    float distance = way.Length();
    if (_overridden || distance < 1e-4f) return {};

    float radius = collisionPadding; // plus the near plane's corners
    if (const Camera* camera = _camera.Get()) {
        Vector2 size = camera->PixelSize();
        float near = camera->nearPlane, height = near * Tan(camera->fieldOfView * DegToRad / 2);
        radius += Vector3(near, height, height * size.x / Max(size.y, 1)).Length();
    }
    auto stops = [&](const RaycastHit& hit) {
        const Rigidbody* body = hit.Body();
        return hit.distance > 0 && !hit.collider->transform.IsUnder(ownRoot) &&
               (!body || body->IsKinematic());
    };
    RaycastHit hit;
    if (!Physics::SphereCast(anchor, radius, way, hit, distance, mask, Physics::Triggers::Ignore, stops))
        return {};
    transform.SetPosition(anchor + way / distance * hit.distance);
    return way * (hit.distance / distance - 1);
}

// The lens

float PlayerCamera::VerticalFov(float horizontal) {
    return 2 * Atan(Tan(horizontal * DegToRad / 2) * 9 / 16) * RadToDeg;
}

void PlayerCamera::UpdateLens(float deltaTime) {
    float base = VerticalFov(PlayerOptions::Current().HorizontalFov);
    _stationLensBlend =
        MoveTowards(_stationLensBlend, UseDefaultLens ? 1 : 0, deltaTime / StationLensBlendTime);
    if (_stationLensBlend > 0)
        base = Lerp(base, DefaultLens(_camera.Get(), DefaultLensShare), Smooth(Clamp01(_stationLensBlend)));

    if (CinematicMode()) {
        if (!_cinematicTargetFov) _cinematicTargetFov = _cinematicEasedFov = base;
        const Input& input = Input::Current();
        float zoom = float(input.IsHeld(Key::DownArrow)) - float(input.IsHeld(Key::UpArrow));
        _cinematicTargetFov = Clamp(*_cinematicTargetFov + zoom * cinematicZoomSpeed * deltaTime,
                                    cinematicMinFov, cinematicMaxFov);
    } else if (_cinematicTargetFov) {
        _cinematicTargetFov = base;
    }

    Camera* camera = _camera.Get();
    if (!camera) return;
    if (_cinematicTargetFov)
        base = _cinematicEasedFov = SmoothDamp(_cinematicEasedFov, *_cinematicTargetFov,
                                               _cinematicFovVelocity, cinematicZoomSmoothTime, deltaTime);
    _effectFovCurrent =
        SmoothDamp(_effectFovCurrent, _effectFovTarget, _effectFovVelocity, effectFovSmoothTime, deltaTime);
    camera->fieldOfView = _effectFovCurrent * base;
}

// Cinematic sequences

void PlayerCamera::BeginOverride() {
    if (_overridden) return;
    _overridden = true;
    _overridePose.reset();
    const Transform* camera = _camera && &_camera->transform != &transform ? &_camera->transform : nullptr;
    _overrideCameraPosition = camera ? camera->LocalPosition() : Vector3();
    _overrideCameraRotation = camera ? camera->LocalRotation() : Quaternion();
}

void PlayerCamera::SetOverridePose(Vector3 position, Quaternion rotation, float fieldOfView) {
    if (!_overridden) return;
    _overridePose = {position, rotation, fieldOfView};
    HoldOverridePose();
}

void PlayerCamera::HoldOverridePose() {
    if (!_overridePose) return;
    Quaternion rig = _overridePose->rotation * _overrideCameraRotation.Inverse();
    transform.SetPose(_overridePose->position - rig * _overrideCameraPosition, rig);
    if (_camera) _camera->fieldOfView = _overridePose->fieldOfView;
}

void PlayerCamera::EndOverride() {
    if (!_overridden) return;
    _overridden = _smoothInitialized = _lookSmoothInit = false;
}

PlayerCamera::ViewPose PlayerCamera::GetViewPose() const {
    const Transform& eye = _camera ? _camera->transform : transform;
    return {eye.Position(), eye.Rotation(), _camera ? _camera->fieldOfView : 60};
}
