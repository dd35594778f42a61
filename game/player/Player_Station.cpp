// A player at a station: the seat holds the body, and the station gets the input.
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/player/InteractionStation.h"
#include "game/player/Player.h"
#include "game/player/body/PlayerCharacterModel.h"
#include "game/player/body/PlayerHandIK.h"
#include "game/player/camera/PlayerCamera.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/motor/PlayerCharacter.h"

bool Player::IsAtScreen() {
    const Player* player = Local();
    return player && player->_station && player->_station->UsesDefaultLens();
}

// Entering and leaving, on every peer

void Player::OnStationEntered(InteractionStation& station) {
    _station = station;
    if (!_character) return;
    const Transform* seat = station.SeatPoint();
    if (seat) _character->EnterStation(seat->Position(), seat->Rotation());
    if (PlayerCharacterModel* model = _character->GetModel()) {
        model->SetBodyRotationWeight(station.BodyRotationWeight());
        model->SetStationLookWeights({station.StationLookBodyWeight(), station.StationLookHeadWeight(),
                                      station.StationLookEyesWeight(), station.StationLookClampWeight()});
        model->TakeStationPose(station.IsSitting());
        model->SetStationAllowsFootIK(station.AllowFootIK());
    }
    if (!IsOwner() || !_camera) return;
    _camera->SetStationConstraint(station.GetLookDirection(), station.LookAngleLimit(),
                                  station.LookSensitivityMultiplier());
    _camera->SetWallConstraint({}, -1);
    _camera->UseDefaultLens = station.UsesDefaultLens();
    _camera->DefaultLensShare = station.LensShare();
}

void Player::OnStationExited(InteractionStation& station) {
    if (_station != &station) return;
    _station = nullptr;
    if (!_character) return;
    _character->ExitStation(station.ExitPoint());
    if (PlayerCharacterModel* model = _character->GetModel()) {
        model->SetBodyRotationWeight(1);
        model->LeaveStationPose();
        model->SetStationAllowsFootIK(false);
        if (auto* hands = model->gameObject.Get<PlayerHandIK>()) {
            hands->ReleaseLeftHand();
            hands->ReleaseRightHand();
        }
    }
    if (!IsOwner() || !_camera) return;
    _camera->ClearStationConstraint();
    _camera->UseDefaultLens = false;
}

void Player::RequestExitStation() {
    if (!_station) return;
    _crouchHeldThroughExit = true;
    _station->RequestExit(*this);
}

// The owner's frame

void Player::StationFrame() {
    const auto& actions = _inputActions->Gameplay;
    Ref<InteractionStation> station = _station;
    StationInput input{.look = ReadLook(),
                       .move = ReadStationMove(),
                       .movePressed = ReadStationMovePresses(),
                       .jumpPressed = actions.Jump.WasPressed(),
                       .jumpHeld = actions.Jump.IsHeld(),
                       .usePressed = actions.LeftHandUse.WasPressed(),
                       .useHeld = actions.LeftHandUse.IsHeld(),
                       .useReleased = actions.LeftHandUse.WasReleased(),
                       .secondaryUsePressed = actions.RightHandUse.WasPressed(),
                       .secondaryUseReleased = actions.RightHandUse.WasReleased()};
    FollowSeat();
    _camera->UpdateStationTarget(station->GetLookDirection());
    station->UpdateStation(*this, input, Time::Delta());
    if (_station != station) return;
    _camera->UpdateRotation(input.look, station->LookDrivesCursor());
    _character->GetModel()->UpdateModel(_character->GetState(), {}, false, _camera->transform.Rotation(),
                                        Time::Delta());
    PlaceStationHands();
    UpdateItems();

    bool exits = actions.ExitStation.WasPressed() && !StationClaims(actions.ExitStation);
    bool escapes = !station->InteractExits() && Input::Current().WasPressed(Key::Escape);
    if (exits || escapes) return RequestExitStation();
    if (!actions.Interact.WasPressed() || StationClaims(actions.Interact)) return;
    bool used = _itemHolder && _itemHolder->TryInteract();
    if (!used && station->InteractExits()) RequestExitStation();
}

bool Player::StationClaims(const InputAction& action) const {
    const InputControl* control = _station ? action.ActiveControl() : nullptr;
    return control && control->key != Key::None && _station->ClaimsKey(control->key);
}

Vector2 Player::ReadStationMove() const {
    const auto& actions = _inputActions->Gameplay;
    Vector2 move = actions.Move.Vector() + actions.StationDPad.Vector();
    return move.Length() > 1 ? move.Normalized() : move;
}

int Player::ReadStationMovePresses() const {
    static const std::pair<const char*, int> bits[] = {{"up", 1}, {"right", 2}, {"down", 4}, {"left", 8}};
    int pressed = 0;
    for (const InputBinding& binding : _inputActions->Gameplay.Move.Bindings())
        for (const InputControl* control : binding.Controls())
            for (auto [part, bit] : bits)
                if (binding.part == part && control->WasPressed()) pressed |= bit;
    return pressed;
}

// The seat can move, and takes the body along

void Player::FollowSeat() {
    if (const Transform* seat = _station->SeatPoint())
        _character->SetStationTarget(seat->Position(), seat->Rotation());
}

void Player::PinToSeat() {
    const Transform* seat = _station ? _station->SeatPoint() : nullptr;
    if (seat && !_character->IsSnappingToStation()) transform.SetPose(seat->Position(), seat->Rotation());
}

// A station says where the hands belong relative to its seat, which the body might not have reached yet.
void Player::PlaceStationHands() {
    auto* hands = _character->GetModel()->gameObject.Get<PlayerHandIK>();
    if (!hands || !_station) return;
    hands->ReleaseLeftHand();
    hands->ReleaseRightHand();
    auto place = [&](HoldHand hand, std::optional<InteractionStation::Pose> target) {
        if (!target) return;
        const Transform* seat = _station->SeatPoint();
        if (seat && !_character->IsSnappingToStation()) {
            Quaternion turn = transform.Rotation() * seat->Rotation().Inverse();
            target->position = transform.Position() + turn * (target->position - seat->Position());
            target->rotation = turn * target->rotation;
        }
        if (target->isHandle)
            hands->Hold(hand, target->position, target->rotation);
        else
            hands->Touch(hand, target->position, target->rotation);
    };
    place(HoldHand::Left, _station->GetLeftHandTarget());
    place(HoldHand::Right, _station->GetRightHandTarget());
}
