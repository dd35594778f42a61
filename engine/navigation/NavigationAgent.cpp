/*
 * Each frame the agent searches if a path is pending or outdated, steers its velocity towards the
 * next corner and then moves along the mesh. Its place on the mesh, _position, is kept apart from
 * the object's transform, which follows it with baseOffset added when updatePosition is set.
 * _corner walks through the path's corners, and once it is past the last one there is no path
 * under way. All this needs _onMesh, which Warp sets when the component is enabled.
 */
#include "engine/navigation/NavigationAgent.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"

#include <limits>

COMPONENT_CLASS(NavigationAgent) {
    FIELDS(speed, acceleration, angularSpeed, stoppingDistance, baseOffset, areas, autoBraking,
           updatePosition, updateRotation);
    type.order = 100; // after the components that steer it
}

// Corners lie on the mesh's rough outline, agents on its fine one, so on a ramp they can miss it in height.
static Vector3 WayTo(Vector3 corner, Vector3 from) {
    constexpr float Roughness = 0.3f;
    Vector3 way = corner - from;
    // A corner 0.2 m above the agent counts as level, or it might never come within the 0.1 m at
    // which Steer passes it. One on another floor keeps its height.
    if (Abs(way.y) < Roughness) way.y = 0;
    return way;
}

void NavigationAgent::OnEnable() { Warp(transform.Position() - Vector3(0, baseOffset, 0)); }

void NavigationAgent::OnDisable() {
    ResetPath();
    _onMesh = false;
}

bool NavigationAgent::Warp(Vector3 position) {
    std::optional<Vector3> found = Navigation::Sample(position, 2, areas);
    // The old path goes even if the warp fails, since it began somewhere else.
    ResetPath();
    _onMesh = found && IsActive();
    if (!_onMesh) return false;
    _position = *found;
    _velocity = {};
    if (updatePosition) transform.SetPosition(_position + Vector3(0, baseOffset, 0));
    return true;
}

bool NavigationAgent::SetDestination(Vector3 destination) {
    if (!_onMesh) return false;
    // After arrival HasPath is false, so without this check code that sets the same destination in
    // each frame would start a search each time.
    bool isThere =
        !_path.corners.empty() && Distance(_position, _path.corners.back()) < stoppingDistance + 0.2f;
    bool same = Distance(destination, _destination) < 0.001f && _searchedAt == Navigation::Changes() &&
                (_pending || HasPath() || isThere);
    _destination = destination;
    // A search that is already due stays due, whatever the new destination is.
    _pending |= !same;
    return true;
}

void NavigationAgent::SetPath(const NavigationPath& path) {
    _searchedAt = Navigation::Changes();
    _path = path;
    // Corner 0 is where the path starts, so the way leads to corner 1. A path with fewer than two
    // corners therefore counts as finished at once.
    _corner = 1;
    _pending = false;
    if (!path.corners.empty()) _destination = path.corners.back();
}

void NavigationAgent::ResetPath() {
    _path = {};
    _corner = 0;
    _pending = false;
    _desiredVelocity = {};
}

Vector3 NavigationAgent::SteeringTarget() const { return HasPath() ? _path.corners[_corner] : _position; }

float NavigationAgent::RemainingDistance() const {
    if (_pending || _path.status == NavigationPath::Invalid) return std::numeric_limits<float>::infinity();
    if (!HasPath()) return 0;
    // With the next corner 3 m away and a last leg of 4 m, this gives 7.
    float distance = WayTo(_path.corners[_corner], _position).Length();
    for (size_t i = _corner + 1; i < _path.corners.size(); ++i)
        distance += Distance(_path.corners[i - 1], _path.corners[i]);
    return distance;
}

void NavigationAgent::Move(Vector3 displacement) {
    if (!_onMesh) return;
    _position = Navigation::MoveAlong(_position, displacement, areas);
    if (updatePosition) transform.SetPosition(_position + Vector3(0, baseOffset, 0));
}

void NavigationAgent::SetNextPosition(Vector3 position) {
    // Walks over the mesh towards the reported place, so the agent stays on the mesh even if the
    // body left it. The transform is left to the code that moves the body.
    if (_onMesh) _position = Navigation::MoveAlong(_position, position - _position, areas);
}

