#include "game/player/body/PlayerCharacterModel.h"

#include "engine/data/Unicode.h"
#include "engine/objects/GameObject.h"
#include "engine/render/Camera.h"
#include "engine/render/Renderer.h"
#include "engine/ui/canvas/UiText.h"
#include "game/player/PlayerController.h"
#include "game/player/body/CoatColors.h"
#include "game/player/body/JerseyTextBaker.h"
#include "game/player/body/PlayerFootIK.h"
#include "game/player/body/PlayerHandIK.h"
#include "game/player/body/PlayerLadderLimbs.h"
#include "game/services/SteamAvatarLoader.h"
#include "game/services/TimelapseRender.h"

COMPONENT_CLASS(PlayerCharacterModel) {
    FIELDS(motorTransform, bodyRenderers, coatRenderer, nameTag, accessories, firstPersonMaterial,
           thirdPersonMaterial, eyeOffset, moveDampTime, moveStopDampTime, speedDampTime,
           verticalSpeedDampTime, lowerBodyTurnSpeed, lowerBodyTurnThreshold, ladderLowerBodyLimit, standLook,
           climbLook);
    type.Requires<PlayerLookIK>();
    type.Requires<PlayerLadderLimbs>();
}

namespace {
constexpr AnimationName MoveX = "Move_X", MoveY = "Move_Y", Speed = "Speed",
                        VerticalSpeedName = "Vertical_Speed", Grounded = "Grounded", Jumping = "Jumping",
                        OnLadder = "Climb_Ladder", LadderSpeed = "Climb_Speed", UsingStation = "UsingStation",
                        Sitting = "Sitting", Crouching = "Crouching";
const char* const CaptureMaterialProps[] = {"_FadeStart", "_FadeEnd"};

// The next angle on the way to another, at a rate per second.
float TurnTowards(float from, float to, float rate, float deltaTime) {
    return from + Approach(rate, deltaTime) * DeltaAngle(from, to);
}
}

void PlayerCharacterModel::Awake() {
    _animator = gameObject.Get<Animator>();
    _footIK = gameObject.Get<PlayerFootIK>();
    _handIK = gameObject.Get<PlayerHandIK>();
    _lookIK = gameObject.Get<PlayerLookIK>();
    _ladderLimbs = gameObject.Get<PlayerLadderLimbs>();
}

void PlayerCharacterModel::Init(bool isOwned) {
    _isOwned = isOwned;
    _lowerBodyYaw = GetMotorRotation().EulerAngles().y;
    Dress();
    if (!isOwned) return;
    auto showIn = [this](bool picture) {
        _isInPicture = picture;
        Dress();
    };
    TimelapseRender::Begun().Add(this, [=](Camera&) { showIn(true); });
    TimelapseRender::Ended().Add(this, [=] { showIn(false); });
}

// Every frame

void PlayerCharacterModel::UpdateModel(const CharacterState& state, Vector2 moveInput, bool sprinting,
                                       Quaternion cameraRotation, float deltaTime) {
    _currentState = state;
    _rawMoveInput = IsHeldUp(moveInput, deltaTime) ? Vector2() : moveInput;
    _sprinting = sprinting;
    SetAnimatorParameters(deltaTime);
    Pose(cameraRotation, deltaTime);
    _wasGrounded = state.grounded;
}

// Players who push against a wall don't walk on the spot. Those who set off or turn back are slow for a moment, too.
bool PlayerCharacterModel::IsHeldUp(Vector2 moveInput, float deltaTime) {
    constexpr float Slow = 0.4f, Patience = 0.2f; // m/s at full tilt, s
    bool isSlow = _currentState.grounded && _currentState.stance != Stance::Ladder &&
                  _currentState.ownVelocity.Length() < Slow * moveInput.Length();
    _slowFor = isSlow ? _slowFor + deltaTime : 0;
    return _slowFor > Patience;
}

