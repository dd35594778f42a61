/*
 * Takes the local player's lens out of the head and flies it by keyboard, mouse or gamepad. Enter
 * saves the lens's resting pose and claims the keys; Exit gives both back, whether the flight ends
 * by a toggle, by disabling, by a cutscene or by the loss of the player. In between, LateUpdate
 * leads each frame through three steps: ReadDevices gathers a Wish, Steer moves the targets by it,
 * and Follow eases the lens towards those targets.
 */
#include "game/commands/FreeCam.h"

#include "engine/base/Log.h"
#include "engine/data/Format.h"
#include "engine/input/Input.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/render/Camera.h"
#include "game/hud/PlayerHUD.h"
#include "game/player/Player.h"
#include "game/player/PlayerKeys.h"
#include "game/player/camera/CinematicSequence.h"
#include "game/player/camera/PlayerCamera.h"
#include "game/settings/PlayerOptions.h"

COMPONENT_CLASS(FreeCam) {
    FIELDS(moveSpeed, fastMultiplier, speedStep, speedRange, stickLookSpeed, zoomSpeed, fovRange,
           positionSmoothTime, lookSmoothTime, zoomSmoothTime);
}

// One value for each peer, so the static Active() answers for the peer that asks.
static PeerLocal<bool> s_active;

bool FreeCam::Active() { return *s_active; }

void FreeCam::OnEnable() {
    CinematicSequence::Starting().Add(this, [this] { Exit(); }); // cutscenes begin with the player's own eyes
}

void FreeCam::OnDisable() {
    // The handler holds a bare this, so it must not outlive the component.
    CinematicSequence::Starting().Remove(this);
    Exit();
}

void FreeCam::Enter() {
    Player* player = Player::Local();
    if (!player) return LogWarning("[FreeCam] no local player");
    Camera* lens = player->ViewCamera();
    if (!player->GetCamera() || !lens) return LogWarning("[FreeCam] local player has no camera");
    // During a cutscene the lens isn't at rest, and Exit would later put it back to the wrong
    // pose.
    if (player->GetCamera()->IsOverridden()) return LogWarning("[FreeCam] camera overridden by a cutscene");

    _player = player;
    _lens = lens;
    // Kept relative to the rig, since the body can be moved during the flight and a place in the
    // world would then be out of date.
    _restPosition = lens->transform.LocalPosition();
    _restRotation = lens->transform.LocalRotation();
    _restFov = lens->fieldOfView;
    if (_speed == 0) _speed = moveSpeed;
    _place = _targetPlace = lens->transform.Position();
    _velocity = {};
    Vector3 forward = lens->transform.Forward();
    // Turns the direction back into angles: forward (1, 0, 0) gives a yaw of 90, and a forward.y
    // of 0.5 gives a pitch of -30, because looking up is negative. The clamp keeps rounding just
    // above 1 from making Asin return NaN.
    _yaw.Rest(Atan2(forward.x, forward.z) * RadToDeg);
    _pitch.Rest(-Asin(Clamp(forward.y, -1.0f, 1.0f)) * RadToDeg);
    _fov.Rest(_restFov);

    PlayerKeys::Hold(PlayerKeys::FreeCam, true);
    if (PlayerHUD* hud = PlayerHUD::Instance()) hud->SetCinematic(true);
    *s_active = true;
    LogInfo("[FreeCam] ON, speed {} m/s", FormatValue(_speed, "0.##"));
}

void FreeCam::Exit() {
    // Tests and clears the flag in one step, so the many callers of Exit can't undo a flight
    // twice.
    if (!std::exchange(*s_active, false)) return;
    PlayerKeys::Hold(PlayerKeys::FreeCam, false);
    if (_player) {
        _player->SetSpectatorLook(false);
        PlayerHUD* hud = PlayerHUD::Instance();
        // A sequence that is playing keeps the HUD in cinematic mode.
        if (hud && !CinematicSequence::AnyPlaying()) hud->SetCinematic(false);
    }
    if (_lens) {
        _lens->transform.SetLocalPosition(_restPosition);
        _lens->transform.SetLocalRotation(_restRotation);
        _lens->fieldOfView = _restFov;
    }
    _player = nullptr;
    _lens = nullptr;
    LogInfo("[FreeCam] OFF");
}