void NavigationAgent::Update() {
    if (!_onMesh) return;
    // A door that opens or shuts outdates paths under way, but not those already walked to the
    // end.
    if (_pending || (HasPath() && _searchedAt != Navigation::Changes())) Search();
    float delta = Time::Delta();
    // Steer divides by delta.
    if (delta == 0) return;
    Steer(delta);
    PlaceObject(delta);
}

void NavigationAgent::Search() {
    // FindPath accepts points within 1 m of the mesh, so sampling first allows destinations up to
    // 2 m away from it.
    std::optional<Vector3> end = Navigation::Sample(_destination, 2, areas);
    NavigationPath path;
    Navigation::FindPath(_position, end.value_or(_destination), areas, path);
    // SetPath replaces the destination with the path's last corner. The wanted one is put back, or
    // SetDestination would take the same request for a new one.
    Vector3 wanted = _destination;
    SetPath(path);
    _destination = wanted;
}

void NavigationAgent::Steer(float delta) {
    // Corners count as passed a little before they are reached.
    while (HasPath() && _corner + 1 < _path.corners.size() &&
           WayTo(SteeringTarget(), _position).Length() < 0.1f)
        ++_corner;

    float remaining = RemainingDistance();
    bool arrived = !HasPath() || remaining <= std::max(stoppingDistance, 0.01f);
    _desiredVelocity = {};
    if (!arrived && !isStopped) {
        float wanted = speed;
        // The speed from which the agent can still stop in the distance left, √(2·a·d). With an
        // acceleration of 8 and 0.25 m left that is 2, plus 0.05 so that it doesn't crawl at the
        // very end.
        if (autoBraking)
            wanted = Min(wanted, Sqrt(2 * acceleration * Max(remaining - stoppingDistance, 0)) + 0.05f);
        Vector3 way = WayTo(SteeringTarget(), _position);
        wanted = Min(wanted, FastestTurn(way));
        // The second limit keeps it from overshooting the corner within one frame.
        _desiredVelocity = way.Normalized() * Min(wanted, way.Length() / delta);
    }
    _velocity = MoveTowards(_velocity, _desiredVelocity, acceleration * delta);
    // The path ends only once the agent has slowed below 0.1 m/s; until then it is still braking.
    if (arrived && _velocity.SqrLength() < 0.01f) _corner = _path.corners.size();
}

// Any faster, and it would circle round the corner for ever.
float NavigationAgent::FastestTurn(Vector3 way) const {
    // A circle through the corner has the radius d / (2·sin), and a sideways acceleration a allows
    // the speed √(a·radius) on it. With a = 8 and a corner 1 m away at a right angle, that is √(8
    // / 2) = 2 m/s. Corners behind count as at a right angle, and the lower bound avoids a
    // division by zero straight ahead.
    float ahead = Dot(_velocity.Normalized(), way.Normalized());
    float aside = ahead > 0 ? Sqrt(Max(1 - ahead * ahead, 0.0001f)) : 1;
    return Sqrt(acceleration * way.Length() / (2 * aside));
}

void NavigationAgent::PlaceObject(float delta) {
    if (updatePosition && _velocity != Vector3()) {
        Vector3 start = _position;
        Move(_velocity * delta);
        // An agent that was pushed off its path can be behind a wall now.
        bool isBlocked = HasPath() && Distance(start, _position) < 0.1f * _velocity.Length() * delta;
        // Blocked means that it covered less than a tenth of the way its velocity asked for. One
        // free frame starts the count again, so brushing past an edge doesn't cause a search.
        _blockedFor = isBlocked ? _blockedFor + delta : 0;
        if (_blockedFor > 0.3f) {
            _pending = true;
            _blockedFor = 0;
        }
    }
    Vector3 heading(_velocity.x, 0, _velocity.z);
    if (updateRotation && heading.SqrLength() > 0.01f)
        transform.SetRotation(
            RotateTowards(transform.Rotation(), Quaternion::LookRotation(heading), angularSpeed * delta));
}
