// How the drone flies: it follows a point that runs ahead on its route, and keeps its distance from other drones.
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/fleet/drones/DeliveryDrone.h"
#include "game/fleet/robots/CollectorBot.h"
#include "game/flight/FlightVolume.h"
#include "game/tools/Bucket.h"

bool DeliveryDrone::Fly(Vector3 destination) {
    FlightVolume* air = FlightVolume::Instance();
    _repathTimer -= Time::Delta();
    if (!_destination || _repathTimer <= 0 || (air && air->Version() != _pathVersion) ||
        Distance(*_destination, destination) > repathMoveTolerance)
        Plan(destination);

    Vector3 place = transform.Position();
    if (air && air->IsFree(place) && air->CanReach(place, _home)) _lastOpenPlace = place;
    float remaining = Distance(place, destination);
    bool hasRoute = !_route.IsEmpty();
    if (hasRoute) {
        _noRouteSeconds = 0;
        float speed = TopSpeed() * (_carriedBot ? botCarrySpeedScale : 1);
        Vector3 leader = _route.Lead(place, speed, acceleration, leaderLeash, Time::Delta());
        // At the end of the route, it steers for the destination itself, which may have moved a little since.
        TrackPoint((_route.IsAtEnd() && remaining < 2 * repathMoveTolerance ? destination : leader) +
                   Separation());
        FaceTravel(Vector2(destination.x - place.x, destination.z - place.z).Length());
    } else if (remaining > arriveDistance) {
        _noRouteSeconds += Time::Delta();
        TrackPoint(place);
    }
    if (remaining <= arriveDistance && (!hasRoute || _route.IsAtEnd())) {
        _noRouteSeconds = 0;
        _route.Stop();
        _progress.Reset();
        return true;
    }
    WatchProgress(remaining);
    return false;
}

void DeliveryDrone::Plan(Vector3 destination) {
    FlightVolume* air = FlightVolume::Instance();
    _destination = destination;
    _repathTimer = repathSafetyInterval;
    _pathVersion = air ? air->Version() : 0;
    std::vector<Vector3> path;
    bool isLooking = air && !air->IsReady(); // at the building, for the first time
    Vector3 place = transform.Position(), start = WayOut(destination);
    auto find = [&](float clearance) { return air && air->TryFindPath(start, destination, path, clearance); };
    // If it got in with nothing below it, it can get out again, even if its load grazes something.
    if (!find(ClearanceNeeded()) && !find(0)) {
        path.clear();
        if (!isLooking) Tell("has no route");
    } else if (start != place) {
        path.insert(path.begin(), place);
    }
    _route.Set(std::move(path), transform.Position());
}

// Beside a bucket it can hang in a nook that no route leaves; then it goes back the way it came.
Vector3 DeliveryDrone::WayOut(Vector3 destination) const {
    constexpr float deepest = 4;
    FlightVolume* air = FlightVolume::Instance();
    Vector3 place = transform.Position();
    bool isInNook = air && _lastOpenPlace && Distance(*_lastOpenPlace, place) < deepest &&
                    !air->CanReach(place, destination) && air->CanReach(*_lastOpenPlace, destination);
    return isInNook ? *_lastOpenPlace : place;
}

void DeliveryDrone::WatchProgress(float remaining) {
    if (!_progress.HasStalled(remaining, 0.15f, stuckTimeout)) return;
    _progress.Reset();
    switch (_phase) {
    case DroneState::ToHome:
    case DroneState::Charging:
    case DroneState::Broken: _noRouteSeconds = stuckTimeout; return; // it is taken home
    default: break;
    }
    for (const Ref<Bucket>& bucket : {_target, _carried}) // these wait too
        if (bucket) _memory.Shelve(*bucket, unreachableRetryDelay);
    AbortJob(fmt::format("no progress for {:.0f}s", stuckTimeout));
}

void DeliveryDrone::TrackPoint(Vector3 place) {
    float speed = TopSpeed() * (_carriedBot ? botCarrySpeedScale : 1);
    transform.SetPosition(
        SmoothDamp(transform.Position(), place, _velocity, followSmoothing, Time::Delta(), 2 * speed));
}

void DeliveryDrone::Hover(Vector3 place) {
    TrackPoint(_phase == DroneState::Releasing ? place : place + Separation());
}

Vector3 DeliveryDrone::Separation() const {
    Vector3 push;
    for (const DeliveryDrone* other : All()) {
        Vector3 way = transform.Position() - other->transform.Position();
        float distance = way.Length();
        if (other == this || distance >= separationRadius) continue;
        if (distance < 0.001f) way = {InstanceId() < other->InstanceId() ? 1.0f : -1.0f, 0, 0};
        push += way.Normalized() * (1 - distance / separationRadius);
    }
    push *= separationPush;
    if (push.Length() > separationMax) push = push.Normalized() * separationMax;
    FlightVolume* air = FlightVolume::Instance(); // better into each other than into a wall or the egg
    return air && !air->IsFree(transform.Position() + push) ? Vector3() : push;
}

// Where it faces

void DeliveryDrone::TurnTo(float yaw) {
    float own = transform.EulerAngles().y;
    transform.SetRotation(Quaternion::Euler(
        0, SmoothDampAngle(own, yaw, _yawVelocity, yawSmoothing, Time::Delta(), yawSpeed), 0));
}

void DeliveryDrone::FaceTravel(float runAhead) {
    Vector3 way = _facePoint ? *_facePoint - transform.Position() : _velocity;
    float least = _facePoint ? 0.1f : yawMinSpeed;
    bool isClear = runAhead >= faceMinRun && Vector2(way.x, way.z).Length() > least;
    TurnTo(isClear ? Atan2(way.x, way.z) * RadToDeg : transform.EulerAngles().y);
}

// What hangs below

Vector3 DeliveryDrone::LiftOffset() const {
    return transform.Position() - botCarryPoint->transform.Position();
}
Vector3 DeliveryDrone::BucketOffset() const {
    return transform.Position() - carryPoint->transform.Position();
}

float DeliveryDrone::ClearanceNeeded() const {
    if (_carriedBot) return carriedBotClearance + Max(0, LiftOffset().y);
    return _carried ? carriedBucketClearance + Max(0, BucketOffset().y) : 0;
}
