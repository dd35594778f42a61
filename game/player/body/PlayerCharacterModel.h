// The body that others see: turned, posed and dressed after the motion of the invisible capsule and the
// player's aim.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"
#include "game/player/body/SteadyHeight.h"
#include "game/player/motor/CharacterState.h"

class PlayerCharacterModel : public Component {
    COMPONENT(PlayerCharacterModel, Component);

public:
    Ref<GameObject> motorTransform, headBone;
    Vector3 eyeOffset{0, 0.08f, 0.08f}; // from the head bone

    float lowerBodyTurnSpeed = 8;
    float lowerBodyTurnThreshold = 60; // degrees that a body at rest may be twisted
    float ladderLowerBodyLimit = 25;

    void Init(bool isOwned);
    void UpdateModel(const CharacterState& state, Vector2 moveInput, bool sprinting,
                     Quaternion cameraRotation, float deltaTime);
    void UpdateRemoteModel(Quaternion cameraRotation, Stance stance, float deltaTime);

    Vector3 GetEyePosition() const;
    Transform& GetHeadBone() const;
    Vector3 GetMotorPosition() const;
    Quaternion GetMotorRotation() const;

    void SetLowerBodyYaw(float yaw); // and keeps it until UnlockRotation
    void UnlockRotation() { _rotationLocked = false; }

private:
    void TurnLowerBody(float deltaTime);

    CharacterState _currentState;
    Vector2 _rawMoveInput;
    bool _sprinting = false;
    float _aimYaw = 0, _aimPitch = 0;
    float _lowerBodyYaw = 0;
    bool _rotationLocked = false;
    SteadyHeight _steadyHeight;
};
