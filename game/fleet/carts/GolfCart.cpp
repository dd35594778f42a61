#include "game/fleet/carts/GolfCart.h"

#include "engine/base/Log.h"
#include "engine/effects/ParticleSystem.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/NetworkTransform.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/objects/Tween.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "game/effects/ToggleableLight.h"
#include "game/facility/CollisionEventForwarder.h"
#include "game/fleet/carts/CartCargoBed.h"
#include "game/fleet/carts/CartTerminal.h"
#include "game/player/InteractionStation.h"

#include <algorithm>

DESCRIBE_RECORD(VehicleSaveData, cartId, tier, position, rotation)
DESCRIBE_ENUM(GolfCart::Axle, Front, Rear)
DESCRIBE_RECORD(GolfCart::Wheel, anchor, display, axle, driven, suspensionSpring)

COMPONENT_CLASS(GolfCart) {
    FIELDS(cartId, centerOfMass, maxDepenetrationSpeed, wheels, wheelCollisionLayers, wheelRayLength,
           suspensionRestDistance, springDamper, acceleration, braking, topSpeed, topSpeedReverse, powerCurve,
           wheelTurnAngle, steerSpeed, keysSelfCentre, yawResponse, sideGrip, frictionCoefficient,
           uprightStrength, uprightDamping, flippedUpDot, flippedRecoverSeconds, flippedRestSpeed,
           passengerMass, parkedRestVelocity, driverSeat, passengerSeats, lockedObjects, upgradeSound,
           crashSound, upgradeEffect, impactTrigger, impactMinSpeed, impactMaxSpeed, impactMinDuration,
           impactMaxDuration, impactMinStrength, impactMaxStrength, impactUpwardBias, creatureSquashSpeed,
           exitImpactGrace, headlights, wheelHeightOffset, wheelRollRadius, engineLoopSound, engineEmitter,
           enginePitchRange, engineVolumeRange, engineIdleLevel, engineTransitionSpeed, hornLoopSound,
           hornEmitter, backupBeepLoopSound, backupBeepEmitter, reverseThreshold, tireSquealLoopSound,
           tireSquealEmitter, tireSquealSlipRange, tireSquealPitchRange, tireSquealMaxVolume,
           tireSquealFadeSpeed);
    RPC(RpcPlayUpgradeEffect);
    RPC(RpcCrash);
    type.Requires<Rigidbody>();
}

GolfCart* GolfCart::Find(const std::string& id) {
    auto found = std::find_if(s_all->rbegin(), s_all->rend(),
                              [&](GolfCart* cart) { return !id.empty() && cart->cartId == id; });
    return found == s_all->rend() ? nullptr : *found;
}

bool GolfCart::IsPurchased() const { return CartTerminal::IsCartPurchased(cartId); }

// Setting up

void GolfCart::Awake() {
    _body = gameObject.Get<Rigidbody>();
    _netTransform = gameObject.Get<NetworkTransform>();
    _beds = gameObject.GetAllInChildren<CartCargoBed>(true);
    RegisterHome();
    _body->maxDepenetrationSpeed = maxDepenetrationSpeed;
    _body->SetCenterOfMass(centerOfMass ? centerOfMass->transform.LocalPosition() : Vector3());
    _wheelMask = wheelCollisionLayers.empty() ? Layers::All : Layers::Mask(wheelCollisionLayers);
    for (InteractionStation* seat : Seats()) seat->EntryGate = [this] { return IsPurchased(); };
    MeasureWheelBase();
    _wheelRollAngles.resize(wheels.size());
    _lastSeatOccupant.resize(passengerSeats.size());

    for (auto [emitter, name] : {std::pair(&engineEmitter, "[EngineEmitter]"),
                                 {&hornEmitter, "[HornEmitter]"},
                                 {&backupBeepEmitter, "[BackupBeepEmitter]"},
                                 {&tireSquealEmitter, "[TireSquealEmitter]"}})
        if (!*emitter) {
            *emitter = GameObject::Create(name, &transform);
            (*emitter)->transform.SetLocalPosition({0, 0.5f, 0}); // the floor would muffle it
        }
    _enginePitch = enginePitchRange.x;
    _engineVolume = engineVolumeRange.x;
    _seenAt = transform.Position();
    if (!upgradeEffect) LogError("[GolfCart] '{}' has no Upgrade Effect.", gameObject.name);
}

void GolfCart::OnEnable() {
    s_all->push_back(this);
    if (impactTrigger)
        impactTrigger->OnTriggerEnterEvent.Add(this, [this](Collider& other) { ServerHit(other); });
}

void GolfCart::OnDisable() {
    std::erase(*s_all, this);
    if (impactTrigger) impactTrigger->OnTriggerEnterEvent.Remove(this);
}

