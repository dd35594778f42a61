#include "game/fleet/drones/DroneBody.h"

#include "engine/animation/Animator.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/audio/BotMotorLoop.h"
#include "game/fleet/drones/DeliveryDrone.h"

COMPONENT_CLASS(DroneBody) {
    FIELDS(motorLoop, animator, bodyPivot, hook, cable, propellers, grippers, propellerHoverRpm,
           propellerMaxRpm, propellerSpool, brokenRpmRange, brokenGlitchInterval, brokenDeadRotorChance,
           maxBankAngle, maxPitchAngle, tiltSmoothing, hoverBob, hoverBobHz, gripperOpenAngle,
           gripperDuration, hookAtRest, hookForBucket, hookForRobot, hookSpeed);
    type.order = -2; // what hangs on it follows
}

std::vector<DroneBody::Part> DroneBody::PartsOf(const std::vector<Ref<GameObject>>& objects) const {
    std::vector<Part> parts;
    for (const auto& object : objects) parts.push_back({object, object->transform.LocalRotation()});
    return parts;
}

void DroneBody::Awake() {
    _drone = gameObject.Get<DeliveryDrone>();
    _propellers = PartsOf(propellers);
    _grippers = PartsOf(grippers);
    _bodyRest = bodyPivot->transform.LocalPosition();
    _hookLength = hookAtRest;
    _drone->Recalled.Add(this, [this] { _hasSeen = false; }); // it didn't fly there
}

void DroneBody::LateUpdate() {
    float seconds = Time::Delta();
    if (seconds <= 0) return;
    Vector3 position = transform.Position();
    if (!std::exchange(_hasSeen, true)) _lastPosition = position;
    Vector3 velocity = (position - std::exchange(_lastPosition, position)) / seconds;
    float speed = Clamp01(velocity.Length() / Max(_drone->TopSpeed(), 0.01f));
    Tilt(velocity);
    SpinRotors(speed);
    MoveHook();
    animator->SetBool("Flying", _drone->IsAirborne());
    animator->SetBool("Broken", _drone->IsBroken());
}

void DroneBody::Tilt(Vector3 velocity) {
    float speed = Clamp01(velocity.Length() / Max(_drone->TopSpeed(), 0.01f)), seconds = Time::Delta();
    Vector3 way = velocity.Flat().Normalized();
    float side = velocity.SqrLength() > 0.01f ? Dot(way, transform.Right()) : 0;
    _bank = SmoothDamp(_bank, -speed * side * maxBankAngle, _bankVelocity, tiltSmoothing, seconds);
    _pitch = SmoothDamp(_pitch, speed * maxPitchAngle, _pitchVelocity, tiltSmoothing, seconds);
    _bobPhase = Repeat(_bobPhase + hoverBobHz * seconds, 1);
    float bob = _drone->IsAirborne() ? Sin(2 * Pi * _bobPhase) * hoverBob : 0;
    bodyPivot->transform.SetLocalPose(_bodyRest + Vector3(0, bob, 0), Quaternion::Euler(_pitch, 0, _bank));
}

void DroneBody::SpinRotors(float speed) {
    bool isDead = _drone->IsBroken() && !_drone->IsAirborne();
    float wanted = _drone->IsAirborne() ? Lerp(propellerHoverRpm, propellerMaxRpm, speed) : 0;
    _rpm = isDead ? 0 : MoveTowards(_rpm, wanted, propellerSpool * Time::Delta());
    if (motorLoop) motorLoop->Drive(_rpm / propellerMaxRpm, _drone->IsPurchased() && !isDead);
    if (isDead) Sputter();
    for (size_t i = 0; i < _propellers.size(); ++i) { // neighbours spin in opposite directions
        Part& rotor = _propellers[i];
        if (!isDead) rotor.rpm = i % 2 ? -_rpm : _rpm;
        rotor.angle = Repeat(rotor.angle + rotor.rpm * 6 * Time::Delta(), 360);
        rotor.object->transform.SetLocalRotation(rotor.rest *
                                                 Quaternion::AngleAxis(rotor.angle, Vector3::Up()));
    }
}

void DroneBody::Sputter() {
    if ((_glitchTimer -= Time::Delta()) > 0) return;
    _glitchTimer = ParticleSystem::Pick(brokenGlitchInterval);
    for (Part& rotor : _propellers)
        rotor.rpm = Dice().Value() < brokenDeadRotorChance ? 0 : ParticleSystem::Pick(brokenRpmRange);
}

void DroneBody::MoveHook() {
    using enum DeliveryDrone::DroneState;
    float wanted = hookAtRest;
    switch (_drone->Phase()) {
    case Grabbing:
    case ToDeposit:
    case Releasing: wanted = hookForBucket; break;
    case ToCollector:
    case Airlifting:
    case LandingCollector: wanted = hookForRobot; break;
    default: break;
    }
    _hookLength = MoveTowards(_hookLength, wanted, hookSpeed * Time::Delta());
    hook->transform.SetLocalPosition({0, -_hookLength, 0});
    cable->transform.SetLocalScale({1, _hookLength, 1});

    _open = MoveTowards(_open, _drone->HasOpenGrippers(), Time::Delta() / gripperDuration);
    float angle = SmoothStep(0, 1, _open) * gripperOpenAngle;
    for (const Part& jaw : _grippers)
        jaw.object->transform.SetLocalRotation(jaw.rest * Quaternion::Euler(-angle, 0, 0));
}