// After the player's own eyes have moved.
void FreeCam::LateUpdate() {
    if (!Active()) return;
    // Whoever overrides the camera now owns the lens; moving it further would fight over it.
    if (!_player || !_lens || _player->GetCamera()->IsOverridden()) return Exit();

    float dt = Time::UnscaledDelta();
    // When something else, such as a menu, holds the keys too, steering stops, but Follow still
    // runs, so the view settles at its last target and stays out of the head.
    if (PlayerKeys::OnlyHeldBy(PlayerKeys::FreeCam)) Steer(ReadDevices(dt), dt);
    Follow(dt);
}

FreeCam::Wish FreeCam::ReadDevices(float dt) const {
    const Input& input = Input::Current();
    // Held keys become 0 or 1, so opposite keys cancel out.
    auto key = [&](Key key) { return float(input.IsHeld(key)); };
    Wish wish{.move = {key(Key::D) - key(Key::A), key(Key::E) - key(Key::Q), key(Key::W) - key(Key::S)},
              .zoom = key(Key::DownArrow) - key(Key::UpArrow),
              .hurries = input.IsHeld(Key::LeftShift)};
    if (const InputDevice* mouse = input.Latest("Mouse")) {
        // The mouse reports a distance already covered in this frame, so there is no dt here. The
        // stick below reports a rate: at 90 degrees a second, a frame of 1/60 s turns 1.5 degrees.
        wish.look = mouse->Find("delta")->Vector() * PlayerOptions::Current().LookSensitivity;
        float scroll = mouse->Find("scroll")->Vector().y;
        // Only the direction of the scroll counts, since its size differs between devices.
        wish.speedSteps = float((scroll > 0) - (scroll < 0));
    }
    if (const InputDevice* pad = input.Latest("Gamepad")) {
        auto value = [&](const char* control) { return pad->Find(control)->Value(); };
        auto pressed = [&](const char* control) { return float(pad->Find(control)->WasPressed()); };
        Vector2 stick = pad->Find("leftStick")->Vector();
        wish.look += pad->Find("rightStick")->Vector() * (stickLookSpeed * dt);
        wish.move += Vector3(stick.x, value("rightTrigger") - value("leftTrigger"), stick.y);
        wish.speedSteps += pressed("rightShoulder") - pressed("leftShoulder");
        wish.zoom += value("dpad/down") - value("dpad/up");
        wish.hurries |= pad->Find("leftStickPress")->IsHeld();
    }
    return wish;
}

void FreeCam::Steer(const Wish& wish, float dt) {
    // Steps multiply, so they feel alike at low and high speed: with the defaults, three steps up
    // from 3 m/s give 3 * 1.25^3 = 5.86 m/s.
    if (wish.speedSteps != 0)
        _speed = Clamp(_speed * Pow(speedStep, wish.speedSteps), speedRange.x, speedRange.y);
    _yaw.target += wish.look.x;
    _pitch.target = Clamp(_pitch.target - wish.look.y, -89.0f, 89.0f);

    // Forward follows the view, pitch included, while up and down stay vertical in the world.
    Vector3 way = Quaternion::Euler(_pitch.target, _yaw.target, 0) * Vector3(wish.move.x, 0, wish.move.z);
    way.y += wish.move.y;
    // W with D has length 1.41 and is cut to 1, so diagonals aren't faster; a half-tilted stick
    // stays below 1 and flies slowly.
    if (way.SqrLength() > 1) way = way.Normalized();
    _targetPlace += way * (_speed * (wish.hurries ? fastMultiplier : 1) * dt);
    _fov.target = Clamp(_fov.target + wish.zoom * zoomSpeed * dt, fovRange.x, fovRange.y);
}

void FreeCam::Follow(float dt) {
    auto ease = [dt](Eased& value, float time) {
        value.now =
            time > 0 ? SmoothDampAngle(value.now, value.target, value.velocity, time, dt) : value.target;
    };
    _place = positionSmoothTime > 0 ? SmoothDamp(_place, _targetPlace, _velocity, positionSmoothTime, dt)
                                    : _targetPlace;
    ease(_yaw, lookSmoothTime);
    ease(_pitch, lookSmoothTime);
    ease(_fov, Max(zoomSmoothTime, 1e-4f));
    constexpr float OutOfHead = 0.7f; // nearer, the player's own mask and hat would be in the way
    // Where the eyes would be without the flight, worked out from the rig because the lens itself
    // is elsewhere.
    Vector3 eyes = _lens->transform.Parent()->ToWorldPoint(_restPosition);
    _player->SetSpectatorLook(Distance(_place, eyes) > OutOfHead);
    // Set anew in each frame, because the lens is still a child of the rig and moves along with
    // it.
    _lens->transform.SetPose(_place, Quaternion::Euler(_pitch.now, _yaw.now, 0));
    _lens->fieldOfView = _fov.now;
}
