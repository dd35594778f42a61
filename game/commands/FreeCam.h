// For developers: the view leaves the player and flies freely, even while the game is paused. The body stays behind.
//
//     W A S D, E and Q           forward and aside; up and down      left stick, triggers
//     mouse                      look                                right stick
//     wheel                      faster, slower                      shoulders
//     Shift                      much faster                         left stick pressed
//     up and down arrow          zoom                                d-pad
#pragma once

#include "engine/math/Quaternion.h"
#include "engine/objects/Component.h"
#include "engine/objects/References.h"

class Camera;
class Player;

class FreeCam : public Component {
    COMPONENT(FreeCam, Component);

public:
    static bool Active();
    void Toggle() { Active() ? Exit() : Enter(); }
    void Enter();
    void Exit();

protected:
    void OnEnable() override;
    void OnDisable() override;
    void LateUpdate() override;

private:
    // What keys, mouse and gamepad ask for in this frame.
    struct Wish {
        Vector2 look; // degrees: to the right, and up
        Vector3 move; // right, up and forward
        float speedSteps = 0, zoom = 0;
        bool hurries = false;
    };
    Wish ReadDevices(float dt) const;
    void Steer(const Wish& wish, float dt);
    void Follow(float dt);

    // Set in the scene. Metres, degrees and seconds.
    float moveSpeed = 3, fastMultiplier = 4, speedStep = 1.25f;
    Vector2 speedRange{0.1f, 40};
    float stickLookSpeed = 90, zoomSpeed = 25;
    Vector2 fovRange{10, 90};
    float positionSmoothTime = 0.3f, lookSmoothTime = 0.2f, zoomSmoothTime = 0.15f;

    Ref<Player> _player;
    Ref<Camera> _lens;
    Vector3 _restPosition; // the lens's own, within the player's rig
    Quaternion _restRotation;
    float _restFov = 60;

    float _speed = 0; // 0 before the first flight; later flights keep it
    struct Eased {    // what the view does, and what it was asked for
        float now = 0, target = 0, velocity = 0;
        void Rest(float value) { now = target = value, velocity = 0; }
    } _yaw, _pitch, _fov;
    Vector3 _place, _targetPlace, _velocity;
};