void PlayerCharacterModel::UpdateRemoteModel(Quaternion cameraRotation, Stance stance, float deltaTime) {
    // The stance arrives before the matching motion, so hands would let go of ladders too early.
    if (_animator->GetBool(OnLadder))
        stance = Stance::Ladder;
    else if (stance == Stance::Ladder)
        stance = Stance::Stand;
    _currentState = {.grounded = _animator->GetBool(Grounded) && !_animator->GetBool(Jumping),
                     .stance = stance};
    _rawMoveInput = {_animator->GetFloat(MoveX), _animator->GetFloat(MoveY)};
    Pose(cameraRotation, deltaTime);
}

// Players can run into each other's heads. By now, all heads and eyes are where they will be drawn, even in a fast cart.
void PlayerCharacterModel::LateUpdate() {
    if (_isOwned) return;
    const Camera* eyes = Camera::PlayerView();
    Vector3 middleOfHead = GetHeadBone().ToWorldPoint({0, 0.16f, 0});
    SetEyesWithin(eyes && Distance(eyes->transform.Position(), middleOfHead) < 0.28f);
}

void PlayerCharacterModel::Pose(Quaternion cameraRotation, float deltaTime) {
    Stance stance = _currentState.stance;
    _aimYaw = cameraRotation.EulerAngles().y;
    TurnLowerBody(deltaTime);
    bool walks = _currentState.grounded && (stance == Stance::Stand || stance == Stance::Crouch);
    transform.SetLocalPosition({0, _steadyHeight.Follow(GetMotorPosition().y, walks, deltaTime), 0});

    _lookIK->SetLookTarget(GetHeadBone().Position() + cameraRotation.Forward() * 10, 1);
    _lookIK->SetWeights(stance == Stance::Ladder || stance == Stance::Climb ? climbLook
                        : stance == Stance::Station                         ? _stationLook
                                                                            : standLook);
    if (_ladderLimbs->Climb(stance == Stance::Ladder, motorTransform->transform, deltaTime)) return;
    PlaceFeet();
    if (stance == Stance::Station) return; // the station places the hands
    _handIK->ReleaseLeftHand();
    _handIK->ReleaseRightHand();
}

void PlayerCharacterModel::TurnLowerBody(float deltaTime) {
    if (!_rotationLocked) _lowerBodyYaw = NextLowerBodyYaw(deltaTime);
    transform.SetRotation(Quaternion::Euler(0, _lowerBodyYaw, 0));
}

// While walking, the body faces where the player is looking. At rest, the feet only turn when the body is twisted too
// far.
float PlayerCharacterModel::NextLowerBodyYaw(float deltaTime) {
    Stance stance = _currentState.stance;
    float motorYaw = GetMotorRotation().EulerAngles().y, twist = DeltaAngle(_lowerBodyYaw, _aimYaw);
    // Once it starts turning on the spot, it continues until the twist is half of what triggered it.
    _turnsOnTheSpot = Abs(twist) > lowerBodyTurnThreshold * (_turnsOnTheSpot ? 0.52f : 1);

    if (stance == Stance::Station && _bodyRotationWeight < 1) {
        float target = motorYaw + _bodyRotationWeight * DeltaAngle(motorYaw, _aimYaw);
        return TurnTowards(_lowerBodyYaw, target, lowerBodyTurnSpeed, deltaTime);
    }
    if (stance == Stance::Ladder) {
        float turned = TurnTowards(_lowerBodyYaw, _aimYaw, lowerBodyTurnSpeed / 2, deltaTime);
        return motorYaw + Clamp(DeltaAngle(motorYaw, turned), -ladderLowerBodyLimit, ladderLowerBodyLimit);
    }
    if (_rawMoveInput.SqrLength() > 0.01f && _currentState.grounded)
        return TurnTowards(_lowerBodyYaw, _aimYaw, lowerBodyTurnSpeed, deltaTime);
    if (!_turnsOnTheSpot) return _lowerBodyYaw;
    float target = _aimYaw - Sign(twist) * lowerBodyTurnThreshold / 2;
    return TurnTowards(_lowerBodyYaw, target, lowerBodyTurnSpeed, deltaTime);
}

