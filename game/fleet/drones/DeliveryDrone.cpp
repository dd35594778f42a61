/*
 * Runs the drone's life on the server: where its home is, what it carries, how it gives up a job,
 * and what it reports to players. Update shows the status and then thinks; LateUpdate puts the
 * load at its carry point once the drone has moved. The ways of giving up a job all go through
 * ReleaseEverything, and differ in what becomes of a carried collector and in the state that
 * follows. The phase decides most of the status and the texts shown.
 */
#include "game/fleet/drones/DeliveryDrone.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/fleet/drones/DepositDropPoint.h"
#include "game/fleet/robots/BotBattery.h"
#include "game/fleet/robots/CollectorBot.h"
#include "game/pickups/RobotCargo.h"
#include "game/tools/Bucket.h"

DESCRIBE_ENUM(DeliveryDrone::DroneState, Landed, ToBucket, Grabbing, ToDeposit, Releasing, ToCollector,
              Airlifting, LandingCollector, ToHome, Charging, Broken)
COMPONENT_CLASS(DeliveryDrone) {
    FIELDS(carryPoint, botCarryPoint, maxSpeed, acceleration, botCarrySpeedScale, arriveDistance,
           settleSnapRange, followSmoothing, leaderLeash, repathSafetyInterval, repathMoveTolerance, yawSpeed,
           yawSmoothing, yawMinSpeed, faceMinRun, separationRadius, separationPush, separationMax,
           stuckTimeout, unreachableRetryDelay, jobScanInterval, grabHoverHeight, gripperDuration,
           attachDuration, carriedBotClearance, carriedBucketClearance, botApproachHeight, botDescentTimeout,
           botSetDownSpacing, navSampleDistance, airliftReachFraction, airliftHoldTimeout,
           airliftScanInterval, dropQueueRadius, dropQueueHeight, dropPointClaimTimeout,
           depositExclusionRadius, homePad);
    type.order = -1; // a collector under it follows, then the collector's bucket
}

// Life cycle

void DeliveryDrone::OnServerStart() {
    Super::OnServerStart();
    // Without a pad, the place where the drone starts becomes its home.
    const Transform& pad = homePad ? homePad->transform : transform;
    _home = pad.Position();
    _homeYaw = pad.EulerAngles().y;
    // The lowest byte of the id gives a share from 0 to just under 1: a byte of 64 gives 0.25, so
    // the first timers start at a quarter of their intervals.
    float share = float(uint8_t(InstanceId())) / 256; // so that they don't all search in the same frame
    _scanTimer = share * jobScanInterval;
    _repathTimer = share * repathSafetyInterval;
    s_all->push_back(this);
}

void DeliveryDrone::OnServerStop() {
    // The list holds plain pointers, so the drone must leave it before it goes away.
    std::erase(*s_all, this);
    ReleaseEverything();
    Super::OnServerStop();
}

void DeliveryDrone::Update() {
    if (!IsServer()) return;
    // Comes before the purchase check, so that a drone not yet bought shows as unpowered.
    ServerShowStatus(Status());
    if (IsPurchased()) Think();
}

void DeliveryDrone::LateUpdate() {
    if (!IsServer()) return;
    // Must come before Hold, which would otherwise pull the bucket back out of the player's hands.
    if (_carried && _carried->holder) ReleaseCarried(); // a player has it now
    if (_carried) _blend.Hold(_carried->transform, carryPoint->transform);
    if (_carriedBot) _blend.Hold(_carriedBot->transform, botCarryPoint->transform);
}

// Commands

bool DeliveryDrone::IsOperational() const {
    return IsPurchased() && _phase != DroneState::Broken && !IsBroken();
}

// The flight home still counts as work.
bool DeliveryDrone::IsActivelyWorking() const {
    return _phase != DroneState::Landed && _phase != DroneState::Charging && _phase != DroneState::Broken;
}

bool DeliveryDrone::AtPad() const { return Distance(transform.Position(), _home) <= 2 * arriveDistance; }

