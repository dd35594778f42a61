// How the robot gets about. The agent finds the way and moves it; the robot turns by itself, and slows down while it
// faces elsewhere. A robot that finds no way home is taken there.
#include "engine/base/Log.h"
#include "engine/navigation/NavigationAgent.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "game/fleet/drones/DeliveryDrone.h"
#include "game/fleet/robots/CollectorBot.h"
#include "game/tools/Bucket.h"

void CollectorBot::GoTo(Vector3 destination) {
    if (Distance(destination, _agent->Destination()) > 0.5f) _passage.Reset();
    _agent->isStopped = false;
    _agent->SetDestination(destination);
}

void CollectorBot::Halt() {
    if (_agent) _agent->isStopped = true;
}

bool CollectorBot::HasArrived() const {
    return _agent->IsOnMesh() && !_agent->IsPathPending() &&
           (!_agent->HasPath() || _agent->RemainingDistance() <= _agent->stoppingDistance + 0.3f);
}

bool CollectorBot::IsNearlyStopped() const {
    return !_agent || !_agent->IsOnMesh() || _agent->Velocity().SqrLength() <= 0.04f;
}

bool CollectorBot::IsParked() const {
    bool isDocked = _phase == BotState::Idle && Time::Now() - _idleSince >= double(dockAfterIdle);
    return AtPad() && (isDocked || _phase == BotState::Charging);
}

void CollectorBot::Steer() {
    if (!_agent || !_agent->IsOnMesh()) return;
    Vector3 way = _agent->SteeringTarget() - transform.Position();
    way.y = 0;
    bool isDriving = !_agent->isStopped && _agent->HasPath() && way.SqrLength() > 0.01f;
    float yaw = transform.EulerAngles().y, error = 0;
    if (isDriving) {
        error = DeltaAngle(yaw, Atan2(way.x, way.z) * RadToDeg);
    } else if (IsParked()) {
        SettleOnDock();
        error = DeltaAngle(yaw, _homeYaw);
    }
    if (isDriving && _agent->RemainingDistance() > 2 * swerveRadius) Swerve();
    float wanted = Clamp(error / turnResponse, -maxTurnRate, maxTurnRate);
    _yawRate = MoveTowards(_yawRate, wanted, turnAcceleration * Time::Delta());
    transform.SetRotation(Quaternion::Euler(0, yaw + _yawRate * Time::Delta(), 0));
    float attention = isDriving ? Clamp01(1 - Abs(error) / Max(turnInPlaceAngle, 1)) : 1;
    _agent->speed = attention * TopSpeed();
}

// Steers around what the map of the ground doesn't have: players, carts, other robots, scaffolds. Robots that meet
// head-on pass on the right. If that leads nowhere, as with a scaffold in a doorway, it squeezes through.
void CollectorBot::Swerve() {
    if (_passage.HasStalled(_agent->RemainingDistance(), 1, 3)) return;
    static const uint32_t unmapped = Layers::Mask({"Player", "Robot", "Vehicle", "ScaffoldBlocker"});
    constexpr float headroom = 0.5f; // it drives under anything higher
    Vector3 chest = transform.Position() + Vector3(0, 0.6f, 0), push;
    Collider* found[16];
    size_t count = Physics::OverlapSphere(chest, swerveRadius, found, unmapped, Physics::Triggers::Ignore);
    for (const Collider* collider : std::span(found, count)) {
        const GameObject& thing = collider->gameObject;
        if (thing.transform.IsUnder(transform) || (_bucket && thing.transform.IsUnder(_bucket->transform)))
            continue;
        Vector3 way = chest - collider->ClosestPoint(chest);
        if (-way.y > headroom) continue;
        way.y = 0;
        push += way.Normalized() * (1 - Clamp01(way.Length() / swerveRadius));
    }
    float aside = Dot(push, transform.Right()), against = Max(0, -Dot(push, transform.Forward()));
    aside += aside < -0.1f ? -against : against;
    _agent->Move(transform.Right() * (aside * _agent->speed * Time::Delta()));
}

void CollectorBot::SettleOnDock() {
    Vector3 place = transform.Position(), dock(_dockPoint.x, place.y, _dockPoint.z);
    float distance = Distance(place, dock);
    if (!IsNearlyStopped() || distance <= dockSettleTolerance) return;
    _agent->Move((dock - place) * Min(1, dockSettleSpeed * Time::Delta() / distance));
}

