// How a drone looks in flight, which every peer derives from its movement: it tilts, bobs, spins its rotors, lowers its
// hook for a load, and opens and closes the jaws on it.
#pragma once

#include "engine/math/Quaternion.h"
#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <vector>

class Animator;
class BotMotorLoop;
class DeliveryDrone;

class DroneBody : public Component {
    COMPONENT(DroneBody, Component);

protected:
    void Awake() override;
    void LateUpdate() override;

private:
    struct Part {
        Ref<GameObject> object;
        Quaternion rest;
        float angle = 0, rpm = 0;
    };
    std::vector<Part> PartsOf(const std::vector<Ref<GameObject>>& objects) const;
    void Tilt(Vector3 velocity);
    void SpinRotors(float speed);
    void Sputter();
    void MoveHook();

    Ref<BotMotorLoop> motorLoop;
    Ref<Animator> animator;
    Ref<GameObject> bodyPivot, hook, cable; // the cable is 1 m long, and gets stretched
    std::vector<Ref<GameObject>> propellers, grippers;
    float propellerHoverRpm = 700, propellerMaxRpm = 1500, propellerSpool = 1200; // the last one per second
    Vector2 brokenRpmRange{-140, 240}, brokenGlitchInterval{0.08f, 0.55f};
    float brokenDeadRotorChance = 0.35f;
    float maxBankAngle = 25, maxPitchAngle = 12, tiltSmoothing = 0.18f;
    float hoverBob = 0.06f, hoverBobHz = 0.7f;
    float gripperOpenAngle = 30, gripperDuration = 0.35f;
    float hookAtRest = 0.1f, hookForBucket = 0.56f, hookForRobot = 1,
          hookSpeed = 1.2f; // metres below the body

    Ref<DeliveryDrone> _drone;
    std::vector<Part> _propellers, _grippers;
    Vector3 _bodyRest, _lastPosition;
    bool _hasSeen = false;
    float _bank = 0, _bankVelocity = 0, _pitch = 0, _pitchVelocity = 0;
    float _bobPhase = 0, _rpm = 0, _glitchTimer = 0, _open = 0, _hookLength = 0;
};
