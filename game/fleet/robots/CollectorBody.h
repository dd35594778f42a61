// How a collector moves, which every peer derives from what it sees: wheels turn as far as they roll, the body leans
// into its drive and wobbles while it is awake, the motor sounds.
#pragma once

#include "engine/math/Quaternion.h"
#include "engine/objects/Component.h"
#include "engine/objects/References.h"

class Animator;
class BotMotorLoop;
class CollectorBot;

class CollectorBody : public Component {
    COMPONENT(CollectorBody, Component);

protected:
    void Awake() override;
    void LateUpdate() override;

private:
    // A damped spring that follows a value.
    struct Spring {
        float value = 0, velocity = 0;
        void Follow(float target, float stiffness, float damping, float seconds);
    };
    void SpinWheels(float speed, float turnRate);
    void LeanBody(float acceleration, float turnRate);
    Vector2 Wobble(); // pitch and roll
    void DriveMotor(float speed, float turnRate);
    float TurnSpeed(float turnRate) const { return turnRate * DegToRad * wheelHalfTrack; } // a wheel's, m/s

    Ref<BotMotorLoop> motorLoop;
    Ref<GameObject> bodyPivot, leftWheel, rightWheel;
    Ref<Animator> animator;
    float wheelRadius = 0.22f, wheelHalfTrack = 0.25f;
    Vector3 wheelSpinAxis{1, 0, 0};
    bool invertRightWheel = false;                                     // if its axis points the other way
    float leanPerAcceleration = 14, leanPerSpeed = 7, rollPerTurn = 8; // degrees, at full acceleration, speed and turn
    float leanStiffness = 90, leanDamping = 11;
    float wobbleAmount = 1.1f, wobbleFrequency = 1.2f, wobbleMovingBoost = 2.5f;
    float sleepFade = 0.7f; // seconds

    Ref<CollectorBot> _robot;
    Quaternion _bodyRest, _leftRest, _rightRest;
    bool _hasSeen = false; // where it was in the last frame:
    Vector3 _lastPosition;
    float _lastYaw = 0, _lastSpeed = 0;
    float _wheelAngleL = 0, _wheelAngleR = 0;
    Spring _lean, _roll;
    float _wobblePhase = 0, _awake = 1;
};
