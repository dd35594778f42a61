// The eyes of this machine's player: a rig whose child is the view camera.
//
// Input turns the rig, within limits that soften near their edges. After the frame, the rig moves to the head's eyes,
// as seen from the body, so that steps and turns of the body don't shake it, and it stays out of walls. While the
// body is limp, the view follows its head.
#pragma once

#include "engine/math/Quaternion.h"
#include "engine/objects/Component.h"

#include <optional>

class Camera;

class PlayerCamera : public Component {
    COMPONENT(PlayerCamera, Component);

public:
    // Degrees and seconds.
    float maxAngleFromWall = 135, maxAngleFromTorso = 90;
    float softLimitZone = 15; // inside each limit, where input fades out
    float positionSmoothTime = 0.04f, verticalSmoothTime = 0.01f, lookSmoothTime = 0.05f;
    float cinematicPositionSmoothTime = 0.35f, cinematicVerticalSmoothTime = 0.35f,
          cinematicLookSmoothTime = 0.4f;
    float cinematicZoomSpeed = 25, cinematicZoomSmoothTime = 0.15f;
    float cinematicMinFov = 10, cinematicMaxFov = 90;
    float effectFovSmoothTime = 0.25f;
    float ragdollEnterBlendTime = 0.3f;
    float collisionPadding = 0.03f;

    static bool& CinematicMode(); // slow and smooth, with zoom on the arrow keys

    void Init(const Transform& target, const Transform* headBone, const Transform* modelRoot);
    Camera* GetCamera() const { return _camera.Get(); }

    // Looking around, once a frame.
    void UpdateRotation(Vector2 look, bool ignoreInvertY);
    void SetPitchLimits(float min, float max) { _targetPitchMin = min, _targetPitchMax = max; }
    void SetEulerAngles(Vector3 angles);
    void SetWallConstraint(Vector3 normal, float overrideMaxAngle); // a zero normal removes it
    void SetTorsoConstraint(std::optional<float> yaw) { _torsoYaw = yaw; }
    void UpdateTorsoYaw(float yaw) {
        if (_torsoYaw) _torsoYaw = yaw;
    }
    void SetStationConstraint(Vector3 lookDirection, float maxAngle, float sensitivityMultiplier);
    void UpdateStationTarget(Vector3 lookDirection);
    void ClearStationConstraint();
    void SetRagdollLock(const Transform& headBone);
    void SetRagdollRecovering(float recoveryYaw, float progress);
    void ClearRagdollLock();

    // The position of the eyes, after the frame.
    void UpdatePosition(Vector3 eyePosition, Vector3 motorPosition, Quaternion motorRotation);
    // Returns how it had to move.
    Vector3 ResolveCollision(Vector3 anchor, uint32_t mask, const Transform& ownRoot);

    // The lens.
    static float VerticalFov(float horizontal);
    void SetFovMultiplier(float multiplier) { _effectFovTarget = multiplier; }
    bool UseDefaultLens = false; // for stations
    float DefaultLensShare = 1;  // how much of its view they leave

    // Cinematic sequences set the view themselves.
    void BeginOverride();
    void SetOverridePose(Vector3 position, Quaternion rotation, float fieldOfView);
    void EndOverride();
    bool IsOverridden() const { return _overridden; }

    struct ViewPose {
        Vector3 position;
        Quaternion rotation;
        float fieldOfView;
    };
    ViewPose GetViewPose() const;

private:
    void UpdateLens(float deltaTime);
    float LimitPitch(float input) const;
    float LimitOffset(float offset, float input, float cone) const;
    float LimitYaw(float input, Vector3 center, float cone) const;
    void SmoothLook(float deltaTime);
    void LookFromStation(float yawInput, float pitchInput, float deltaTime);
    void LookFromRagdoll(float deltaTime);
    void HoldOverridePose();

    Ref<Camera> _camera;
    float _pitch = 0, _yaw = 0; // the yaw isn't wrapped

    float _pitchMin = -89, _pitchMax = 80, _targetPitchMin = -89, _targetPitchMax = 80;
    std::optional<float> _torsoYaw;
    Vector3 _wallNormal; // zero: none
    float _wallConstraintAngle = 0;

    struct StationView {
        float centerYaw, centerPitch, targetYaw = 0, targetPitch = 0;
        float offsetYaw = 0, offsetPitch = 0;
        float maxAngle, sensitivityMultiplier;
    };
    std::optional<StationView> _station;

    struct RagdollView {
        Ref<GameObject> head;
        std::optional<Quaternion> enterRotation;
        float enterTimer = 0;
        bool recovering = false;
        float recoveryYaw = 0, recoveryProgress = 0;
    };
    std::optional<RagdollView> _ragdoll;
    Quaternion _ragdollOffset; // from the head bone's axes to the model's

    // Smoothed: the look, and the eyes relative to the body.
    bool _lookSmoothInit = false, _smoothInitialized = false;
    float _smoothedYaw = 0, _smoothedPitch = 0, _smoothYawVelocity = 0, _smoothPitchVelocity = 0;
    Vector3 _localSmoothed, _localVelocity;

    float _stationLensBlend = 0;
    float _effectFovTarget = 1, _effectFovCurrent = 1, _effectFovVelocity = 0;
    std::optional<float> _cinematicTargetFov; // set once the zoom has been used
    float _cinematicEasedFov = 0, _cinematicFovVelocity = 0;

    bool _overridden = false;
    std::optional<ViewPose> _overridePose;
    Vector3 _overrideCameraPosition; // the camera's, relative to the rig
    Quaternion _overrideCameraRotation;
};
