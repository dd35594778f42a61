// What a player does in each frame: the owner reads input, moves and looks; the others follow.
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Physics.h"
#include "game/player/InteractionStation.h"
#include "game/player/Player.h"
#include "game/player/body/PlayerCharacterModel.h"
#include "game/player/body/PlayerLadderLimbs.h"
#include "game/player/camera/PlayerCamera.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/motor/PlayerCharacter.h"
#include "game/player/motor/PlayerLadder.h"
#include "game/settings/PlayerOptions.h"

#include <cmath>

namespace {
constexpr double CameraStateInterval = 1.0 / 30;
constexpr float RemoteCameraSmoothSpeed = 15;
}

void Player::Update() {
    if (!_initialized || !_character) return;
    if (IsServer()) CheckKnockout();
    if (!IsOwner()) return UpdateRemote();
    if (!_camera || !IsInputReady()) return;
    TrackGasFall();
    FinishRecovery();
    if (_isAsleepServer || _asleepStanding) return SleepFrame();
    if (_station) {
        StationFrame();
        return RelayCameraState();
    }
    CheckFall();

    // On a ladder, players face it.
    const PlayerLadder* ladder = _character->GetLadder();
    bool climbs = ladder && ladder->IsOnLadder();
    _camera->SetWallConstraint(climbs ? ladder->LadderNormal() : Vector3(), 90);
    _camera->UpdateRotation(ReadLook(), false);

    CharacterInput input = ReadCharacterInput();
    _character->UpdateInput(input);
    if (PlayerCharacterModel* model = _character->GetModel()) {
        model->UpdateModel(_character->GetState(), input.move, _character->IsSprinting(), input.rotation,
                           Time::Delta());
        UpdateItems();
        model->LadderLimbs().UpdateLadderIK();
    }
    RelayCameraState();
}

// A wheel steps once per notch, a button once per press. Some wheels, and touchpads, send many small parts of a notch.
float Player::ReadScroll(const InputAction& action) {
    bool isWheel = action.ActiveControl() && action.ActiveControl()->kind == ControlKind::Axis;
    if (!isWheel) return action.WasPressed() ? action.VectorWithTaps().x : 0;
    if (action.Value() * _notches < 0) _notches = 0; // the other way
    float whole = std::trunc(_notches += action.Value());
    _notches -= whole;
    return whole;
}

void Player::UpdateItems() {
    if (!_itemHolder || IsRagdolled()) return;
    const auto& actions = _inputActions->Gameplay;
    // A click can begin and end within one frame.
    auto isUsed = [](const InputAction& action) { return action.IsHeld() || action.WasPressed(); };
    PlayerItemHolder::Input input{.use = isUsed(actions.LeftHandUse),
                                  .secondaryUse = isUsed(actions.RightHandUse),
                                  .usePressed = actions.LeftHandUse.WasPressed(),
                                  .secondaryUsePressed = actions.RightHandUse.WasPressed(),
                                  .interact = actions.Interact.WasPressed(),
                                  .drop = actions.DropItem.WasPressed(),
                                  .dropHeld = actions.DropItem.IsHeld(),
                                  .dropReleased = actions.DropItem.WasReleased(),
                                  .scroll = ReadScroll(actions.ScrollStep)};
    const InputAction* slots[] = {&actions.Slot1, &actions.Slot2, &actions.Slot3, &actions.Slot4};
    for (int i = 0; i < 4; ++i)
        if (slots[i]->WasPressed()) input.slot = i;
    Quaternion rotation = _camera->transform.Rotation();
    Vector3 eye = _camera->transform.Position();
    if (_station) return _itemHolder->UpdateSeated(rotation, eye, input);
    _itemHolder->TakeOutAfterStation();
    _itemHolder->UpdateHolder(rotation, eye, input);
}

// Input

CharacterInput Player::ReadCharacterInput() {
    const auto& actions = _inputActions->Gameplay;
    Vector2 move = actions.Move.Vector();
    return {.rotation = _camera->transform.Rotation(),
            .cameraPosition = _camera->transform.Position(),
            .move = move,
            .jump = actions.Jump.WasPressed(),
            .jumpSustain = actions.Jump.IsHeld(),
            .sprint = ReadSprint(move),
            .crouch = ReadCrouch(),
            .leftHandUse = actions.LeftHandUse.IsHeld(),
            .rightHandUse = actions.RightHandUse.IsHeld()};
}

Vector2 Player::ReadLook() {
    Vector2 stick = _inputActions->Gameplay.LookStick.Vector();
    float tilt = Min(stick.Length(), 1);
    return _inputActions->Gameplay.Look.Vector() +
           stick.Normalized() * (Pow(tilt, stickLookExponent) * stickLookSpeed * Time::Delta());
}