void PlayerCharacterModel::SetAnimatorParameters(float deltaTime) {
    Stance stance = _currentState.stance;
    bool moves = _rawMoveInput.SqrLength() > 0.001f;
    // Turns a stick's circle into a square: a full diagonal becomes (1, 1).
    float longer = Max(Abs(_rawMoveInput.x), Abs(_rawMoveInput.y));
    Vector2 move = longer > 0.001f ? _rawMoveInput * (_rawMoveInput.Length() / longer) : Vector2();
    float moveTime = moves ? moveDampTime : moveStopDampTime;
    _animator->SetFloat(MoveX, move.x, moveTime, deltaTime);
    _animator->SetFloat(MoveY, move.y, moveTime, deltaTime);
    _animator->SetFloat(Speed, !moves ? 0 : _sprinting ? 1 : 0.5f, speedDampTime, deltaTime);
    _animator->SetFloat(VerticalSpeedName, VerticalSpeed(), verticalSpeedDampTime, deltaTime);

    // Short hops don't count as falls; jumps are shown at once.
    bool falls = !_currentState.grounded && stance != Stance::Station && stance != Stance::Ragdoll;
    bool jumps = falls && stance != Stance::Ladder && !_pastPeak && _launchVelocityY > 1;
    _animator->SetBool(Jumping, jumps);
    _ungroundedTimer = falls ? _ungroundedTimer + deltaTime : 0;
    _animator->SetBool(Grounded, _ungroundedTimer < 0.1f);
    _animator->SetBool(OnLadder, stance == Stance::Ladder);
    _animator->SetFloat(LadderSpeed, stance == Stance::Ladder ? _rawMoveInput.y : 0);
    bool usesStation = stance == Stance::Station && _usesStation;
    _animator->SetBool(UsingStation, usesStation);
    _animator->SetBool(Sitting, usesStation && _sits);
    _animator->SetBool(Crouching, stance == Stance::Crouch);
}

// A jump's progress: 0 at its start, 0.5 at the top, 1 when falling as fast as it started.
float PlayerCharacterModel::VerticalSpeed() {
    if (_currentState.grounded) return 0;
    float speed = _currentState.velocity.y;
    if (_wasGrounded) {
        _pastPeak = false;
        _launchVelocityY = Max(speed, 0.01f);
    }
    if (speed <= 0) _pastPeak = true;
    float share = Clamp01(Abs(speed) / _launchVelocityY);
    if (!_pastPeak) return 0.5f * (1 - share);
    return speed > 0 ? 0.5f : 0.5f + 0.5f * share;
}

void PlayerCharacterModel::PlaceFeet() {
    bool isSeated = _currentState.stance == Stance::Station;
    bool onGround = isSeated ? _stationAllowsFootIK : _currentState.grounded;
    _footIK->SetGroundIKEnabled(onGround);
    _footIK->SetReplantEnabled(onGround && _rawMoveInput.SqrLength() <= 0.01f);
}

void PlayerCharacterModel::SetLowerBodyYaw(float yaw) {
    _lowerBodyYaw = yaw;
    _rotationLocked = true;
    transform.SetRotation(Quaternion::Euler(0, yaw, 0));
}

// Positions

Transform& PlayerCharacterModel::GetHeadBone() const { return *_animator->Bone(HumanBone::Head); }
Vector3 PlayerCharacterModel::GetEyePosition() const { return GetHeadBone().ToWorldPoint(eyeOffset); }
Vector3 PlayerCharacterModel::GetMotorPosition() const { return motorTransform->transform.Position(); }
Vector3 PlayerCharacterModel::GetSteadyPosition() const { return transform.Position(); }
Quaternion PlayerCharacterModel::GetMotorRotation() const { return motorTransform->transform.Rotation(); }

// Clothes

// The owner's own body fades close to the eyes. Eyes inside a body only see its arms.
void PlayerCharacterModel::Dress() {
    const std::shared_ptr<Material>& material = _isOwned ? firstPersonMaterial : thirdPersonMaterial;
    bool asOthersSee = ShowsAll(), armsOnly = ShowsArmsOnly();
    for (const auto& renderer : bodyRenderers) {
        if (!renderer) continue;
        if (material) renderer->materials = {material};
        for (const char* name : CaptureMaterialProps)
            if (_isOwned && (asOthersSee || armsOnly) && thirdPersonMaterial)
                renderer->Overrides().Set(name, thirdPersonMaterial->GetFloat(name));
            else
                renderer->Overrides().Remove(name);
        renderer->Overrides().Set("_ArmsOnly", armsOnly ? 1.5f : 0.0f);
    }
    for (const auto& accessory : accessories)
        if (accessory) accessory->SetActive(asOthersSee && !armsOnly);
}

