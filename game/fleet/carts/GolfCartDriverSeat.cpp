#include "game/fleet/carts/GolfCartDriverSeat.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/fleet/carts/GolfCart.h"
#include "game/input/ActiveInput.h"
#include "game/input/ControlGlyphs.h"
#include "game/input/InputPromptHelper.h"
#include "game/player/Player.h"

COMPONENT_CLASS(GolfCartDriverSeat) {
    FIELDS(cart, steeringWheelVisual, steeringWheelLocalAxis, steeringWheelMaxRotation,
           invertSteeringWheelDirection, leftHandGrip, rightHandGrip, rightHandHornGrip, hornHandBlendSpeed,
           lookIntoCurve);
    COMMAND(CmdSetDriveInput, AnyClient);
    COMMAND(CmdSetHorn, AnyClient);
}

void GolfCartDriverSeat::Awake() {
    Super::Awake();
    if (steeringWheelVisual) _steeringWheelRestRotation = steeringWheelVisual->transform.LocalRotation();
}

void GolfCartDriverSeat::AddPrompts(std::vector<std::string>& prompts) const {
    const Player* player = Player::Local();
    auto* actions = player ? const_cast<Player*>(player)->GameplayInput() : nullptr;
    if (!actions) return;
    auto add = [&](const char* one, const char* other, const char* label) {
        std::string glyph = InputPromptHelper::GetPartsGlyph(actions->Move, one, other);
        prompts.push_back(InputPromptHelper::Prompt(std::span(&glyph, 1), label));
    };
    add("up", "down", "Prompt_Drive");
    add("left", "right", "Prompt_Steer");
    prompts.push_back(ControlGlyphs::Prompt("jump", "Prompt_Horn"));
}

// The driver

void GolfCartDriverSeat::UpdateStation(Player&, const StationInput& input, float) {
    constexpr float Steps = 20; // so that a stick held still sends nothing
    Vector2 move{Round(input.move.x * Steps) / Steps, Round(input.move.y * Steps) / Steps};
    bool absolute = ActiveInput::UsingGamepad();
    if ((move - _lastSentInput).SqrLength() >= 1e-10f || absolute != _lastSentAbsolute) {
        _lastSentInput = move;
        _lastSentAbsolute = absolute;
        Send<&GolfCartDriverSeat::CmdSetDriveInput>(move, absolute);
    }
    if (!input.jumpHeld) _hornArmed = true;
    bool horn = input.jumpHeld && _hornArmed;
    if (std::exchange(_lastSentHorn, horn) != horn) Send<&GolfCartDriverSeat::CmdSetHorn>(horn);
}

void GolfCartDriverSeat::CmdSetDriveInput(Connection& sender, Vector2 input, bool absoluteSteer) {
    if (cart && IsOccupiedBy(sender)) cart->ServerSetInput(input.x, input.y, absoluteSteer);
}

void GolfCartDriverSeat::CmdSetHorn(Connection& sender, bool held) {
    if (cart && IsOccupiedBy(sender)) cart->ServerSetHorn(held);
}

void GolfCartDriverSeat::OnPlayerExit(Player&) {
    if (IsServer()) OnServerOccupantReleased();
    _lastSentInput = {};
    _lastSentAbsolute = _lastSentHorn = _hornArmed = false;
}

void GolfCartDriverSeat::OnServerOccupantReleased() {
    if (!cart) return;
    cart->ServerSetInput(0, 0, false);
    cart->ServerSetHorn(false);
}

// What players see of it

void GolfCartDriverSeat::Update() {
    Super::Update();
    if (!cart) return;
    _hornBlend +=
        ((cart->HornHeld() ? 1.0f : 0.0f) - _hornBlend) * Approach(hornHandBlendSpeed, Time::Delta());
    if (steeringWheelVisual) TurnSteeringWheel();
    if (CameraPoint()) LookIntoCurve();
}

void GolfCartDriverSeat::LookIntoCurve() {
    float speed = cart->SeenVelocity().Length();
    float share = Clamp01(speed / 2) * lookIntoCurve * (cart->IsReversing() ? 0.0f : 1.0f);
    CameraPoint()->SetLocalRotation(Quaternion::Euler(0, cart->CurrentSteerAngle() * share, 0));
}

void GolfCartDriverSeat::TurnSteeringWheel() {
    float share = cart->WheelTurnAngle() > 0.0001f ? cart->CurrentSteerAngle() / cart->WheelTurnAngle() : 0;
    float turn = share * steeringWheelMaxRotation * (invertSteeringWheelDirection ? -1.0f : 1.0f);
    steeringWheelVisual->transform.SetLocalRotation(_steeringWheelRestRotation *
                                                    Quaternion::AngleAxis(turn, steeringWheelLocalAxis));
}

std::optional<InteractionStation::Pose> GolfCartDriverSeat::GetLeftHandTarget() const {
    return PoseOf(leftHandGrip, true);
}

std::optional<InteractionStation::Pose> GolfCartDriverSeat::GetRightHandTarget() const {
    auto wheel = PoseOf(rightHandGrip, true), horn = PoseOf(rightHandHornGrip, false);
    if (!wheel || !horn) return wheel;
    return Pose{Lerp(wheel->position, horn->position, _hornBlend),
                Slerp(wheel->rotation, horn->rotation, _hornBlend), _hornBlend < 0.5f};
}