bool Player::ReadSprint(Vector2 move) {
    const InputAction& action = _inputActions->Gameplay.Sprint;
    int64_t lastRead = std::exchange(_sprintReadFrame, Time::FrameNumber());
    if (lastRead != _sprintReadFrame - 1) _sprintLatched = false;
    if (!PlayerOptions::Current().ToggleSprintEnabled) {
        _sprintLatched = false;
        return action.IsHeld();
    }
    if (action.WasPressed()) _sprintLatched = !_sprintLatched;
    if (move.SqrLength() < 0.01f || _character->GetState().stance != Stance::Stand) _sprintLatched = false;
    return _sprintLatched;
}

bool Player::ReadCrouch() {
    const auto& actions = _inputActions->Gameplay;
    int64_t lastRead = std::exchange(_crouchReadFrame, Time::FrameNumber());
    _crouchHeldThroughExit = _crouchHeldThroughExit && actions.Crouch.IsHeld();
    if (_crouchHeldThroughExit) return _crouchLatched = false;
    Stance stance = _character->GetState().stance;
    if (lastRead != _crouchReadFrame - 1 || (stance != Stance::Stand && stance != Stance::Crouch))
        _crouchLatched = false;
    if (!PlayerOptions::Current().ToggleCrouchEnabled) {
        _crouchLatched = false;
        return actions.Crouch.IsHeld();
    }
    if (actions.Crouch.WasPressed()) _crouchLatched = !_crouchLatched;
    if (actions.Sprint.WasPressed()) _crouchLatched = false;
    return _crouchLatched;
}

// How others see the view and the stance

void Player::RelayCameraState() {
    _cameraStateSendTimer += double(Time::Delta());
    if (_cameraStateSendTimer < CameraStateInterval) return;
    _cameraStateSendTimer -= CameraStateInterval;
    Send<&Player::CmdSendCameraState>(_camera->transform.Rotation(), uint8_t(_character->GetState().stance),
                                      _character->IsSprinting());
}

void Player::CmdSendCameraState(Quaternion rotation, uint8_t stance, bool sprinting) {
    Send<&Player::RpcReceiveCameraState>(rotation, stance, sprinting);
}

void Player::RpcReceiveCameraState(Quaternion rotation, uint8_t stance, bool sprinting) {
    if (stance > uint8_t(Stance::Crouch)) return;
    _remoteCameraTarget = rotation.Normalized();
    _remoteStance = Stance(stance);
    _remoteSprinting = sprinting;
    if (_character) _character->ApplyRemoteStance(_remoteStance);
}

Quaternion Player::ViewRotation() const {
    return IsOwner() && _camera ? _camera->transform.Rotation() : _remoteCameraRotation;
}

void Player::UpdateRemote() {
    float deltaTime = Time::Delta();
    _remoteCameraRotation =
        Slerp(_remoteCameraRotation, _remoteCameraTarget, Approach(RemoteCameraSmoothSpeed, deltaTime));
    if (PlayerCharacterModel* model = _character->GetModel())
        model->UpdateRemoteModel(_remoteCameraRotation, _remoteStance, deltaTime);
    if (_station) {
        FollowSeat();
        PinToSeat();
        _station->UpdateStationRemote(deltaTime);
        PlaceStationHands();
    }
    if (_itemHolder) _itemHolder->UpdateHolderRemote(_remoteCameraRotation); // its hands keep hold of it
}

// The camera, when everything else is in place

// Where the view of a limp body starts. From a head on the floor, players would see through the floor.
static Vector3 AboveHead(Vector3 head, uint32_t solid) {
    constexpr float Lift = 0.2f;
    RaycastHit ceiling; // of whatever the body lies under
    bool isUnder = Physics::Raycast(head, Vector3::Up(), ceiling, 2 * Lift, solid, Physics::Triggers::Ignore);
    return head + Vector3(0, isUnder ? ceiling.distance / 2 : Lift, 0);
}

void Player::LateUpdate() {
    if (_initialized) PinToSeat();
    if (_initialized && _itemHolder) _itemHolder->UpdateLate();
    if (!_initialized || !IsOwner() || !_character || !_camera) return;
    PlayerCharacterModel* model = _character->GetModel();
    if (!model) return;
    const Transform* view = _station ? _station->CameraPoint() : nullptr;
    Vector3 eye = view ? view->Position() : model->GetEyePosition();
    _camera->UpdatePosition(eye, model->GetSteadyPosition(), model->GetMotorRotation());
    model->SetEyesWithin(IsRagdolled() || _camera->IsOverridden()); // or on their way out of it
    auto anchor = _character->GetCapsuleAxisPoint(eye);
    if (!anchor && IsRagdolled())
        anchor = AboveHead(model->GetHeadBone().Position(), _character->CollidableLayers());
    model->SetEyesBack(anchor ? _camera->ResolveCollision(*anchor, _character->CollidableLayers(), transform)
                              : Vector3());
}
