/*
 * Guides loose pieces along a line of waypoints to the exit. TryGetDrainDirection projects a
 * position onto the nearest segment, sums up the route left from there, and steers towards a point
 * that PointAhead finds a little farther on. Awake only logs a faulty route; Usable is asked again
 * on each query and refuses it.
 */
#include "game/tunnel/TunnelDrainRoute.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"

#include <algorithm>
#include <climits>

COMPONENT_CLASS(TunnelDrainRoute) { FIELDS(waypoints, corridorRadius, arrivalRadius, lookAhead); }

void TunnelDrainRoute::Awake() {
    if (*s_instance)
        LogError("[TunnelDrainRoute] '{}' is a second route", gameObject.name);
    else
        *s_instance = this;
    if (waypoints.size() < 2)
        LogError("[TunnelDrainRoute] '{}' needs at least two waypoints", gameObject.name);
    for (size_t i = 0; i < waypoints.size(); ++i)
        if (!waypoints[i])
            LogError("[TunnelDrainRoute] '{}' has an empty slot at waypoints[{}].", gameObject.name, i);
}

void TunnelDrainRoute::OnDestroy() {
    // A second route never became the instance, so its end must not clear the first one.
    if (*s_instance == this) *s_instance = nullptr;
}

bool TunnelDrainRoute::Usable() const {
    return waypoints.size() >= 2 &&
           std::all_of(waypoints.begin(), waypoints.end(), [](auto& at) { return at; });
}

bool TunnelDrainRoute::TryGetDrainDirection(Vector3 worldPos, float stopFraction, Vector3& direction,
                                            int& remainingCm) const {
    direction = {};
    remainingCm = INT_MAX;
    if (!Usable()) return false;

    // The nearest point on the route, and how far the exit is from there
    float nearest = 0, remaining = 0, along = 0;
    size_t segment = 0;
    for (size_t i = 0; i + 1 < waypoints.size(); ++i) {
        Vector3 a = waypoints[i]->transform.Position(), way = waypoints[i + 1]->transform.Position() - a;
        float length = way.Length();
        float t = length > 1e-3f ? Clamp01(Dot(worldPos - a, way) / (length * length)) : 0;
        float distance = Distance(a + way * t, worldPos);
        remaining += length;
        if (i > 0 && distance >= nearest) continue;
        // A nearer segment restarts the sum with its own rest, and later ones add their full
        // length. On segments of 3 and 4, a nearest point one third along the first leaves 2 + 4 =
        // 6.
        nearest = distance, segment = i, along = t, remaining = (1 - t) * length;
    }
    // With an arrivalRadius of 2.5, guiding ends 2.5 before the exit at a stopFraction of 1, but
    // only 0.375 before it at 0.
    if (nearest > corridorRadius || remaining <= arrivalRadius * (0.15f + 0.85f * Clamp01(stopFraction)))
        return false;
    Vector3 way = PointAhead(segment, along, lookAhead) - worldPos;
    if (way.SqrLength() < 1e-6f) return false;
    direction = way.Normalized();
    remainingCm = RoundToInt(remaining * 100);
    return true;
}

Vector3 TunnelDrainRoute::PointAhead(size_t segment, float t, float distance) const {
    Vector3 at =
        Lerp(waypoints[segment]->transform.Position(), waypoints[segment + 1]->transform.Position(), t);
    for (size_t i = segment + 1; i < waypoints.size(); ++i) {
        Vector3 next = waypoints[i]->transform.Position();
        float away = Distance(at, next);
        // If 0.4 of the segment is left and the distance is 1, the point lies 0.6 into the next
        // one. Past the exit, the last waypoint is returned.
        if (distance <= away) return at + (next - at) * (distance / Max(away, 1e-6f));
        distance -= away;
        at = next;
    }
    return at;
}
