// The pointer on the screen, the keys, and the hands at both.
#include "engine/input/Input.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/render/Camera.h"
#include "engine/render/Screen.h"
#include "engine/ui/layout/RectTransform.h"
#include "game/computer/ComputerStation.h"
#include "game/computer/ComputerSystem.h"
#include "game/input/ActiveInput.h"
#include "game/player/Player.h"
#include "game/settings/PlayerOptions.h"

namespace {
constexpr float RemoteCursorSmoothSpeed = 20;
constexpr float PadReferenceHeight = 1080; // the screen height at which sticks move at their nominal speed
}

void ComputerStation::UpdateStation(Player& player, const StationInput& input, float deltaTime) {
    StationInput forApps = input;
    if (!keyboardOnly) {
        MovePointer(player, input);
        Click(input);
        // A press on a button does nothing else: giving up a puzzle doesn't also make a move in it.
        forApps.usePressed &= !computerSystem->IsPressing();
    }
    for (ComputerApp* app : AllApps()) app->OnStationInput(forApps);
    Type(deltaTime);
}

void ComputerStation::UpdateStationRemote(float deltaTime) {
    if (!keyboardOnly) {
        remoteCursorSmoothed = Lerp(remoteCursorSmoothed, syncedCursorPosition.Get(),
                                    Approach(RemoteCursorSmoothSpeed, deltaTime));
        PlaceCursor(remoteCursorSmoothed);
    }
    AdvanceHands(deltaTime);
}

// The pointer

// It moves as many pixels on the player's screen as the mouse does.
void ComputerStation::MovePointer(const Player& player, const StationInput& input) {
    MeasureScreen(player.ViewCamera());
    Vector2 way = input.look;
    if (ActiveInput::UsingGamepad()) way *= Screen::Size().y / PadReferenceHeight;
    Vector2 place = cursorPosition + way * _unitsPerPixel * PlayerOptions::Current().CursorSpeedScale;
    Rect screen = screenRect->GetRect();
    // Its tip is at its top left; the rest mustn't disappear behind the monitor's frame.
    Vector2 middle = cursorRect->GetRect().Center();
    place.x = Clamp(place.x, screen.x, screen.x + screen.width - middle.x);
    place.y = Clamp(place.y, screen.y - middle.y, screen.y + screen.height);
    PlaceCursor(place);
    cursorPosition = place;
    if (place != syncedCursorPosition && _reports.IsDue()) Send<&ComputerStation::CmdSyncCursor>(place);
}

void ComputerStation::MeasureScreen(const Camera* eyes) {
    if (!eyes) return;
    Vector3 corners[4];
    screenRect->WorldCorners(corners);
    auto pixels = [&](int to) {
        Vector3 from = eyes->WorldToScreen(corners[0]), end = eyes->WorldToScreen(corners[to]);
        return Distance(Vector2(from.x, from.y), Vector2(end.x, end.y));
    };
    float width = pixels(3), height = pixels(1);
    if (width >= 1 && height >= 1)
        _unitsPerPixel = {screenRect->Size().x / width, screenRect->Size().y / height};
}

void ComputerStation::PlaceCursor(Vector2 place) {
    Rect screen = screenRect->GetRect();
    cursorRect->SetAnchoredPosition(place - screen.Center());
    if (!mouseObject || !mouseAreaCenter) return;
    Vector2 share = place - screen.Center();
    share = {share.x / screen.width, share.y / screen.height};
    mouseObject->transform.SetPosition(
        mouseAreaCenter->transform.ToWorldPoint({-share.x * mouseAreaSize.x, 0, -share.y * mouseAreaSize.y}));
}

void ComputerStation::Click(const StationInput& input) {
    ComputerSystem& screen = *computerSystem;
    auto press = [&](PointerButton button) {
        screen.MouseDown(cursorPosition, button);
        SoundFX::PlayAt(mouseClickSound,
                        mouseObject ? mouseObject->transform.Position() : transform.Position());
    };
    if (input.usePressed)
        press(PointerButton::Left);
    else if (input.useHeld)
        screen.MouseDrag(cursorPosition);
    else if (!input.useReleased)
        screen.MouseMove(cursorPosition);
    if (input.useReleased) screen.MouseUp(cursorPosition, PointerButton::Left);
    if (input.secondaryUsePressed) press(PointerButton::Right);
    if (input.secondaryUseReleased) screen.MouseUp(cursorPosition, PointerButton::Right);
}

