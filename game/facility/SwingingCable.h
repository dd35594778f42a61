// A cable that hangs between two pins. It lags behind when a pin moves, swings back, and sways a little in the
// draught.
#pragma once

#include "engine/objects/Component.h"
#include "game/facility/CordMesh.h"

#include <optional>

class MeshRenderer;

class SwingingCable : public Component {
    COMPONENT(SwingingCable, Component);

public:
    Ref<GameObject> start, end; // the pins
    float slack = 1.5f;         // how much longer it is than the distance between them
    int segments = 16;
    float startOut = 1, endOut = 1; // how far it leaves each pin along its forward axis; 0: hangs freely
    bool flipStart = false, flipEnd = false; // backwards instead
    float swingFrequency = 0.6f, swingDamping = 0.25f;
    float swingAmount = 0.6f;    // how much it lags behind a pin's movement
    float sway = 0.1f;           // metres
    float teleportDistance = 10; // pins that jump farther than this don't make it swing

    void Reset(); // makes it hang still, with a length that suits the pins' positions

protected:
    void Awake() override;
    void OnEnable() override;
    void LateUpdate() override;

private:
    Vector3 RestSagPoint() const;
    void Swing(Vector3 rest, float deltaTime);
    void Draw(bool sways);

    std::optional<CordMesh> _line;
    Ref<MeshRenderer> _renderer;
    std::vector<Vector3> _points;
    float _length = 0;
    Vector3 _offset, _velocity, _lastRest; // the middle's
    float _seed = 0;
    bool _ready = false;
};
