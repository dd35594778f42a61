// What it does on the floor: wanders, flees from players, and walks into a place that takes it once somebody has put it
// down nearby. The agent only plans; the chicken itself turns and runs.
#include "engine/math/Random.h"
#include "engine/navigation/NavigationAgent.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/creatures/chicken/Chicken.h"
#include "game/facility/QuartersRoom.h"
#include "game/player/GameManager.h"
#include "game/player/Player.h"

namespace {
constexpr double ThreatCheckInterval = 0.2, FleeRepickInterval = 0.75;
constexpr float BrakeDistance = 1.5f;

Vector3 Turned(Vector3 v, float yaw) { return Quaternion::AngleAxis(yaw, Vector3::Up()) * v; }
}

void Chicken::EnterWander(Vector3 origin) {
    if (!agent || !itemRigidbody) return;
    std::optional<Vector3> floor = Navigation::Sample(origin, navSampleDistance);
    if (!floor)
        return _escape.active && _escape.elapsed < escapeFailsafeTimeout ? BeginEscape() : FailsafeToFloor();
    _escape.active = false;
    _escape.elapsed = 0;
    BecomeHostKinematic();
    _home = *floor;
    Vector3 ahead = transform.Forward().Flat();
    transform.SetPose(*floor,
                      ahead.SqrLength() > 1e-4f ? Quaternion::LookRotation(ahead) : transform.Rotation());
    agent->SetEnabled(true);
    agent->Warp(*floor);
    agent->ResetPath();
    agent->updatePosition = agent->updateRotation = agent->autoBraking = false;
    _moveSpeed = _travelSpeed = 0;
    if (!std::exchange(_panicStarted, true)) _panicUntil = Time::Now() + double(initialPanicSeconds);
    _wanderDirection = Turned(Vector3::Forward(), Dice().Float(0, 360));
    ReturnToWander();
}

void Chicken::ReturnToWander() {
    agent->autoBraking = false;
    _hasDestination = false;
    _state = ChickenState::Wandering;
    PickNewDestination();
}

void Chicken::TickWander() {
    if (std::optional<Vector3> wayOut = QuartersRoom::WayOutOfDeserted(transform.Position()))
        return BeginLanding(*wayOut);
    if (!agent || !agent->IsOnMesh()) return;
    double now = Time::Now();
    if (now - _droppedAt <= double(coopSeekWindow))
        if (IChickenDestination* coop = FindCoopInRange(); coop && BeginSeekCoop(*coop)) return;

    const float tiredness = Min(1, _hasRunFor / tiringSeconds);
    if (now >= _nextThreatCheck) {
        _nextThreatCheck = now + ThreatCheckInterval;
        std::optional<Vector3> threat =
            NearestPlayer(_everCaught ? calmFleeRadius : Lerp(fleeRadius, calmFleeRadius, tiredness));
        if (threat && (!_fleeing || now >= _fleeRepickAt)) BeginFlee(*threat);
    }
    if (_fleeing || IsPanicking()) _hasRunFor += Time::Delta();
    float running = Lerp(runSpeed, tiredSpeed, tiredness);
    if (_fleeing) {
        agent->speed = running;
        if (!HasReachedDestination() && !HasLostPath() && !IsStuck()) return;
        _fleeing = false;
        return PickNewDestination();
    }

    agent->speed = IsPanicking() ? running : walkSpeed;
    if (_pauseUntil > 0) {
        if (now < _pauseUntil) return;
        _pauseUntil = 0;
        return PickNewDestination();
    }
    bool hasArrived = HasReachedDestination();
    if (hasArrived && !IsPanicking() && Dice().Value() < calmPauseChance) {
        agent->ResetPath();
        _hasDestination = false;
        auto [least, most] = calmPauseSeconds;
        _pauseUntil = now + double(Dice().Float(least, Max(least, most)));
    } else if (hasArrived || HasLostPath() || IsStuck()) {
        PickNewDestination();
    }
}

// Where to go

// Roughly onward, or homeward if it has strayed. Each failure widens the choice.
void Chicken::PickNewDestination() {
    _stuckFor = 0;
    if (!agent->IsOnMesh()) return;
    Vector3 place = transform.Position(), homeward = (_home - place).Flat(), base = _wanderDirection;
    if (maxWanderDistance > 0 && homeward.Length() > maxWanderDistance) base = homeward.Normalized();
    if (base.SqrLength() < 1e-4f) base = Turned(Vector3::Forward(), Dice().Float(0, 360));
    int attempts = std::max(1, pathfindAttempts);
    for (int i = 0; i < attempts; ++i) {
        float spread = attempts > 1 ? 180 * float(i) / float(attempts - 1) : 0;
        float turn = Dice().Float(-maxTurnAngle, maxTurnAngle) + Dice().Float(-spread, spread);
        Vector3 way = Turned(base, turn).Flat().Normalized();
        if (way.SqrLength() < 1e-4f || !TrySetDestination(place + way * wanderStep)) continue;
        _wanderDirection = way;
        return;
    }
    _wanderDirection = -_wanderDirection;
}

bool Chicken::TrySetDestination(Vector3 point) {
    if (!agent || !agent->IsOnMesh()) return false;
    std::optional<Vector3> target = Navigation::Sample(point, navSampleDistance);
    NavigationPath path;
    if (!target || !Navigation::FindPath(transform.Position(), *target, agent->areas, path) ||
        path.status != NavigationPath::Complete)
        return false;
    agent->SetPath(path);
    _destination = *target;
    return _hasDestination = true;
}

