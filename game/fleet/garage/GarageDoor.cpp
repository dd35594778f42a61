#include "game/fleet/garage/GarageDoor.h"

#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Tween.h"
#include "game/fleet/carts/GolfCart.h"

COMPONENT_CLASS(GarageDoor) {
    PRIVATE_FIELDS(panel, slideDistance, openDuration, closeDuration, openCurve, closeCurve, openDelay,
                   openSound, closeSound, soundEmitter);
    RPC(RpcSlide);
}

void GarageDoor::Awake() {
    if (_panel) _closedPos = _panel->transform.LocalPosition();
}

Vector3 GarageDoor::Pose(bool open) const { return _closedPos + Vector3(0, open ? _slideDistance : 0, 0); }

void GarageDoor::Snap() {
    if (_panel) _panel->transform.SetLocalPosition(Pose(IsOpen()));
}

bool GarageDoor::ServerIsBlocked() const {
    return MovingDoor::ServerIsBlocked() || (Doorway() && GolfCart::AnyOverlapping(*Doorway()));
}

void GarageDoor::ServerClearVehiclesFromDoorway() {
    SERVER_ONLY();
    if (Doorway())
        GolfCart::ServerClearFrom(*Doorway(), "it was parked in the doorway of '" + gameObject.name + "'");
}

void GarageDoor::RpcSlide(bool open) {
    if (_panel) {
        CancelTweens(*_panel);
        StartTween(
            *_panel, _panel->transform.LocalPosition(), Pose(open), open ? _openDuration : _closeDuration,
            [this](Vector3 position) { _panel->transform.SetLocalPosition(position); },
            {.ease = Ease::InQuad, .curve = open ? _openCurve : _closeCurve, .delay = Max(_openDelay, 0)});
        GameObject& emitter = _soundEmitter ? *_soundEmitter : *_panel;
        SoundFX::PlayOn(open ? _openSound : _closeSound, emitter, true);
    }
    (open ? OnOpened : OnClosed).Raise();
}
