// The physics step. Each wheel pushes at the top of its suspension: up like a spring, forward like a motor or a brake.
// The grip of real tyres is modelled for the whole cart: it turns about its rear axle at the front wheels' angle, and
// loses its sideways slip there.
#include "engine/net/Connection.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/daycycle/ShiftSummaryManager.h"
#include "game/fleet/carts/CartCargoBed.h"
#include "game/fleet/carts/GolfCart.h"
#include "game/player/InteractionStation.h"

#include <algorithm>

void GolfCart::FixedUpdate() {
    if (!IsServer()) return;
    ServerWatchForFlip(Time::FixedDelta);
    bool isPurchased = IsPurchased();
    if (!isPurchased || !driverSeat || driverSeat->OccupantNetId() == 0) ServerSetInput(0, 0, false);
    if (!HearsDriver()) ServerSetHorn(false);
    for (CartCargoBed* bed : _beds) bed->Accepting = isPurchased;
    if (!isPurchased) return;
    UpdateExitGrace();
    ServerFeelCrash();
    ReportDistance();
    if (!wheels.empty()) Drive();
}

// In whole metres
void GolfCart::ReportDistance() {
    _unreportedDistance += _body->Velocity().Length() * Time::FixedDelta;
    int metres = ToInt(_unreportedDistance);
    if (metres < 1) return;
    _unreportedDistance -= float(metres);
    DailyTaskManager::ServerReport(WorkOrderVerb::Drive, metres);
    if (const Connection* driver = DriverConnection())
        ShiftSummaryManager::ServerReportWork(driver, WorkCategory::Drive, float(metres));
}

// If the line goes dead, the cart must neither drive on nor sound the horn.
bool GolfCart::HearsDriver() const {
    constexpr double LongestSilence = 1; // seconds
    const Connection* driver = DriverConnection();
    return driver && driver->SilentFor() < LongestSilence;
}

float GolfCart::Pedal() const { return HearsDriver() ? _accelInput.Get() : 0; }

void GolfCart::Drive() {
    constexpr float WheelRadius = 0.1f;
    int grounded = 0, groundedRear = 0;
    float rearSlip = 0;
    for (const Wheel& wheel : wheels) {
        if (!wheel.anchor) continue;
        const Transform& anchor = wheel.anchor->transform;
        RaycastHit hit;
        if (!Physics::SphereCast(anchor.Position(), WheelRadius, -anchor.Up(), hit, wheelRayLength,
                                 _wheelMask, Physics::Triggers::Ignore))
            continue;
        ++grounded;
        float slip = PushWheel(wheel, hit.distance);
        if (wheel.axle == Axle::Front) continue;
        ++groundedRear;
        rearSlip += slip;
    }
    SetSquealLevel(groundedRear > 0 ? rearSlip / float(groundedRear) : 0);
    if (grounded == 0) return; // in the air, only gravity acts
    Handle(float(grounded) / float(wheels.size()));
    Level();
    WeighPassengers();
    Rest();
}

// Returns how fast the wheel slips sideways.
float GolfCart::PushWheel(const Wheel& wheel, float groundDistance) {
    const Transform& anchor = wheel.anchor->transform;
    Vector3 place = anchor.Position(), up = anchor.Up(), ahead = anchor.Forward();
    Vector3 velocity = _body->VelocityAt(place);
    Vector3 force = up * ((suspensionRestDistance - groundDistance) * wheel.suspensionSpring -
                          Dot(velocity, up) * springDamper);

    float input = Pedal(), speed = Dot(_body->Velocity(), ahead);
    bool isDriven = Abs(input) >= 0.01f;
    if (wheel.driven && isDriven) {
        float limit = input >= 0 ? topSpeed : topSpeedReverse;
        if (Abs(speed) > 0.5f && Sign(speed) != Sign(input))
            force += ahead * (input * braking);
        else if (Abs(speed) < limit)
            force += ahead * (input * (input >= 0 ? acceleration : braking) *
                              powerCurve.Evaluate(Abs(speed) / limit));
    }
    bool rolls = !isDriven || Sign(Dot(Forward(), _body->Velocity())) != Sign(input);
    if (rolls && velocity.Length() >= 0.01f)
        force -= velocity.Normalized() * (frictionCoefficient * Min(1, velocity.Length()));

    _body->AddForceAt(force, place);
    return Abs(Dot(velocity, anchor.Right()));
}

