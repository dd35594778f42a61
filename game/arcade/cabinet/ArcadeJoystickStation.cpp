#include "game/arcade/cabinet/ArcadeJoystickStation.h"

#include "engine/objects/GameObject.h"
#include "game/facility/BadgeReader.h"
#include "game/input/ControlGlyphs.h"
#include "game/player/Player.h"

COMPONENT_CLASS(ArcadeJoystickStation) {
    FIELDS(badgeReader, joystickTransform, joystickHandTarget, joystickHand, joystickTiltAngle,
           joystickSmooth, buttonHandTarget, buttonTransform, buttonPressDepth, buttonSmooth,
           buttonPressSound, buttonReleaseSound);
    COMMAND(CmdSetInput, AnyClient);
}

void ArcadeJoystickStation::Awake() {
    Super::Awake();
    if (!buttonTransform) return;
    _buttonRest = buttonTransform->transform.LocalPosition();
    _buttonWay = buttonTransform->transform.LocalRotation() * Vector3(0, -1, 0);
}

// The player

bool ArcadeJoystickStation::OnCanEnter(Player& player) {
    return badgeReader && (badgeReader->HasBadge() || badgeReader->CanInteract(*player.GetItemHolder()));
}

void ArcadeJoystickStation::OnPlayerEnter(Player& player) {
    _shownButton = false;
    if (&player != Player::Local()) return;
    badgeReader->SignIn(player);
    _local = {};
}

void ArcadeJoystickStation::OnPlayerExit(Player&) {
    if (IsServer()) OnServerOccupantReleased();
}

void ArcadeJoystickStation::OnServerOccupantReleased() {
    SetInput(0, 0, false);
    _buttonPresses = 0;
}

void ArcadeJoystickStation::AddPrompts(std::vector<std::string>& prompts) const {
    prompts.push_back(ControlGlyphs::Prompt("Move", "Prompt_Joystick"));
    prompts.push_back(ControlGlyphs::Prompt("primary", "Prompt_Button"));
}

// Its hands

void ArcadeJoystickStation::UpdateStation(Player&, const StationInput& input, float deltaTime) {
    _local.horizontal = input.move.x, _local.vertical = input.move.y;
    _local.presses |= input.movePressed;
    // On slow machines, a press can begin and end within a frame, or begin in the frame in which the last one ended.
    bool isPress = (input.jumpPressed && !input.useHeld) || (input.usePressed && !input.jumpHeld);
    bool wasDown = std::exchange(_local.button, isPress || input.jumpHeld || input.useHeld);
    auto tell = [&](bool button) {
        Send<&ArcadeJoystickStation::CmdSetInput>(_local.vertical, _local.horizontal, button);
    };
    if (wasDown && isPress) tell(false);
    if (isPress || _local.button != wasDown || _reports.IsDue()) tell(_local.button);
    Show(_local.vertical, _local.horizontal, _local.button, deltaTime);
}

void ArcadeJoystickStation::UpdateStationRemote(float deltaTime) {
    Show(_vertical, _horizontal, _button, deltaTime);
}

int ArcadeJoystickStation::TakeDirectionPresses() {
    int presses = std::exchange(_local.presses, 0);
    return IsLocalOccupant() ? presses : 0;
}

// After a hiccup on the line, a press and its release can arrive together; the press still counts.
void ArcadeJoystickStation::CmdSetInput(Connection& sender, float vertical, float horizontal, bool button) {
    constexpr int MostAtOnce = 5;
    if (!IsOccupiedBy(sender)) return;
    if (button && !_button) _buttonPresses = std::min(_buttonPresses + 1, MostAtOnce);
    SetInput(vertical, horizontal, button);
}

bool ArcadeJoystickStation::TakeButtonPress() {
    if (_buttonPresses == 0) return false;
    --_buttonPresses;
    return true;
}

void ArcadeJoystickStation::SetInput(float vertical, float horizontal, bool button) {
    auto within = [](float value) {
        return value >= -1 ? Min(value, 1) : value < -1 ? -1.0f : 0.0f;
    }; // no NaN
    _vertical = within(vertical), _horizontal = within(horizontal);
    _button = button;
}

// Looks

void ArcadeJoystickStation::Show(float vertical, float horizontal, bool button, float deltaTime) {
    _tilt =
        Lerp(_tilt, Vector2(vertical, horizontal) * joystickTiltAngle, Clamp01(joystickSmooth * deltaTime));
    if (joystickTransform)
        joystickTransform->transform.SetLocalRotation(Quaternion::Euler(_tilt.x, 0, -_tilt.y));
    if (!buttonTransform) return;
    if (std::exchange(_shownButton, button) != button)
        SoundFX::PlayAt(button ? buttonPressSound : buttonReleaseSound,
                        buttonTransform->transform.Position());
    _depth = Lerp(_depth, button ? buttonPressDepth : 0, Clamp01(buttonSmooth * deltaTime));
    buttonTransform->transform.SetLocalPosition(_buttonRest + _buttonWay * _depth);
}

std::optional<InteractionStation::Pose> ArcadeJoystickStation::GetLeftHandTarget() const {
    return joystickHand == HoldHand::Left ? PoseOf(joystickHandTarget, true)
                                          : PoseOf(buttonHandTarget, false);
}

std::optional<InteractionStation::Pose> ArcadeJoystickStation::GetRightHandTarget() const {
    return joystickHand == HoldHand::Left ? PoseOf(buttonHandTarget, false)
                                          : PoseOf(joystickHandTarget, true);
}
