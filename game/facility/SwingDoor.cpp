/*
 * Swings the door between two rotations. RpcSwing animates it, switches the visuals and the layer,
 * and sets off the pusher, while Snap takes on the present state at once. Both get their target
 * from Pose, which builds on the rotation that Awake stored.
 */
#include "game/facility/SwingDoor.h"

#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Tween.h"

COMPONENT_CLASS(SwingDoor) {
    PRIVATE_FIELDS(openAngle, openDuration, closeDuration, durationJitter, openEase, closeEase, closedVisual,
                   openVisual, pusher, pusherDuration);
    RPC(RpcSwing);
}

void SwingDoor::Awake() {
    // The door has to be placed closed, as this rotation and layer are what closing returns to.
    _closedEuler = transform.LocalRotation().EulerAngles();
    _closedLayer = gameObject.Layer();
    if (_pusher) _pusher->SetActive(false);
    ShowVisual(false);
}

Quaternion SwingDoor::Pose(bool open) const {
    return Quaternion::Euler(_closedEuler + Vector3(0, open ? _openAngle : 0, 0));
}

void SwingDoor::ShowVisual(bool open) {
    if (_closedVisual) _closedVisual->SetActive(!open);
    if (_openVisual) _openVisual->SetActive(open);
}

void SwingDoor::LetPlayersPass(bool pass) {
    gameObject.SetLayer(pass ? Layers::Number("OpenDoors") : _closedLayer);
}

void SwingDoor::Snap() {
    transform.SetLocalRotation(Pose(IsOpen()));
    LetPlayersPass(IsOpen());
    ShowVisual(IsOpen());
}

void SwingDoor::RpcSwing(bool open) {
    // The new swing starts from the present rotation, so a door reversed halfway turns back
    // without a jump.
    CancelTweens(gameObject);
    ShowVisual(open);
    // Players can pass during both swings. Only the end of a closing swing makes the door solid
    // again.
    LetPlayersPass(true);
    float seconds = open ? _openDuration : _closeDuration;
    // A negative jitter counts as none. By default, opening takes between 0.4 and 0.8 s.
    float jitter = Max(_durationJitter, 0);
    StartTween(gameObject, transform.LocalRotation(), Pose(open), seconds + Dice().Float(-jitter, jitter),
               [this](Quaternion rotation) { transform.SetLocalRotation(rotation); },
               {.ease = open ? _openEase : _closeEase, .done = [this, open] { LetPlayersPass(open); }});
    Push(seconds);
    (open ? OnOpened : OnClosed).Raise();
}

// Starts flat and grows to full depth, then stays for half the swing's time without jitter. By
// default that is 0.3 + 0.3 s when opening and 0.3 + 0.2 s when closing.
void SwingDoor::Push(float swingSeconds) {
    if (!_pusher) return;
    CancelTweens(*_pusher);
    _pusher->transform.SetLocalScale({1, 1, 0});
    _pusher->SetActive(true);
    StartTween(*_pusher, Vector3(1, 1, 0), Vector3::One(), _pusherDuration,
               [pusher = _pusher](Vector3 scale) { pusher->transform.SetLocalScale(scale); },
               {.ease = Ease::OutQuad, .done = [pusher = _pusher, swingSeconds] {
                    CallLater(*pusher, swingSeconds / 2, [pusher] { pusher->SetActive(false); });
                }});
}