// The collector is taken out of _carriedBot while everything else is released, so that
// DropCollector finds none to let go of, and is then put back for BeginSetDown. Charging follows
// at once only when there is no passenger.
void DeliveryDrone::ServerAbandonJobAndReturn() {
    SERVER_ONLY();
    Ref<CollectorBot> passenger = std::exchange(_carriedBot, nullptr); // set down first
    ReleaseEverything();
    _carriedBot = passenger;
    passenger ? BeginSetDown(AfterLanding::Charge) : SetState(DroneState::Charging);
}

// As above, but ends in Broken, which keeps IsOperational false even if IsBroken() is not true.
void DeliveryDrone::ServerAbandonJobAndHalt() {
    SERVER_ONLY();
    Ref<CollectorBot> passenger = std::exchange(_carriedBot, nullptr);
    ReleaseEverything();
    _carriedBot = passenger;
    passenger ? BeginSetDown(AfterLanding::Halt) : SetState(DroneState::Broken);
}

// Each target is cleared before its claim is released, so a second call finds no claim to release
// again.
void DeliveryDrone::ReleaseEverything() {
    if (Ref<Bucket> target = std::exchange(_target, nullptr)) RobotCargo::Release(*target, *this);
    if (Ref<CollectorBot> target = std::exchange(_liftTarget, nullptr)) RobotCargo::Release(*target, *this);
    DropCollector();
    ReleaseCarried();
    ReleaseDropPoint();
}

// Unlike the two above, this doesn't set a passenger down first: the collector is let go where it
// is, and the drone is placed on its pad at once instead of flying there.
void DeliveryDrone::ServerRecallHome(const std::string& reason) {
    SERVER_ONLY();
    ReleaseEverything();
    _grippersOpen = false;
    LogInfo("[DeliveryDrone] '{}' sent home: {}", gameObject.name, reason);
    // A breakdown outranks an empty battery.
    SetState(IsBroken()            ? DroneState::Broken
             : BatteryAllowsWork() ? DroneState::Landed
                                   : DroneState::Charging);
    _isHome = true;
    _airborne = false;
    _noRouteSeconds = 0;
    // Speed left over from the flight would otherwise carry on from the pad.
    _velocity = {};
    _yawVelocity = 0;
    ServerPlace(_home, _homeYaw);
}

// What it shows

RobotStatusLight::Status DeliveryDrone::Status() const {
    // The order matters: a drone that isn't bought shows as unpowered even when broken.
    if (!IsPurchased()) return RobotStatusLight::Status::Unpowered;
    if (_phase == DroneState::Broken || IsBroken()) return RobotStatusLight::Status::Broken;
    if (_phase == DroneState::Charging) return RobotStatusLight::Status::Charging;
    return _phase == DroneState::Landed ? RobotStatusLight::Status::Idle : RobotStatusLight::Status::Working;
}

const char* DeliveryDrone::PhaseKey() const {
    switch (_phase) {
    case DroneState::ToBucket: return "DronePhase_ToBucket";
    case DroneState::Grabbing: return "DronePhase_Grabbing";
    case DroneState::ToDeposit: return "DronePhase_ToDeposit";
    case DroneState::Releasing: return "DronePhase_Releasing";
    case DroneState::ToCollector: return "DronePhase_ToCollector";
    case DroneState::Airlifting: return "DronePhase_Airlifting";
    case DroneState::LandingCollector: return "DronePhase_LandingCollector";
    case DroneState::ToHome: return "DronePhase_ToHome";
    case DroneState::Charging: return BotBattery::PhaseKey(_battery.Get());
    case DroneState::Broken: return "BotPhase_Broken";
    // Landed ends up here; WhyIdleKey gives the reason.
    default: return "BotPhase_Idle";
    }
}

// Null in all phases but Landed, as there is nothing to explain.
const char* DeliveryDrone::WhyIdleKey() const {
    if (_phase != DroneState::Landed) return nullptr;
    return _lacksRoom ? "DroneIdle_BeltFull" : "DroneIdle_NoBucket";
}
