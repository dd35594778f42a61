#include "game/creatures/tentacles/TentacleTargetWander.h"

#include "engine/math/Noise.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"

COMPONENT_CLASS(TentacleTargetWander) {
    FIELDS(center, radius, coneAxis, coneAngle, speed, motionVariation, speedVariation);
}

void TentacleTargetWander::AimCone(Vector3 worldAxis) {
    if (worldAxis.SqrLength() > 1e-6f) coneAxis = worldAxis;
}

void TentacleTargetWander::Start() {
    _firstPlace = transform.Position();
    Random& random = Dice();
    float vary = Clamp01(motionVariation);
    _turned = vary * random.Float(0, 1000);
    _paceSeed += vary * random.Float(0, 1000);
    _tiltSeed += vary * random.Float(0, 1000);
    _speedFactor = 1 + vary * random.Float(-speedVariation, speedVariation);
}

void TentacleTargetWander::Update() {
    Vector3 axis = coneAxis.SqrLength() > 1e-6f ? coneAxis.Normalized() : Vector3::Up();
    Vector3 side = Cross(axis, Vector3::Up());
    if (side.SqrLength() < 1e-6f) side = Cross(axis, Vector3::Right());
    side = side.Normalized();

    float pace = 0.8f * GradientNoise(0.2f * _turned, _paceSeed) + 0.6f;
    _turned += pace * Time::Delta() * speed * _speedFactor;
    float tilt = coneAngle * (0.25f + 0.75f * Clamp01(GradientNoise(0.35f * _turned, _tiltSeed))) * DegToRad;
    Vector3 around = side * Cos(_turned) + Cross(axis, side) * Sin(_turned);
    Vector3 middle = center ? center->transform.Position() : _firstPlace;
    transform.SetPosition(middle + (axis * Cos(tilt) + around * Sin(tilt)).Normalized() * radius);
}
