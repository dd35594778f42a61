// The body that others see: turned, posed and dressed according to the invisible capsule's motion and the player's
// aim.
//
// On the owner's peer it is driven by the motor's state and the input. The other peers receive the animator's
// parameters and the view from the owner, and work out the rest in the same way: where the body looks, and where its
// feet and hands are.
#pragma once

#include "engine/animation/Animator.h"
#include "engine/render/Material.h"
#include "game/player/body/PlayerLookIK.h"
#include "game/player/body/SteadyHeight.h"
#include "game/player/motor/CharacterState.h"

class PlayerController;
class PlayerFootIK;
class PlayerHandIK;
class PlayerLadderLimbs;
class Renderer;
class UiText;

class PlayerCharacterModel : public Component {
    COMPONENT(PlayerCharacterModel, Component);

public:
    Ref<GameObject> motorTransform; // the capsule's
    std::vector<Ref<Renderer>> bodyRenderers;
    Ref<Renderer> coatRenderer;
    Ref<UiText> nameTag;                      // sewn onto the coat
    std::vector<Ref<GameObject>> accessories; // only visible to others
    std::shared_ptr<Material> firstPersonMaterial, thirdPersonMaterial;

    Vector3 eyeOffset{0, 0.08f, 0.08f}; // relative to the head bone
    float moveDampTime = 0.1f, moveStopDampTime = 0.15f, speedDampTime = 0.15f, verticalSpeedDampTime = 0.1f;
    float lowerBodyTurnSpeed = 8;      // 1/s
    float lowerBodyTurnThreshold = 60; // how many degrees a resting body can be twisted
    float ladderLowerBodyLimit = 25;
    PlayerLookIK::Weights standLook{0.3f, 0.6f, 0.2f, 0.5f}, climbLook{0.1f, 0.8f, 0.3f, 0.5f};

    void Init(bool isOwned);
    void InitCoat(PlayerController& controller);
    void InitNameTexture(PlayerController& controller);

    // Call once a frame.
    void UpdateModel(const CharacterState& state, Vector2 moveInput, bool sprinting,
                     Quaternion cameraRotation, float deltaTime);
    void UpdateRemoteModel(Quaternion cameraRotation, Stance stance, float deltaTime);
    PlayerLadderLimbs& LadderLimbs() const { return *_ladderLimbs; }

    Stance CurrentStance() const { return _currentState.stance; }
    Vector3 GetEyePosition() const;
    Transform& GetHeadBone() const;
    Vector3 GetMotorPosition() const;
    Quaternion GetMotorRotation() const;
    Vector3 GetSteadyPosition() const; // of the motor, smoothed over steps

    void SetLowerBodyYaw(float yaw); // until UnlockRotation
    void UnlockRotation() { _rotationLocked = false; }

    // While a station holds the body.
    void SetBodyRotationWeight(float weight) { _bodyRotationWeight = Clamp01(weight); }
    void SetStationLookWeights(const PlayerLookIK::Weights& weights) { _stationLook = weights; }
    void TakeStationPose(bool sits) { _usesStation = true, _sits = sits; }
    void LeaveStationPose() { _usesStation = false; } // already on the way out of the seat
    void SetStationAllowsFootIK(bool allows) { _stationAllowsFootIK = allows; }

    void SetEyesBack(Vector3 way); // by a wall: the body fades instead of being seen from inside
    Vector3 EyesBack() const { return _eyesBack; }
    // For the owner, draws the arms as if no wall had pushed back the eyes, and at this share of the way from them.
    void ShowArms(Vector3 eyes, float share);
    void ShowArmsInPlace();
    void SetEyesWithin(bool within);  // when limp, out of the body in a cutscene, or running into it
    void SetSpectatorLook(bool on);   // another camera of the owner shows the body as others see it
    bool HasSpectatorLook() const { return _spectatorLook; }
    bool ShowsChest() const; // and what hangs on it

protected:
    void Awake() override;
    void LateUpdate() override;
    void OnDestroy() override;

private:
    void Pose(Quaternion cameraRotation, float deltaTime);
    bool IsHeldUp(Vector2 moveInput, float deltaTime);
    void TurnLowerBody(float deltaTime);
    float NextLowerBodyYaw(float deltaTime);
    void SetAnimatorParameters(float deltaTime);
    float VerticalSpeed();
    void PlaceFeet();
    void Dress();
    bool ShowsAll() const { return !_isOwned || _spectatorLook || _isInPicture; } // as others see it
    bool ShowsArmsOnly() const { return _hasEyesWithin && !(_isOwned && ShowsAll()); }
    void RequestAvatar();
    void ApplyNameTexture();
    void LeaveController();

    Ref<Animator> _animator;
    Ref<PlayerFootIK> _footIK;
    Ref<PlayerHandIK> _handIK;
    Ref<PlayerLookIK> _lookIK;
    Ref<PlayerLadderLimbs> _ladderLimbs;
    bool _isOwned = false, _spectatorLook = false, _hasEyesWithin = false;
    bool _isInPicture = false; // a picture is being taken for somebody else's eyes
    Vector3 _eyesBack;

    CharacterState _currentState;
    Vector2 _rawMoveInput;
    bool _sprinting = false;
    float _slowFor = 0; // seconds, although the player wants to walk
    float _aimYaw = 0;
    float _lowerBodyYaw = 0;
    bool _rotationLocked = false;
    bool _turnsOnTheSpot = false;
    SteadyHeight _steadyHeight;

    bool _wasGrounded = true, _pastPeak = false;
    float _launchVelocityY = 0.01f, _ungroundedTimer = 0;

    float _bodyRotationWeight = 1;
    PlayerLookIK::Weights _stationLook;
    bool _usesStation = false, _sits = false, _stationAllowsFootIK = false;

    Ref<PlayerController> _controller; // whose name and coat it wears
    std::shared_ptr<Texture> _avatar;  // on the back, with the name
};