void ComputerStation::CmdSyncCursor(Connection& sender, Vector2 cursor) {
    if (IsOccupiedBy(sender)) syncedCursorPosition = cursor;
}

Vector3 ComputerStation::CursorWorldPosition() const {
    return (cursorRect ? cursorRect->transform : transform).Position();
}

// The keyboard

void ComputerStation::BeginTyping() {
    if (!keyboardAreaCenter) return;
    if (keyboardPoint) leftHand = RestingHand(keyboardOnly ? -0.25f : 0, *keyboardPoint);
    if (keyboardOnly && rightKeyboardPoint) rightHand = RestingHand(0.25f, *rightKeyboardPoint);
    nextKeystrokeRight = _isKeyStruck = false;
    if (!IsLocalOccupant()) return;
    Input::Current().buttonPressed.Add(
        this, [this](const InputControl& control) { _isKeyStruck |= control.device.layout.Is("Keyboard"); });
    Input::Current().textTyped.Add(this, [this](std::string_view text) {
        if (computerSystem) computerSystem->OnTextInput(text);
    });
}

void ComputerStation::EndTyping() {
    Input::Current().buttonPressed.Remove(this);
    Input::Current().textTyped.Remove(this);
}

void ComputerStation::Type(float deltaTime) {
    keystrokeCommandCooldown = Max(keystrokeCommandCooldown - deltaTime, 0);
    if (std::exchange(_isKeyStruck, false) && keystrokeCommandCooldown <= 0) {
        bool right = keyboardOnly && nextKeystrokeRight;
        nextKeystrokeRight = !nextKeystrokeRight;
        Strike(right);
        Send<&ComputerStation::CmdTriggerKeystroke>(right);
        keystrokeCommandCooldown = keystrokeDuration * (keyboardOnly ? 0.5f : 1);
    }
    AdvanceHands(deltaTime);
}

void ComputerStation::CmdTriggerKeystroke(Connection& sender, bool right) {
    if (IsOccupiedBy(sender)) Send<&ComputerStation::RpcKeystroke>(right);
}

// A hand that is still moving ignores it.
void ComputerStation::Strike(bool right) {
    TypingHand& hand = right ? rightHand : leftHand;
    if (!keyboardAreaCenter || (right && !keyboardOnly) || hand.time < keystrokeDuration) return;
    SoundFX::PlayAt(keyboardClickSound, keyboardAreaCenter->transform.Position());
    Random& random = Dice();
    hand.from = hand.to;
    hand.to = KeySpot(random.Float(right ? 0 : -0.5f, right || !keyboardOnly ? 0.5f : 0),
                      random.Float(-0.5f, 0.5f));
    hand.time = 0;
}

// Hands

ComputerStation::TypingHand ComputerStation::RestingHand(float side, const GameObject& grip) const {
    Vector3 spot = KeySpot(side, 0);
    return {spot, spot, grip.transform.Rotation()};
}

Vector3 ComputerStation::KeySpot(float x, float z) const {
    return keyboardAreaCenter->transform.ToWorldPoint({x * keyboardAreaSize.x, 0, z * keyboardAreaSize.y});
}

void ComputerStation::AdvanceHands(float deltaTime) {
    leftHand.time += deltaTime, rightHand.time += deltaTime;
}

InteractionStation::Pose ComputerStation::HandPose(const TypingHand& hand) const {
    float share = Clamp01(hand.time / keystrokeDuration);
    Vector3 lift = keyboardAreaCenter->transform.Up() * (4 * share * (1 - share) * keyboardHandLift);
    return {Lerp(hand.from, hand.to, share) + lift, hand.rotation};
}

std::optional<InteractionStation::Pose> ComputerStation::GetLeftHandTarget() const {
    if (!keyboardAreaCenter || !keyboardPoint) return {};
    return HandPose(leftHand);
}

std::optional<InteractionStation::Pose> ComputerStation::GetRightHandTarget() const {
    if (keyboardOnly && keyboardAreaCenter && rightKeyboardPoint) return HandPose(rightHand);
    if (keyboardOnly || !mouseHandTarget) return {};
    return Pose{mouseHandTarget->transform.Position(), mouseHandTarget->transform.Rotation()};
}