void CollectorBot::FaceTarget(Vector3 target) {
    Vector3 way = target - transform.Position();
    way.y = 0;
    if (way.SqrLength() < 0.0001f) return;
    transform.SetRotation(Slerp(transform.Rotation(), Quaternion::LookRotation(way), 6 * Time::Delta()));
}

// Not if it is behind a shut door.
bool CollectorBot::CanDriveTo(Vector3 floor) const {
    NavigationPath path;
    return Navigation::FindPath(transform.Position(), floor, _agent->areas, path) &&
           path.status == NavigationPath::Complete;
}

// Not while it gets nearer in a straight line or along its way, which may lead away from the destination at first.
bool CollectorBot::HasStalled(Vector3 destination, float step, float seconds) {
    bool knowsWay = !_agent->IsPathPending() && _agent->PathStatus() == NavigationPath::Complete;
    float way = knowsWay ? _agent->RemainingDistance() : std::numeric_limits<float>::infinity();
    bool isNoNearer = _approach.HasStalled(Distance(transform.Position(), destination), step, seconds);
    return _way.HasStalled(way, step, seconds) && isNoNearer;
}

// The way home

void CollectorBot::DriveHome() {
    if (AtPad()) {
        Halt();
        _approach.Reset();
        _way.Reset();
        return;
    }
    GoTo(_home);
    if (HasStalled(_home, 0.1f, homeTripStallSeconds))
        ServerRecallHome(fmt::format("no progress toward its pad for {:.0f}s, {:.1f}m out",
                                     homeTripStallSeconds, Distance(transform.Position(), _home)));
}

void CollectorBot::WatchOffMesh() {
    if ((_offNavMeshTimer += Time::Delta()) < offNavMeshRecallSeconds) return;
    Vector3 place = transform.Position();
    ServerRecallHome(fmt::format("off the NavMesh for {:.0f}s at ({:.1f}, {:.1f}, {:.1f})", _offNavMeshTimer,
                                 place.x, place.y, place.z));
}

void CollectorBot::ServerRecallHome(const std::string& reason) {
    SERVER_ONLY();
    DeliveryDrone::ServerDropPassenger(*this);
    ReleaseEverything();
    _airlifted = false;
    _liftPickup = nullptr;
    _offNavMeshTimer = 0;
    _yawRate = 0;

    Vector3 spot = RecallSpot();
    LogInfo("[CollectorBot] '{}' sent home: {}", gameObject.name, reason);
    ServerPlace(spot, _homeYaw);
    _agent->SetEnabled(true);
    if (!_agent->Warp(spot))
        LogError("[CollectorBot] '{}' couldn't be placed on the NavMesh at its pad", gameObject.name);
    Halt();
    SetState(IsBroken() ? BotState::Broken : BotState::Idle);
    _commuting = true;
    _idleSince = Time::Now() - double(dockAfterIdle);
}

// Its pad, or beside it if something is in the way
Vector3 CollectorBot::RecallSpot() const {
    static const uint32_t inTheWay = Layers::Mask({"Player", "Vehicle"});
    auto isClear = [this](Vector3 spot) {
        Collider* found[1];
        return Physics::OverlapSphere(spot + Vector3(0, 0.6f, 0), 0.5f, found, inTheWay,
                                      Physics::Triggers::Ignore) == 0 &&
               std::ranges::none_of(All(), [&](const CollectorBot* other) {
                   return other != this && Distance(other->transform.Position(), spot) < recallClearance;
               });
    };
    if (isClear(_home)) return _home;
    for (int ring = 1; ring <= 3; ++ring) {
        for (int i = 0; i < 8; ++i) {
            float angle = float(i) * Pi / 4, away = float(ring) * recallClearance;
            std::optional<Vector3> spot =
                Navigation::Sample(_home + Vector3(Cos(angle), 0, Sin(angle)) * away, navSampleDistance);
            NavigationPath path;
            if (spot && isClear(*spot) &&
                Navigation::FindPath(*spot, _home, NavigationMesh::AllAreas, path) &&
                path.status == NavigationPath::Complete)
                return *spot;
        }
    }
    return _home;
}
