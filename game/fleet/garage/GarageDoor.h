// A shutter: one panel that slides up. It waits for players and carts in its doorway.
#pragma once

#include "engine/math/Curve.h"
#include "game/audio/SoundFX.h"
#include "game/facility/MovingDoor.h"

class GarageDoor : public MovingDoor {
    COMPONENT(GarageDoor, MovingDoor);

public:
    float TravelSeconds() const { return Max(_openDelay, 0) + Max(_openDuration, 0); } // for opening
    void ServerClearVehiclesFromDoorway();                                             // sends parked carts home

protected:
    void Awake() override;
    void SendMove(bool open) override { Send<&GarageDoor::RpcSlide>(open); }
    void Snap() override;
    bool ServerIsBlocked() const override;

private:
    void RpcSlide(bool open);
    Vector3 Pose(bool open) const;

    // Set in the scene
    Ref<GameObject> _panel;
    float _slideDistance = 2;
    float _openDuration = 0.8f, _closeDuration = 0.6f;
    Curve _openCurve, _closeCurve; // without keys, it accelerates all the way
    float _openDelay = 0;          // before the panel moves, either way
    Sound _openSound, _closeSound;
    Ref<GameObject> _soundEmitter; // if null, the panel

    Vector3 _closedPos;
};