void GolfCart::Handle(float grounded) {
    Vector3 up = transform.Up(), ahead = Forward(), right = Cross(up, ahead);
    Vector3 velocity = _body->Velocity();
    float turning = Dot(up, _body->AngularVelocity()); // radians a second
    float wanted =
        _wheelBase > 0.1f ? Dot(ahead, velocity) * Tan(_currentSteerAngle * DegToRad) / _wheelBase : 0;
    _body->AddTorque(up * ((wanted - turning) * yawResponse * grounded), ForceMode::Acceleration);

    float toRearAxle = Dot(ahead, _body->CenterOfMass() - transform.ToWorldPoint(_rearAxleLocal));
    float slip = Dot(right, velocity) - turning * toRearAxle;
    float gripped = Min(sideGrip * Time::FixedDelta, 1) * grounded * slip;
    Vector3 planar = ProjectOnPlane(velocity, up);
    Vector3 held = ClampLength(planar - right * gripped, planar.Length()); // grip never speeds it up
    _body->AddForce(held - planar, ForceMode::VelocityChange);
}

// Rights a tilted cart. It can turn freely, but neither rolls nor pitches for long.
void GolfCart::Level() {
    Vector3 up = transform.Up(), turning = _body->AngularVelocity();
    _body->AddTorque(Cross(up, Vector3::Up()) * uprightStrength -
                         ProjectOnPlane(turning, up) * uprightDamping,
                     ForceMode::Acceleration);
}

void GolfCart::WeighPassengers() {
    Vector3 weight = Physics::Gravity() * passengerMass;
    if (IsBraked()) weight = Project(weight, transform.Up()); // only the part that loads its springs
    for (const auto& seat : passengerSeats) {
        if (!seat || seat->OccupantNetId() == 0 || passengerMass <= 0) continue;
        const Transform& place = seat->SeatPoint() ? *seat->SeatPoint() : seat->transform;
        _body->AddForceAt(weight, place.Position());
    }
}

// It is at rest, and nobody is trying to move it.
bool GolfCart::IsParked() const {
    Vector3 up = transform.Up();
    return Abs(Pedal()) < 0.01f && ProjectOnPlane(_body->Velocity(), up).Length() < parkedRestVelocity &&
           Abs(Dot(_body->AngularVelocity(), up)) < parkedRestVelocity;
}

// Slopes don't pull a braked cart along, so it comes to rest even on a ramp if its driver gets out too early.
bool GolfCart::IsBraked() const { return !driverSeat || driverSeat->OccupantNetId() == 0 || IsParked(); }

// A parked cart stands still. With passengers it stays in place, but can rock.
void GolfCart::Rest() {
    if (!IsBraked()) return;
    Vector3 up = transform.Up(), velocity = _body->Velocity(), turning = _body->AngularVelocity();
    _body->AddForce(-ProjectOnPlane(Physics::Gravity(), up), ForceMode::Acceleration);
    if (!IsParked()) return;
    bool rocks = velocity.Length() >= parkedRestVelocity || turning.Length() >= parkedRestVelocity ||
                 std::any_of(passengerSeats.begin(), passengerSeats.end(),
                             [](auto& seat) { return seat && seat->OccupantNetId() != 0; });
    _body->SetVelocity(rocks ? Project(velocity, up) : Vector3());
    _body->SetAngularVelocity(rocks ? ProjectOnPlane(turning, up) : Vector3());
}

void GolfCart::SetSquealLevel(float rearSlip) {
    constexpr float Steps = 15;
    auto [least, most] = tireSquealSlipRange;
    _tireSquealLevel = uint8_t(RoundToInt(Clamp01(InverseLerp(least, most, rearSlip)) * Steps));
}
