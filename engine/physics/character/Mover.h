// A platform, lift or vehicle that goes where its controller says and carries the characters on it. After its
// first physics step, only the controller and Place move it; its transform shows where it is drawn.
#pragma once

#include "engine/math/Quaternion.h"
#include "engine/objects/Component.h"
#include "engine/physics/character/MoverController.h"

class Rigidbody;

class Mover : public Component {
    COMPONENT(Mover, Component);

public:
    Ref<MoverController> controller;

    // The last physics step: where it started, and where it ended.
    Quaternion StartRotation() const { return _startRotation; }
    Vector3 Position() const;
    Quaternion Rotation() const;
    void Place(Vector3 position, Quaternion rotation); // at once, without carrying anyone

    // Where the last step took a point that rides along.
    Vector3 Carry(Vector3 point) const;

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;

private:
    friend class Characters;
    void Step(float deltaTime);

    Rigidbody* _body = nullptr;
    Vector3 _startPosition;
    Quaternion _startRotation;
};