void PlayerCharacterModel::SetEyesWithin(bool within) {
    if (std::exchange(_hasEyesWithin, within) != within) Dress();
}

void PlayerCharacterModel::SetEyesBack(Vector3 way) {
    bool climbs = _currentState.stance == Stance::Ladder; // players then watch their hands, past the sleeves
    _eyesBack = climbs ? Vector3() : way;
    for (const auto& renderer : bodyRenderers) {
        if (!renderer) continue;
        renderer->Overrides().Set("_EyesBack", _eyesBack.Length());
        renderer->Overrides().Set("_ArmsFrom", climbs ? 0.56f : 0.14f);
    }
}

void PlayerCharacterModel::ShowArms(Vector3 eyes, float share) {
    for (const auto& renderer : bodyRenderers) {
        if (!renderer) continue;
        renderer->Overrides().Set("_ArmsSeenFrom", Vector4(eyes, share));
        renderer->Overrides().Set("_ArmsBack", Vector4(_eyesBack, 0));
    }
}

void PlayerCharacterModel::ShowArmsInPlace() {
    for (const auto& renderer : bodyRenderers)
        for (const char* name : {"_ArmsSeenFrom", "_ArmsBack"})
            if (renderer) renderer->Overrides().Remove(name);
}

bool PlayerCharacterModel::ShowsChest() const {
    constexpr float HalfFaded = 0.05f;
    return !ShowsArmsOnly() && (ShowsAll() || _eyesBack.Length() < HalfFaded);
}

void PlayerCharacterModel::SetSpectatorLook(bool on) {
    if (_spectatorLook == on) return;
    _spectatorLook = on;
    Dress();
}

void PlayerCharacterModel::InitCoat(PlayerController& controller) {
    if (!coatRenderer) return;
    auto apply = [this, player = Ref(controller)] {
        if (player) coatRenderer->Overrides().Set("_CoatColor", CoatColors::Of(player->steamId));
    };
    controller.SteamIdChanged.Add(this, apply);
    CoatColors::AnyChanged().Add(this, [=, player = Ref(controller)](uint64_t who) {
        if (who == 0 || (player && who == player->steamId)) apply();
    });
    apply();
}

// Name and number on the back

void PlayerCharacterModel::InitNameTexture(PlayerController& controller) {
    LeaveController();
    _controller = controller;
    controller.SteamNameChanged.Add(this, [this] { ApplyNameTexture(); });
    controller.SteamIdChanged.Add(this, [this] { RequestAvatar(); });
    RequestAvatar();
}

void PlayerCharacterModel::RequestAvatar() {
    _avatar = nullptr;
    ApplyNameTexture();
    uint64_t id = _controller->steamId;
    SteamAvatarLoader::Request(id, [self = Ref(*this), id](const std::shared_ptr<Texture>& avatar) {
        if (!avatar || !self || !self->_controller || self->_controller->steamId != id) return;
        self->_avatar = avatar;
        self->ApplyNameTexture();
    });
}

void PlayerCharacterModel::LeaveController() {
    if (!_controller) return;
    _controller->SteamNameChanged.Remove(this);
    _controller->SteamIdChanged.Remove(this);
}

void PlayerCharacterModel::OnDestroy() { LeaveController(); }

void PlayerCharacterModel::ApplyNameTexture() {
    if (!_controller) return;
    std::string name = _controller->DisplayName();
    if (nameTag) nameTag->text = UpperCase(name);
    JerseyTextBaker* baker = JerseyTextBaker::Instance();
    int number = Clamp(_controller->index.Get(), 0, 98) + 1; // there is room for two digits
    std::shared_ptr<Texture> texture = baker ? baker->Bake(number, name, _avatar) : nullptr;
    if (!texture) return;
    for (const auto& renderer : bodyRenderers)
        if (renderer) renderer->Overrides().Set("_NameTex", texture);
}