bool Chicken::HasReachedDestination() const {
    return _hasDestination && Distance(transform.Position(), _destination) <= repathDistance;
}

bool Chicken::HasLostPath() const {
    return !agent->HasPath() || agent->PathStatus() != NavigationPath::Complete;
}

bool Chicken::IsStuck() {
    constexpr float Slow = 0.2f;
    _stuckFor = _travelSpeed > Slow ? 0 : _stuckFor + Time::Delta();
    if (_stuckFor < stuckRepathTime) return false;
    _stuckFor = 0;
    return true;
}

// Away from players

std::optional<Vector3> Chicken::NearestPlayer(float radius) const {
    std::optional<Vector3> nearest;
    for (const Player* player : GameManager::GetAllPlayerCharacters()) {
        float distance = (player->WorldPosition() - transform.Position()).Flat().Length();
        if (distance > radius) continue;
        radius = distance;
        nearest = player->WorldPosition();
    }
    return nearest;
}

void Chicken::BeginFlee(Vector3 threat) {
    Vector3 place = transform.Position(), away = (place - threat).Flat();
    if (away.SqrLength() < 1e-4f) away = transform.Forward();
    away = away.Normalized();
    float jitter = Dice().Float(-15, 15);
    for (float turn : {0, 30, -30, 60, -60, 90, -90, 120, -120}) {
        Vector3 way = Turned(away, jitter + turn);
        if (!TrySetDestination(place + way * fleeDistance)) continue;
        _fleeing = true;
        _pauseUntil = 0;
        _wanderDirection = way;
        _stuckFor = 0;
        _fleeRepickAt = Time::Now() + FleeRepickInterval;
        return;
    }
}

// Into a place that takes it

IChickenDestination* Chicken::FindCoopInRange() const {
    std::vector<Chicken*> chickens = GameObject::FindAll<Chicken>();
    auto isTaken = [&](const IChickenDestination* coop) {
        return std::ranges::any_of(chickens, [&](Chicken* each) { return each->_targetCoop.Get() == coop; });
    };
    IChickenDestination* nearest = nullptr;
    float range = coopApproachRange;
    for (IChickenDestination* coop : GameObject::FindAll<IChickenDestination>()) {
        // Measured from where it was let go: it runs far in these seconds, and the player chooses how it ends.
        float distance = Distance(coop->ApproachCentre(), _landing.to);
        if (distance > range || !coop->AcceptingChicken() || !coop->ChickenNavPoint() || isTaken(coop))
            continue;
        range = distance;
        nearest = coop;
    }
    return nearest;
}

bool Chicken::BeginSeekCoop(IChickenDestination& destination) {
    if (!TrySetDestination(destination.ChickenNavPoint()->Position())) return false;
    _targetCoop = &destination;
    agent->autoBraking = true;
    agent->speed = walkSpeed;
    _fleeing = false;
    _pauseUntil = 0;
    _state = ChickenState::SeekingCoop;
    return true;
}

void Chicken::TickSeekCoop() {
    auto giveUp = [&] {
        _targetCoop = nullptr;
        ReturnToWander();
    };
    const Transform* goal =
        _targetCoop && _targetCoop->AcceptingChicken() ? _targetCoop->ChickenNavPoint() : nullptr;
    if (!goal) return giveUp();
    if (!agent || !agent->IsOnMesh()) return;
    if (Distance(transform.Position(), goal->Position()) <= coopArriveDistance) return EnterCoop();
    if (!HasLostPath() && !IsStuck()) return;
    if (!TrySetDestination(goal->Position())) giveUp();
}

void Chicken::EnterCoop() {
    Ref<IChickenDestination> coop = std::exchange(_targetCoop, nullptr);
    coop->ServerReceiveChicken(*this);
}

// Legs

void Chicken::Steer() {
    float delta = Time::Delta();
    if (!agent || !agent->IsOnMesh() || delta <= 0) return;
    agent->isStopped = true; // it plans, and keeps the chicken on the mesh
    Vector3 place = transform.Position(), ahead = transform.Forward().Flat();
    ahead = ahead.SqrLength() < 1e-4f ? Vector3::Forward() : ahead.Normalized();

    float turn = 0, speed = 0;
    Vector3 way = (agent->SteeringTarget() - place).Flat();
    if (agent->HasPath() && way.SqrLength() > 0.01f) {
        turn = DeltaAngle(Atan2(ahead.x, ahead.z) * RadToDeg, Atan2(way.x, way.z) * RadToDeg);
        speed = agent->speed;
        if (agent->autoBraking && _hasDestination)
            speed *= Clamp(Distance(place, _destination) / BrakeDistance, 0.3f, 1.0f);
        speed *= 1 - Min(Abs(turn) / 90, 1) * cornerSlowdown;
    }
    ahead = Turned(ahead, Clamp(turn, -turnSpeed * delta, turnSpeed * delta));
    _moveSpeed = MoveTowards(_moveSpeed, speed, acceleration * delta);
    float step = _moveSpeed * delta;
    if (speed > 0) step = Min(step, way.Length()); // past a corner it would have to turn back
    agent->Move(ahead * step);
    Vector3 next = agent->NextPosition();
    _travelSpeed = Distance(place, next) / delta;
    transform.SetPose(next, Quaternion::LookRotation(ahead));
}
