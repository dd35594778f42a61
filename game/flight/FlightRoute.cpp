#include "game/flight/FlightRoute.h"

#include <algorithm>

void FlightRoute::Set(std::vector<Vector3> points, Vector3 drone) {
    Vector3 before = IsEmpty() ? drone : At(_leader);
    _points = std::move(points);
    _distances.clear();
    _length = 0;
    for (size_t i = 0; i < _points.size(); ++i) {
        if (i > 0) _length += Distance(_points[i - 1], _points[i]);
        _distances.push_back(_length);
    }
    if (IsEmpty()) return;
    constexpr float near = 1;
    _leader = Project(drone);
    float ahead = Project(before);
    if (Distance(At(ahead), before) <= near) _leader = Max(_leader, ahead);
}

Vector3 FlightRoute::At(float distance) const {
    auto next = size_t(std::ranges::lower_bound(_distances, distance) - _distances.begin());
    if (next == 0) return _points.front();
    if (next == _points.size()) return _points.back();
    float leg = _distances[next] - _distances[next - 1];
    return Lerp(_points[next - 1], _points[next], leg > 0 ? (distance - _distances[next - 1]) / leg : 0);
}

float FlightRoute::Project(Vector3 place) const {
    float best = 0, nearest = 1e30f;
    for (size_t i = 1; i < _points.size(); ++i) {
        Vector3 leg = _points[i] - _points[i - 1];
        if (leg.SqrLength() < 1e-6f) continue;
        float share = Clamp01(Dot(place - _points[i - 1], leg) / leg.SqrLength());
        float distance = (_points[i - 1] + leg * share - place).SqrLength();
        if (distance < nearest) nearest = distance, best = _distances[i - 1] + share * leg.Length();
    }
    return best;
}

Vector3 FlightRoute::Lead(Vector3 drone, float topSpeed, float acceleration, float leash, float seconds) {
    float braking = Sqrt(2 * acceleration * Max(_length - _leader, 0));
    _leaderSpeed = MoveTowards(_leaderSpeed, Min(topSpeed, braking), acceleration * seconds);
    _leader = std::min({_leader + _leaderSpeed * seconds, _length, Project(drone) + leash});
    return At(_leader);
}
