// One shot of a cutscene: a path through waypoints, or an orbit around a centre. It only calculates the view at each
// moment; a CinematicSequence shows it.
//
//     "CinematicCamera": {"duration": 8, "waypoints": [{"point": "#from"}, {"point": "#to", "fieldOfView": 45}]}
//
// A path runs smoothly through all waypoints, at a speed that only `speedCurve` changes.
#pragma once

#include "engine/math/Curve.h"
#include "engine/math/Quaternion.h"
#include "engine/objects/Component.h"
#include "engine/objects/SceneEvent.h"
#include "game/player/camera/PlayerCamera.h"

class Animator;

class CinematicCamera : public Component {
    COMPONENT(CinematicCamera, Component);

public:
    enum class Mode : int32_t { Path, Orbit };
    enum class RotationMode : int32_t { WaypointRotation, LookAtTarget, FaceMovement };
    struct Waypoint {
        Ref<GameObject> point;
        float fieldOfView = 60;
        RECORD(Waypoint);
    };
    struct AnimatorCue {
        Ref<Animator> animator;
        std::string trigger;
        RECORD(AnimatorCue);
    };

    // Set in the scene.
    Mode mode = Mode::Path;
    std::vector<Waypoint> waypoints;
    bool loop = false;
    float curveTension = 0;
    RotationMode rotationMode = RotationMode::WaypointRotation;
    Ref<GameObject> lookAtTarget, orbitCenter; // without a centre, it orbits this object
    float orbitRadius = 5, orbitHeight = 1.5f, orbitRevolutions = 1, orbitStartAngle = 0,
          orbitFieldOfView = 60;
    float startHold = 0, duration = 8;
    Curve speedCurve = Curve::EaseInOut({0, 0}, {1, 1});
    SceneEvent onShown, onStart, onComplete; // first shown; begins to move; has arrived
    std::vector<AnimatorCue> startCues;
    bool smoothing = false;
    float positionSmoothTime = 0.12f, rotationSmoothTime = 0.12f, fovSmoothTime = 0.12f;

    bool IsPlayable() const;
    void MarkDirty() { _isMeasured = false; }          // call when waypoints might have moved
    PlayerCamera::ViewPose Sample(float moment) const; // from 0 to 1
    void FireStartCues() const;

private:
    struct Spot {
        Vector3 position, tangent;
    };
    std::vector<const Waypoint*> ValidWaypoints() const; // those whose point still exists
    int SegmentCount(size_t valid) const;
    const Waypoint& At(const std::vector<const Waypoint*>& valid, int index) const;
    Vector3 CatmullRom(Vector3 p0, Vector3 p1, Vector3 p2, Vector3 p3, float t) const;
    Spot SamplePosition(const std::vector<const Waypoint*>& valid, float place) const;
    void Measure(const std::vector<const Waypoint*>& valid) const;
    float PlaceAt(float share) const;
    PlayerCamera::ViewPose SampleOrbit(float moment) const;

    // How far along the path each of its places is, from 0 to 1.
    struct Milestone {
        float length, place;
    };
    mutable std::vector<Milestone> _milestones;
    mutable bool _isMeasured = false;
};