void GolfCart::MeasureWheelBase() {
    Vector3 middle[2];
    int count[2] = {};
    for (const Wheel& wheel : wheels) {
        if (!wheel.anchor) continue;
        middle[int(wheel.axle)] += transform.ToLocalPoint(wheel.anchor->transform.Position());
        ++count[int(wheel.axle)];
    }
    for (int axle : {0, 1})
        if (count[axle] > 0) middle[axle] /= float(count[axle]);
    _rearAxleLocal = middle[int(Axle::Rear)];
    _wheelBase = _rearAxleLocal.z - middle[int(Axle::Front)].z;
    if (count[0] == 0 || count[1] == 0 || _wheelBase <= 0.1f)
        LogError("[GolfCart] '{}' can't measure its wheelbase (got {:.2f} m) — needs front and rear wheel "
                 "anchors, front ones toward local -Z. It won't turn.",
                 gameObject.name, _wheelBase);
}

// Seats and riders

std::vector<InteractionStation*> GolfCart::Seats() const {
    std::vector<InteractionStation*> seats;
    if (driverSeat) seats.push_back(driverSeat.Get());
    for (const auto& seat : passengerSeats)
        if (seat) seats.push_back(seat.Get());
    return seats;
}

bool GolfCart::AnySeatOccupied() const {
    std::vector<InteractionStation*> seats = Seats();
    return std::any_of(seats.begin(), seats.end(), [](auto* seat) { return seat->OccupantNetId() != 0; });
}

void GolfCart::ServerSetInput(float steer, float accel, bool absoluteSteer) {
    SERVER_ONLY();
    _steerInput = Clamp(steer, -1.0f, 1.0f);
    _accelInput = Clamp(accel, -1.0f, 1.0f);
    _steerAbsolute = absoluteSteer;
}

void GolfCart::ServerSetHorn(bool held) {
    SERVER_ONLY();
    _hornInput = held;
}

// Each frame

void GolfCart::Update() {
    float deltaTime = Time::Delta();
    UpdateSteering(deltaTime);
    if (headlights) {
        headlights->flickerSeed = NetId();
        headlights->SetOn(driverSeat && driverSeat->IsOccupied());
    }
    ApplyPurchaseLock();
    for (const Wheel& wheel : wheels)
        if (wheel.anchor && wheel.axle == Axle::Front)
            wheel.anchor->transform.SetLocalRotation(Quaternion::Euler(0, _currentSteerAngle, 0));
    Vector3 way = transform.Position() - std::exchange(_seenAt, transform.Position());
    _seenVelocity = deltaTime > 0 ? way / deltaTime : Vector3();
    if (wheels.empty()) return;
    UpdateWheels(deltaTime);
    UpdateSounds(deltaTime);
}

void GolfCart::UpdateSteering(float deltaTime) {
    float step = steerSpeed * deltaTime;
    if (!IsServer()) {
        _currentSteerAngle = MoveTowards(_currentSteerAngle, _syncedSteerAngle, step);
        return;
    }
    if (_steerAbsolute) {
        _currentSteerAngle = MoveTowards(_currentSteerAngle, _steerInput * wheelTurnAngle, step);
    } else if (keysSelfCentre) {
        float way = Abs(_steerInput) > 0.1f ? Sign(_steerInput) : 0;
        _currentSteerAngle = MoveTowards(_currentSteerAngle, way * wheelTurnAngle, step);
    } else {
        _currentSteerAngle += step * _steerInput;
    }
    _currentSteerAngle = Clamp(_currentSteerAngle, -wheelTurnAngle, wheelTurnAngle);
    _syncedSteerAngle = _currentSteerAngle;
}

// It tips over, away from its wheel, and is gone soon after.
void GolfCart::DropLock(GameObject& lock) {
    constexpr float FallSeconds = 0.7f, LieSeconds = 1, VanishSeconds = 0.3f;
    constexpr float Aside = 0.45f, LyingHeight = 0.2f;
    Transform& place = lock.transform;
    Vector3 from = place.LocalPosition(), to = from + place.LocalRotation().Right() * Aside;
    to.y = LyingHeight;
    Quaternion upright = place.LocalRotation();
    StartTween(lock, FallSeconds,
               [=, &place](float share) {
                   place.SetLocalPosition(Lerp(from, to, share));
                   place.SetLocalRotation(upright * Quaternion::Euler(0, 0, -90 * share));
               },
               {.ease = Ease::OutBounce});
    StartTween(lock, VanishSeconds,
               [&place](float share) { place.SetLocalScale(Vector3::One() * (1 - share)); },
               {.delay = FallSeconds + LieSeconds, .done = [=, this, &lock, &place] {
                    lock.SetActive(*_lockedApplied); // an older world may have been loaded meanwhile
                    place.SetLocalPosition(from);
                    place.SetLocalRotation(upright);
                    place.SetLocalScale(Vector3::One());
                }});
}

void GolfCart::ApplyPurchaseLock() {
    bool locked = !IsPurchased();
    if (_lockedApplied == locked) return;
    bool wasJustBought = _lockedApplied && !locked;
    _lockedApplied = locked;
    for (const auto& object : lockedObjects)
        if (object) wasJustBought ? DropLock(*object) : object->SetActive(locked);
    if (!IsServer()) return;
    int frozen = locked ? 1 : 0;
    _body->freezePosition = _body->freezeRotation = {frozen, frozen, frozen};
    if (!locked) return;
    _body->SetVelocity({});
    _body->SetAngularVelocity({});
}
