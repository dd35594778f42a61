/*
 * Derives a collector's look and sound from how far its transform moved and turned since the last
 * frame. LateUpdate measures speed and turn rate and passes them to the wheels, the body's lean,
 * the motor and the animator. _lastSpeed is brought up to date before LeanBody runs, because the
 * lean and the wobble read it as the present speed. Wheels and body turn relative to the rest
 * rotations stored in Awake.
 */
#include "game/fleet/robots/CollectorBody.h"

#include "engine/animation/Animator.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/audio/BotMotorLoop.h"
#include "game/fleet/robots/CollectorBot.h"

COMPONENT_CLASS(CollectorBody) {
    FIELDS(motorLoop, bodyPivot, leftWheel, rightWheel, animator, wheelRadius, wheelHalfTrack, wheelSpinAxis,
           invertRightWheel, leanPerAcceleration, leanPerSpeed, rollPerTurn, leanStiffness, leanDamping,
           wobbleAmount, wobbleFrequency, wobbleMovingBoost, sleepFade);
}

void CollectorBody::Awake() {
    _robot = gameObject.Get<CollectorBot>();
    _bodyRest = bodyPivot->transform.LocalRotation();
    _leftRest = leftWheel->transform.LocalRotation();
    _rightRest = rightWheel->transform.LocalRotation();
    _robot->Recalled.Add(this, [this] { _hasSeen = false; }); // it didn't drive there
}

void CollectorBody::LateUpdate() {
    float seconds = Time::Delta();
    // The rates below divide by this time.
    if (seconds <= 0) return;
    Vector3 position = transform.Position();
    float yaw = transform.EulerAngles().y;
    // In the first frame and after a recall, the last pose is set to the present one. Otherwise a
    // jump of 10 m in a frame of 0.02 s would read as 500 m/s.
    if (!std::exchange(_hasSeen, true)) _lastPosition = position, _lastYaw = yaw, _lastSpeed = 0;
    Vector3 way = position - std::exchange(_lastPosition, position);
    way.y = 0;
    float turnRate = DeltaAngle(std::exchange(_lastYaw, yaw), yaw) / seconds;
    // Negative in reverse, so that the wheels turn backwards.
    float speed = way.Length() / seconds * (Dot(way, transform.Forward()) < 0 ? -1.0f : 1.0f);
    // In the air the robot still moves, but its wheels don't roll.
    if (_robot->HangsInTheAir()) speed = turnRate = 0;

    SpinWheels(speed, turnRate);
    float acceleration = (speed - std::exchange(_lastSpeed, speed)) / seconds;
    LeanBody(acceleration, turnRate);
    DriveMotor(speed, turnRate);
    if (!animator) return;
    animator->SetBool("Idle", _robot->IsBroken() || _robot->IsAsleep());
    animator->SetBool("Carrying", _robot->HasBucket());
    animator->SetBool("Broken", _robot->IsBroken());
}

// In a curve to the right, the left wheel is the outer one.
void CollectorBody::SpinWheels(float speed, float turnRate) {
    // Degrees for each m/s in this frame. A radius of 0.22 rolls about 1.38 m per turn, so 1 m/s
    // over 0.02 s gives about 5.2 degrees.
    float degrees = 360 * Time::Delta() / (2 * Pi * wheelRadius);
    _wheelAngleL = Repeat(_wheelAngleL + (speed + TurnSpeed(turnRate)) * degrees, 360);
    _wheelAngleR = Repeat(_wheelAngleR + (speed - TurnSpeed(turnRate)) * degrees, 360);
    leftWheel->transform.SetLocalRotation(_leftRest * Quaternion::AngleAxis(_wheelAngleL, wheelSpinAxis));
    rightWheel->transform.SetLocalRotation(
        _rightRest * Quaternion::AngleAxis(invertRightWheel ? -_wheelAngleR : _wheelAngleR, wheelSpinAxis));
}

void CollectorBody::LeanBody(float acceleration, float turnRate) {
    constexpr float fullAcceleration = 8, fullTurnRate = 180;
    float seconds = Time::Delta();
    // An acceleration of 4 is half of the full 8, so with leanPerAcceleration 14 it adds 7
    // degrees. The clamp keeps a jolt from adding more than 21.
    float drive = Clamp(acceleration / fullAcceleration, -1.5f, 1.5f);
    float speed = Clamp(_lastSpeed / Max(_robot->TopSpeed(), 0.01f), -1.0f, 1.0f);
    float turn = Clamp(turnRate / fullTurnRate, -1.5f, 1.5f);
    _lean.Follow(drive * leanPerAcceleration + speed * leanPerSpeed, leanStiffness, leanDamping, seconds);
    _roll.Follow(turn * rollPerTurn, leanStiffness, leanDamping, seconds);
    Vector2 wobble = Wobble();
    bodyPivot->transform.SetLocalRotation(
        Quaternion::Euler(_lean.value + wobble.x, 0, _roll.value + wobble.y) * _bodyRest);
}

// In steps short enough for a stiff spring
void CollectorBody::Spring::Follow(float target, float stiffness, float damping, float seconds) {
    // Steps last 1/120 s at most, so 0.02 s takes 3 of them. The cap of 64 bounds the work in a
    // long frame; past about 0.53 s the steps grow longer instead.
    int steps = Clamp(CeilToInt(seconds * 120), 1, 64);
    float step = seconds / float(steps);
    for (int i = 0; i < steps; ++i) {
        velocity += step * ((target - value) * stiffness - velocity * damping);
        // Uses the velocity just updated, which keeps the spring steadier than the old one would.
        value += step * velocity;
    }
}

Vector2 CollectorBody::Wobble() {
    // Fades the wobble out as the robot falls asleep and in as it wakes. The lower bound lets a
    // sleepFade of 0 switch without dividing by zero.
    _awake = MoveTowards(_awake, _robot->IsAsleep() ? 0 : 1, Time::Delta() / Max(sleepFade, 1e-4f));
    _wobblePhase += wobbleFrequency * Time::Delta();
    float speed = Clamp01(Abs(_lastSpeed) / Max(_robot->TopSpeed(), 0.01f));
    float size = _awake * wobbleAmount * Lerp(1, wobbleMovingBoost, speed), phase = 2 * Pi * _wobblePhase;
    // The weights 0.6 and 0.4 add up to 1, so `size` is the largest tilt in degrees. The uneven
    // frequencies keep pitch and roll from moving in step.
    return Vector2(0.6f * Sin(phase) + 0.4f * Sin(1.73f * phase),
                   0.6f * Sin(0.83f * phase + 1.7f) + 0.4f * Sin(1.31f * phase + 0.4f)) *
           size;
}

void CollectorBody::DriveMotor(float speed, float turnRate) {
    if (!motorLoop) return;
    // The mean of both wheels' speeds without their signs. Turning on the spot at 90 degrees per
    // second gives about 0.39 m/s with a half track of 0.25, so the motor is heard although the
    // robot goes nowhere.
    float turn = TurnSpeed(turnRate), wheels = (Abs(speed - turn) + Abs(speed + turn)) / 2;
    bool mayPlay = _robot->IsPurchased() && !_robot->HangsInTheAir() && !_robot->IsBroken();
    motorLoop->Drive(wheels / Max(_robot->TopSpeed(), 0.01f), mayPlay);
}
