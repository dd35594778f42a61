/*
 * Keeps a list of bends between two moving ends so that the cord follows the obstacles in its way.
 * LateUpdate first drops bends that are no longer needed, then those at either end that have
 * unwound, and then adds new ones where a segment is blocked. PathPoint numbers the ends and bends
 * as one sequence, which lets these steps treat an end like a neighbouring bend. Length, path and
 * swing pivot are read from the same list.
 */
#include "game/player/motor/TetherRope.h"

#include "engine/objects/GameObject.h"
#include "engine/physics/Physics.h"
#include "game/player/motor/GroundLayers.h"

COMPONENT_CLASS(TetherRope) { FIELDS(startPoint, endPoint, wrapRadius, maxWrapPoints); }

namespace {
constexpr int MaxNewBends = 20; // per frame
constexpr float ShortestSegment = 0.05f, LeastGap = 0.1f;

// The way that a path turns at a point, seen from above.
int BendSign(Vector3 before, Vector3 at, Vector3 next) {
    // The cross product in x and z: from (0, 0) over (1, 0) to (1, 1) it is 1, and the mirrored
    // path to (1, -1) gives -1.
    float turn = (at.x - before.x) * (next.z - at.z) - (at.z - before.z) * (next.x - at.x);
    return turn > 0.001f ? 1 : turn < -0.001f ? -1 : 0;
}
}

void TetherRope::Awake() { _layers = GroundLayers(); }

Vector3 TetherRope::PathPoint(int index) const {
    if (index <= 0) return startPoint->transform.Position();
    if (index > WrapCount()) return endPoint->transform.Position();
    return _wrapPoints[size_t(index - 1)].position;
}

Vector3 TetherRope::GetSwingPivot() const {
    if (!_wrapPoints.empty()) return _wrapPoints.back().position;
    return startPoint ? startPoint->transform.Position() : Vector3();
}

float TetherRope::GetRopeLength() const {
    // PathPoint needs both ends, so its callers check them first.
    if (!startPoint || !endPoint) return 0;
    float length = 0;
    for (int i = 0; i <= WrapCount(); ++i) length += Distance(PathPoint(i), PathPoint(i + 1));
    return length;
}

void TetherRope::GetPath(std::vector<Vector3>& path) const {
    path.clear();
    if (startPoint) path.push_back(startPoint->transform.Position());
    for (const WrapPoint& bend : _wrapPoints) path.push_back(bend.position);
    if (endPoint) path.push_back(endPoint->transform.Position());
}

void TetherRope::UpdateWrapping() {
    if (!WrappingEnabled || !startPoint || !endPoint) return;
    RemoveUnneededWraps();
    CheckForUnwrap();
    // A new bend creates new segments, so the search starts over.
    for (int added = 0; added < MaxNewBends; ++added) {
        int segment = 0;
        while (segment <= WrapCount() && !TryAddWrapPoint(segment)) ++segment;
        // No segment took another bend, so the cord is settled for this frame.
        if (segment > WrapCount()) return;
    }
}

// Removes bends whose neighbours have a clear line between them.
void TetherRope::RemoveUnneededWraps() {
    for (int i = 1; i <= WrapCount();) {
        if (IsBlocked(PathPoint(i - 1), PathPoint(i + 1))) {
            ++i;
            continue;
        }
        _wrapPoints.erase(_wrapPoints.begin() + (i - 1));
        // The bend before has a new neighbour now and is tested again: when bend 2 goes, bend 1 is
        // checked against the former bend 3.
        i = i > 1 ? i - 1 : 1;
    }
}

// The first and last bends are also removed when the cord turns the other way there.
void TetherRope::CheckForUnwrap() {
    auto turnsAsBefore = [&](int i) {
        return BendSign(PathPoint(i - 1), PathPoint(i), PathPoint(i + 1)) ==
               _wrapPoints[size_t(i - 1)].winding;
    };
    while (WrapCount() > 0 && !turnsAsBefore(1)) _wrapPoints.erase(_wrapPoints.begin());
    while (WrapCount() > 0 && !turnsAsBefore(WrapCount())) _wrapPoints.pop_back();
}

bool TetherRope::TryAddWrapPoint(int segment) {
    Vector3 a = PathPoint(segment), b = PathPoint(segment + 1);
    if (WrapCount() >= maxWrapPoints || Distance(a, b) < ShortestSegment) return false;
    RaycastHit hit;
    if (!Physics::Linecast(a, b, hit, _layers, Physics::Triggers::Ignore)) return false;
    Corner corner = FindBestWrapCorner(a, b, *hit.collider);
    // The gap to both ends stops bends from piling up in one place.
    if (!corner || !IsFinite(*corner) || Distance(*corner, a) < LeastGap || Distance(*corner, b) < LeastGap)
        return false;
    int winding = BendSign(a, *corner, b);
    // Bend i is stored at i - 1, so inserting at the segment's index puts the new one between a
    // and b.
    _wrapPoints.insert(_wrapPoints.begin() + segment, {*corner, winding ? winding : 1});
    return true;
}

bool TetherRope::IsBlocked(Vector3 from, Vector3 to) const {
    return Physics::Linecast(from, to, _layers, Physics::Triggers::Ignore);
}
