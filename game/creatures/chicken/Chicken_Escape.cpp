// Out of the egg, and down to the floor
#include "engine/base/Log.h"
#include "engine/navigation/NavigationAgent.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "game/creatures/chicken/Chicken.h"
#include "game/terrain/EggTerrain.h"

void Chicken::BeginEscape() {
    if (!itemRigidbody) return;
    bool isFirst = !std::exchange(_escape.active, true);
    if (isFirst) _escape.elapsed = 0;
    BecomeHostKinematic();
    _state = ChickenState::Escaping;
    _escape.path.clear();
    _escape.next = 0;
    EggTerrain* egg = GameObject::Find<EggTerrain>();
    if (!egg) {
        LogError("Chicken '{}': no EggTerrain in scene, dropping to floor", gameObject.name);
        return EnterDrop();
    }
    _escape.pathPending = true;
    if (isFirst) _escape.burst = PastWhoeverIsNear();
    Vector3 start = _escape.burst.empty() ? transform.Position() : _escape.burst.back();
    egg->PlanEscapePath(start, escapeBodyRadius, escapeExitDistance,
                        [self = Ref<Chicken>(this)](std::vector<Vector3> path) {
                            if (self) self->OnEscapePathReady(std::move(path));
                        });
}

// Whoever has just opened the yolk nearly gets it in the face.
std::vector<Vector3> Chicken::PastWhoeverIsNear() const {
    constexpr float Before = 0.6f, Aside = 0.35f;
    std::optional<Vector3> player = NearestPlayer(burstRadius);
    if (!player) return {};
    Vector3 eyes = *player + Vector3(0, 1.5f, 0), way = (eyes - transform.Position()).Normalized();
    Vector3 side = Cross(Vector3::Up(), way).Normalized();
    return {eyes - way * Before, eyes + side * Aside};
}

void Chicken::OnEscapePathReady(std::vector<Vector3> path) {
    if (_state != ChickenState::Escaping) return;
    _escape.pathPending = false;
    if (path.empty()) {
        LogWarning("Chicken '{}': no escape route in terrain, dropping to floor", gameObject.name);
        if (_escape.burst.empty()) EnterDrop(); // otherwise right after the burst
        return;
    }
    _escape.path = std::move(path);
    _escape.next = 0;
}

void Chicken::TickEscape() {
    constexpr float PendingSpin = 720, TurnSpeed = 540;
    if (std::exchange(_escape.screamPending, false)) {
        SoundFX::PlayNetworkedAttached(escapeScream, gameObject);
        Send<&Chicken::RpcFeathers>(true);
    }
    float delta = Time::Delta();
    if ((_escape.elapsed += delta) >= escapeFailsafeTimeout) return FailsafeToFloor();
    if (!_escape.burst.empty()) {
        constexpr float There = 0.05f;
        Vector3 place = transform.Position(), target = _escape.burst.front();
        transform.SetPose(MoveTowards(place, target, burstSpeed * delta),
                          Quaternion::LookRotation(target - place));
        if (Distance(transform.Position(), target) < There) _escape.burst.erase(_escape.burst.begin());
        return;
    }
    if (_escape.pathPending) {
        transform.SetRotation(Quaternion::AngleAxis(PendingSpin * delta, Vector3::Up()) *
                              transform.Rotation());
        return;
    }
    Vector3 place = transform.Position();
    while (_escape.next < _escape.path.size() &&
           Distance(_escape.path[_escape.next], place) <= escapeArriveDistance)
        ++_escape.next;
    if (_escape.next >= _escape.path.size()) return EnterDrop();

    // It wobbles along the way.
    Vector3 waypoint = _escape.path[_escape.next], way = waypoint - place;
    if (way.Length() <= 1e-4f) return;
    way = way.Normalized();
    float phase = _escape.bobPhase += delta;
    Vector3 side = Cross(way, Vector3::Up());
    side = side.SqrLength() > 1e-4f ? side.Normalized() : transform.Rotation() * Vector3::Right();
    Vector3 lift = Cross(side, way);
    Vector3 target = waypoint + (side * Sin(3.1f * phase) + lift * (Sin(4.7f * phase) * 0.6f)) * escapeBob;
    Vector3 next = MoveTowards(place, target, escapeSpeed * delta);
    _escape.velocity = delta > 0 ? (next - place) / delta : Vector3();
    Vector3 up = Abs(way.y) < 0.99f ? Vector3::Up() : transform.Forward();
    transform.SetPose(
        next, RotateTowards(transform.Rotation(), Quaternion::LookRotation(way, up), TurnSpeed * delta));
}

void Chicken::EnterDrop() {
    Vector3 place = transform.Position(), velocity = _escape.velocity;
    std::optional<Vector3> floor = FindFloor(place + velocity.Flat() * throwReachSeconds);
    if (!floor) floor = FindFloor(place);
    floor ? BeginLanding(*floor) : FailsafeToFloor();
}

void Chicken::FailsafeToFloor() {
    _escape.active = false;
    _escape.elapsed = 0;
    std::optional<Vector3> floor = FindFloor(transform.Position());
    if (!floor) return LogError("Chicken '{}': escape failsafe found no NavMesh", gameObject.name);
    if (itemRigidbody) itemRigidbody->SetKinematic(true);
    transform.SetPosition(*floor);
    EnterWander(*floor);
}

// The floor

std::optional<Vector3> Chicken::FindFloor(Vector3 from) const {
    constexpr float Depth = 200, Near = 50;
    RaycastHit hit;
    if (Physics::Raycast(from + Vector3(0, 0.5f, 0), {0, -1, 0}, hit, Depth, ~0u, Physics::Triggers::Ignore))
        if (std::optional<Vector3> floor = Navigation::Sample(hit.point, 2 * navSampleDistance)) return floor;
    return Navigation::Sample(from, Near);
}

// Not through walls: if the floor ends before the aim, it lands there.
std::optional<Vector3> Chicken::FindLandingPoint(Vector3 release, Vector3 aim) const {
    std::optional<Vector3> from = Navigation::Sample(release, 2 * navSampleDistance);
    if (!from) return {};
    Vector3 to = Navigation::Sample(aim, 2 * navSampleDistance).value_or(*from);
    return Navigation::Raycast(*from, to).value_or(to);
}

void Chicken::BeginLanding(Vector3 target) {
    BecomeHostKinematic();
    StopAgent();
    _state = ChickenState::Landing;
    Vector3 from = transform.Position();
    _landing = {.from = from, .to = target, .duration = Max(0.25f, Distance(from, target) / landingSpeed)};
}

void Chicken::TickLanding() {
    constexpr float TurnSpeed = 720;
    _landing.t = Min(1, _landing.t + Time::Delta() / _landing.duration);
    Vector3 way = _landing.to - _landing.from;
    way.y = 0;
    if (way.Length() > 0.01f)
        transform.SetRotation(
            RotateTowards(transform.Rotation(), Quaternion::LookRotation(way), TurnSpeed * Time::Delta()));
    float t = _landing.t;
    transform.SetPosition(Lerp(_landing.from, _landing.to, t) + Vector3(0, 4 * landingArc * t * (1 - t), 0));
    if (t >= 1) EnterWander(_landing.to);
}
