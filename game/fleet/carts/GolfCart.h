// A cart for players to drive, with seats for friends and beds for what they mine. Only the server simulates it: one
// body, with a ray for each wheel that feels for the ground and pushes the body as a wheel would. Every peer turns the
// wheels and makes the sounds from the little that is synchronised.
//
// It drives toward its own -z. For what it costs and where it is sold, see CartTerminal.h. VehicleRiderGhost carries
// whoever is standing on it.
//
//     GolfCart.cpp          its parts, steering, and the lock on a cart that nobody has bought
//     GolfCart_Drive.cpp    the physics step
//     GolfCart_Home.cpp     getting it back when it is stuck, lost, or in the way
//     GolfCart_Impact.cpp   who and what it runs into
//     GolfCart_Shows.cpp    wheels, lamps and sounds
#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/math/Curve.h"
#include "engine/math/Quaternion.h"
#include "engine/math/Shapes.h"
#include "engine/net/NetworkComponent.h"
#include "engine/objects/Listed.h"
#include "engine/objects/Transform.h"
#include "game/audio/SoundFX.h"
#include "game/player/items/INotForHands.h"

#include <optional>

class CartCargoBed;
class Collider;
class CollisionEventForwarder;
class InteractionStation;
class NetworkTransform;
class ParticleSystem;
class Player;
class Rigidbody;
class ToggleableLight;

struct VehicleSaveData {
    std::string cartId;
    int tier = 1;
    Vector3 position;
    Quaternion rotation;
    RECORD(VehicleSaveData);
};

class GolfCart : public NetworkComponent, public INotForHands, public Listed<GolfCart> {
    COMPONENT(GolfCart, NetworkComponent);

public:
    enum class Axle : int32_t { Front, Rear };
    struct Wheel {
        Ref<GameObject> anchor,
            display; // the top of its suspension; the wheel, which rolls toward its forward axis
        Axle axle = Axle::Front;
        bool driven = false;
        float suspensionSpring = 4000;
        RECORD(Wheel);
    };
    struct Pose {
        Vector3 position;
        Quaternion rotation;
    };

    static GolfCart* Find(const std::string& id); // the newest with that id

    const std::string& CartId() const { return cartId; }
    int Tier() const { return _tier; } // true on the server
    bool IsPurchased() const;
    Tips::Tip WhyNot(const PlayerItemHolder&) const override {
        return {IsPurchased() ? "" : "Tip_CartForSale"};
    }
    Vector3 Forward() const { return -transform.Forward(); }
    float CurrentSteerAngle() const { return _currentSteerAngle; } // degrees; positive turns right
    float WheelTurnAngle() const { return wheelTurnAngle; }
    bool HornHeld() const { return _hornInput; }
    bool IsReversing() const { return _isReversing; }
    Rigidbody* Body() const { return _body.Get(); }
    Vector3 SeenVelocity() const { return _seenVelocity; } // from frame to frame, on every peer
    const std::vector<CartCargoBed*>& Beds() const { return _beds; }
    InteractionStation* DriverSeat() const { return driverSeat.Get(); }
    const std::vector<Ref<InteractionStation>>& PassengerSeats() const { return passengerSeats; }
    bool AnySeatOccupied() const;

    // The driver's input. `absoluteSteer`: the wheels follow the stick's position; otherwise keys turn them step by
    // step.
    void ServerSetInput(float steer, float accel, bool absoluteSteer);
    void ServerSetHorn(bool held);

    // Getting it back: GolfCart_Home.cpp.
    Pose HomePose() const;
    void ServerReturnHome(const std::string& reason);
    void ServerTeleportTo(Vector3 position, Quaternion rotation);
    Vector3 ServerLandingSpotNear(const Pose& home, const GolfCart* replacing) const;
    void ServerEjectRiders();
    void ServerCollectRiders(std::vector<Player*>& into) const;
    bool Overlaps(const Collider& volume) const;
    static bool AnyOverlapping(const Collider& volume);
    static void ServerClearFrom(const Collider& volume, const std::string& reason);

    VehicleSaveData GetSaveData() const;
    void ServerApplySaveData(const VehicleSaveData& data);

    // For the fleet: initialises a cart that replaces another, and celebrates the upgrade.
    void ServerInitAsUpgrade(const std::string& id, int tier);
    void ServerPlayUpgradeFanfare();

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnDestroy() override;
    void FixedUpdate() override;
    void Update() override;

private:
    std::vector<InteractionStation*> Seats() const;
    void MeasureWheelBase();
    void UpdateSteering(float deltaTime);
    void ApplyPurchaseLock();
    void DropLock(GameObject& lock);

    // The physics step
    void ReportDistance();
    bool HearsDriver() const;
    float Pedal() const;
    void Drive();
    float PushWheel(const Wheel& wheel, float groundDistance);
    void Handle(float grounded);
    void Level();
    void WeighPassengers();
    bool IsParked() const;
    bool IsBraked() const;
    void Rest();
    void SetSquealLevel(float rearSlip);

