#include "game/player/camera/CinematicCamera.h"

#include "engine/animation/Animator.h"
#include "engine/objects/GameObject.h"

#include <algorithm>

DESCRIBE_ENUM(CinematicCamera::Mode, Path, Orbit)
DESCRIBE_ENUM(CinematicCamera::RotationMode, WaypointRotation, LookAtTarget, FaceMovement)
DESCRIBE_RECORD(CinematicCamera::Waypoint, point, fieldOfView)
DESCRIBE_RECORD(CinematicCamera::AnimatorCue, animator, trigger)

COMPONENT_CLASS(CinematicCamera) {
    FIELDS(mode, waypoints, loop, curveTension, rotationMode, lookAtTarget, orbitCenter, orbitRadius,
           orbitHeight, orbitRevolutions, orbitStartAngle, orbitFieldOfView, startHold, duration, speedCurve,
           onShown, onStart, onComplete, startCues, smoothing, positionSmoothTime, rotationSmoothTime,
           fovSmoothTime);
}

std::vector<const CinematicCamera::Waypoint*> CinematicCamera::ValidWaypoints() const {
    std::vector<const Waypoint*> valid;
    for (const Waypoint& waypoint : waypoints)
        if (waypoint.point) valid.push_back(&waypoint);
    return valid;
}

int CinematicCamera::SegmentCount(size_t valid) const { return valid < 2 ? 0 : int(valid) - !loop; }

bool CinematicCamera::IsPlayable() const { return mode == Mode::Orbit || ValidWaypoints().size() > 1; }

void CinematicCamera::FireStartCues() const {
    for (const AnimatorCue& cue : startCues)
        if (cue.animator && !cue.trigger.empty()) cue.animator->SetTrigger(cue.trigger);
    onStart.Raise();
}

// The path. A position counts segments, so 1.5 is halfway between the second and the third waypoint

// Beyond its ends, an open path stays at its last waypoint.
const CinematicCamera::Waypoint& CinematicCamera::At(const std::vector<const Waypoint*>& valid,
                                                     int index) const {
    int count = int(valid.size());
    return *valid[size_t(loop ? (index % count + count) % count : std::clamp(index, 0, count - 1))];
}

Vector3 CinematicCamera::CatmullRom(Vector3 p0, Vector3 p1, Vector3 p2, Vector3 p3, float t) const {
    float m = (1 - curveTension) / 2, t2 = t * t, t3 = t2 * t;
    return p1 * (2 * t3 - 3 * t2 + 1) + (p2 - p0) * (m * (t3 - 2 * t2 + t)) + p2 * (-2 * t3 + 3 * t2) +
           (p3 - p1) * (m * (t3 - t2));
}

CinematicCamera::Spot CinematicCamera::SamplePosition(const std::vector<const Waypoint*>& valid,
                                                      float place) const {
    if (valid.size() < 2)
        return {valid.empty() ? transform.Position() : valid[0]->point->transform.Position(), Vector3::Forward()};
    int segment = std::clamp(int(place), 0, SegmentCount(valid.size()) - 1);
    float t = place - float(segment);
    Vector3 points[4];
    for (int i = 0; i < 4; ++i) points[i] = At(valid, segment - 1 + i).point->transform.Position();
    auto at = [&](float t) { return CatmullRom(points[0], points[1], points[2], points[3], t); };
    Vector3 position = at(t);
    return {position, at(Min(t + 0.01f, 1)) - position};
}

void CinematicCamera::Measure(const std::vector<const Waypoint*>& valid) const {
    constexpr int PerSegment = 24;
    _isMeasured = true;
    _milestones.clear();
    int segments = SegmentCount(valid.size()), count = segments * PerSegment;
    if (segments == 0) return;
    float length = 0;
    Vector3 last;
    for (int i = 0; i <= count; ++i) {
        float place = float(i) / float(count) * float(segments);
        Vector3 position = SamplePosition(valid, place).position;
        if (i > 0) length += Distance(last, position);
        last = position;
        _milestones.push_back({length, place});
    }
    if (length > 1e-6f)
        for (Milestone& milestone : _milestones) milestone.length /= length;
}

float CinematicCamera::PlaceAt(float share) const {
    if (_milestones.empty()) return 0;
    share = Clamp01(share);
    auto after =
        std::lower_bound(_milestones.begin(), _milestones.end() - 1, share,
                         [](const Milestone& milestone, float share) { return milestone.length < share; });
    if (after == _milestones.begin()) return after->place;
    const Milestone& before = after[-1];
    float t = Approximately(before.length, after->length)
                  ? 0
                  : Clamp01((share - before.length) / (after->length - before.length));
    return Lerp(before.place, after->place, t);
}

// The view

PlayerCamera::ViewPose CinematicCamera::Sample(float moment) const {
    if (mode == Mode::Orbit) return SampleOrbit(moment);
    std::vector<const Waypoint*> valid = ValidWaypoints();
    if (!_isMeasured) Measure(valid);
    float place = PlaceAt(speedCurve.Evaluate(Clamp01(moment)));
    Spot spot = SamplePosition(valid, place);

    // Rotation and zoom ease from one waypoint to the next.
    Quaternion rotation = valid.empty() ? transform.Rotation() : valid[0]->point->transform.Rotation();
    float fieldOfView = valid.empty() ? 60 : valid[0]->fieldOfView;
    if (valid.size() > 1) {
        int segment = std::clamp(int(place), 0, SegmentCount(valid.size()) - 1);
        float t = Clamp01(place - float(segment)), eased = t * t * (3 - 2 * t);
        const Waypoint &from = At(valid, segment), &to = At(valid, segment + 1);
        rotation = Slerp(from.point->transform.Rotation(), to.point->transform.Rotation(), eased);
        fieldOfView = Lerp(from.fieldOfView, to.fieldOfView, eased);
    }
    if (rotationMode == RotationMode::FaceMovement && spot.tangent.SqrLength() > 1e-6f)
        rotation = Quaternion::LookRotation(spot.tangent.Normalized());
    if (rotationMode == RotationMode::LookAtTarget && lookAtTarget)
        rotation = Quaternion::LookRotation((lookAtTarget->transform.Position() - spot.position).Normalized());
    return {spot.position, rotation, fieldOfView};
}

PlayerCamera::ViewPose CinematicCamera::SampleOrbit(float moment) const {
    Vector3 center = orbitCenter ? orbitCenter->transform.Position() : transform.Position();
    float angle = (orbitStartAngle + orbitRevolutions * 360 * moment) * DegToRad;
    Vector3 position = center + Vector3(orbitRadius * Cos(angle), orbitHeight, orbitRadius * Sin(angle));
    Vector3 inward = center - position;
    return {position, inward.SqrLength() > 1e-6f ? Quaternion::LookRotation(inward) : transform.Rotation(),
            orbitFieldOfView};
}
