// A door that swings on its hinge, the object's own vertical axis. Players pass through it unless it is closed, so it
// can't trap anyone against a wall.
#pragma once

#include "engine/math/Ease.h"
#include "game/facility/MovingDoor.h"

class SwingDoor : public MovingDoor {
    COMPONENT(SwingDoor, MovingDoor);

protected:
    void Awake() override;
    void SendMove(bool open) override { Send<&SwingDoor::RpcSwing>(open); }
    void Snap() override;

private:
    void RpcSwing(bool open);
    Quaternion Pose(bool open) const;
    void ShowVisual(bool open);
    void LetPlayersPass(bool pass);
    void Push(float swingSeconds);

    // Set in the scene.
    float _openAngle = 90;
    float _openDuration = 0.6f, _closeDuration = 0.4f, _durationJitter = 0.2f; // plus or minus the last
    Ease _openEase = Ease::OutBounce, _closeEase = Ease::OutBounce;
    Ref<GameObject> _closedVisual, _openVisual;
    Ref<GameObject> _pusher; // grows through the door's path and moves whatever is in it
    float _pusherDuration = 0.3f;

    Vector3 _closedEuler;
    int _closedLayer = 0;
};