    // Home
    void RegisterHome();
    void ServerWatchForFlip(float deltaTime);
    const std::optional<Bounds>& LocalBody() const;
    bool LandingClear(const Pose& pose, const Bounds& body, bool checkFloor,
                      const GolfCart* alsoIgnore) const;
    void RpcPlayUpgradeEffect();

    // Impacts
    void UpdateExitGrace();
    void ServerHit(Collider& other);
    void ServerHitPlayer(Player& player, Vector3 point);
    Connection* DriverConnection() const;
    void ServerFeelCrash();
    void RpcCrash(float lost); // the speed it lost at once
    void ShowCrash(float lost) const;

    // What is seen and heard
    void UpdateWheels(float deltaTime);
    void UpdateSounds(float deltaTime);
    void UpdateEngine(float speed, bool hasDriver, float deltaTime);
    void UpdateSqueal(float deltaTime);

    // Set in content. Speeds are metres a second.
    Ref<GameObject> centerOfMass; // if null, its origin
    float maxDepenetrationSpeed = 1;
    std::vector<Wheel> wheels;
    std::vector<std::string> wheelCollisionLayers; // if empty, all
    float wheelRayLength = 0.7f, suspensionRestDistance = 0.5f, springDamper = 250;
    float acceleration = 40, braking = 60; // newtons for each driven wheel; reversing uses the latter
    float topSpeed = 8, topSpeedReverse = 4;
    Curve powerCurve = Curve::EaseInOut({0, 1}, {1, 0}); // the force, over the share of the top speed
    float wheelTurnAngle = 30, steerSpeed = 90;          // degrees, and degrees a second
    bool keysSelfCentre = true;                          // the wheels go straight when no key is held
    float yawResponse = 10, sideGrip = 30, frictionCoefficient = 0.6f;
    float uprightStrength = 8, uprightDamping = 3;
    float flippedUpDot = 0.3f, flippedRecoverSeconds = 3, flippedRestSpeed = 0.5f;
    float passengerMass = 70, parkedRestVelocity = 0.15f;
    Ref<InteractionStation> driverSeat;
    std::vector<Ref<InteractionStation>> passengerSeats;
    std::vector<Ref<GameObject>> lockedObjects; // shown until it is bought

    Sound upgradeSound, crashSound;
    Ref<ParticleSystem> upgradeEffect;

    Ref<CollisionEventForwarder> impactTrigger;
    float impactMinSpeed = 2, impactMaxSpeed = 8;       // for the weakest and the strongest hit
    float impactMinDuration = 1, impactMaxDuration = 5; // seconds on the floor
    float impactMinStrength = 0, impactMaxStrength = 70;
    float impactUpwardBias = 0.4f;
    float creatureSquashSpeed = 0.75f;
    float exitImpactGrace = 1.25f; // seconds in which it doesn't hit whoever got out

    Ref<ToggleableLight> headlights;
    float wheelHeightOffset = 0, wheelRollRadius = 0.3f;

    Sound engineLoopSound, hornLoopSound, backupBeepLoopSound, tireSquealLoopSound;
    Ref<GameObject> engineEmitter, hornEmitter, backupBeepEmitter, tireSquealEmitter; // made if missing
    Vector2 enginePitchRange{0.4f, 1.2f}, engineVolumeRange{0, 1};
    float engineIdleLevel = 0.3f, engineTransitionSpeed = 2.5f;
    float reverseThreshold = 0.3f;
    Vector2 tireSquealSlipRange{1, 3}, tireSquealPitchRange{0.9f, 1.1f};
    float tireSquealMaxVolume = 1, tireSquealFadeSpeed = 6;

    Sync<std::string> cartId{this};
    Sync<float> _accelInput{this}, _steerInput{this}; // -1 to 1
    Sync<bool> _hornInput{this}, _isReversing{this};
    Sync<uint8_t> _tireSquealLevel{this}; // 0 to 15
    Sync<float> _syncedSteerAngle{this};

    Ref<Rigidbody> _body;
    Ref<NetworkTransform> _netTransform;
    std::vector<CartCargoBed*> _beds;
    uint32_t _wheelMask = 0;
    int _tier = 1;
    float _currentSteerAngle = 0;
    float _wheelBase = 0;
    Vector3 _rearAxleLocal;
    std::optional<bool> _lockedApplied;

    // On the server.
    bool _steerAbsolute = false;
    float _unreportedDistance = 0;
    float _flippedFor = 0; // seconds
    Vector3 _lastVelocity;
    double _nextCrash = 0;
    std::vector<uint32_t> _lastSeatOccupant;
    OrderedMap<uint32_t, double> _exitGraceUntil; // by player, in scaled time

    Pose _ownStartPose;
    mutable bool _measured = false;
    mutable std::optional<Bounds> _localBody;

    std::vector<float> _wheelRollAngles;
    float _enginePitch = 0, _engineVolume = 0, _squealAmount = 0;
    Vector3 _seenVelocity, _seenAt;
};
ENUM(GolfCart::Axle);
