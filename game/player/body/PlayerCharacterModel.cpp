#include "game/player/body/PlayerCharacterModel.h"

#include "engine/objects/GameObject.h"

COMPONENT_CLASS(PlayerCharacterModel) {
    FIELDS(motorTransform, headBone, eyeOffset, lowerBodyTurnSpeed, lowerBodyTurnThreshold,
           ladderLowerBodyLimit);
}

void PlayerCharacterModel::Init(bool) { _lowerBodyYaw = GetMotorRotation().EulerAngles().y; }

void PlayerCharacterModel::UpdateModel(const CharacterState& state, Vector2 moveInput, bool sprinting,
                                       Quaternion cameraRotation, float deltaTime) {
    _currentState = state;
    _rawMoveInput = moveInput;
    _sprinting = sprinting;
    Vector3 aim = cameraRotation.EulerAngles();
    _aimYaw = aim.y;
    _aimPitch = DeltaAngle(0, aim.x);
    TurnLowerBody(deltaTime);
    float offset = _steadyHeight.Follow(GetMotorPosition().y, state.grounded, deltaTime);
    transform.SetLocalPosition({0, offset, 0});
}

void PlayerCharacterModel::UpdateRemoteModel(Quaternion cameraRotation, Stance stance, float deltaTime) {
    UpdateModel({.grounded = true, .stance = stance}, {}, false, cameraRotation, deltaTime);
}

// While it walks, the body faces where the player looks. At rest the feet turn only when the twist is too
// great.
void PlayerCharacterModel::TurnLowerBody(float deltaTime) {
    auto follow = [&](float yaw, float target, float rate) {
        return yaw + Clamp01(1 - Exp(-rate * deltaTime)) * DeltaAngle(yaw, target);
    };
    if (!_rotationLocked) {
        float twist = DeltaAngle(_lowerBodyYaw, _aimYaw), motorYaw = GetMotorRotation().EulerAngles().y;
        bool walks = _rawMoveInput.SqrLength() > 0.01f && _currentState.grounded;
        if (_currentState.stance == Stance::Ladder) {
            float blended = follow(_lowerBodyYaw, _aimYaw, lowerBodyTurnSpeed / 2);
            _lowerBodyYaw =
                motorYaw + Clamp(DeltaAngle(motorYaw, blended), -ladderLowerBodyLimit, ladderLowerBodyLimit);
        } else if (walks) {
            _lowerBodyYaw = follow(_lowerBodyYaw, _aimYaw, lowerBodyTurnSpeed);
        } else if (Abs(twist) > lowerBodyTurnThreshold) {
            float target = _aimYaw - Sign(twist) * lowerBodyTurnThreshold / 2;
            _lowerBodyYaw = follow(_lowerBodyYaw, target, lowerBodyTurnSpeed);
        }
    }
    transform.SetRotation(Quaternion::Euler(0, _lowerBodyYaw, 0));
}

void PlayerCharacterModel::SetLowerBodyYaw(float yaw) {
    _lowerBodyYaw = yaw;
    _rotationLocked = true;
    transform.SetRotation(Quaternion::Euler(0, yaw, 0));
}

Transform& PlayerCharacterModel::GetHeadBone() const { return headBone->transform; }
Vector3 PlayerCharacterModel::GetEyePosition() const { return GetHeadBone().ToWorldPoint(eyeOffset); }
Vector3 PlayerCharacterModel::GetMotorPosition() const { return motorTransform->transform.Position(); }
Quaternion PlayerCharacterModel::GetMotorRotation() const { return motorTransform->transform.Rotation(); }
