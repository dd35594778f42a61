// The arm that carries the scanner's lens round the egg. A ring turns about the egg's axis, a lift slides along it, and
// a shoulder, an elbow and a head bend in the plane through both. It follows what the rig shows, on each peer.
//
// The joints blend between three poses, for the lowest, the middle and the highest aim. In all of them the head keeps
// clear of the egg.
//
//     ScannerArm.cpp        the joints, in each frame
//     ScannerArm_Poses.cpp  the three poses
#pragma once

#include "engine/math/Matrix.h"
#include "engine/math/Shapes.h"
#include "engine/objects/Component.h"

#include <array>

class BotMotorLoop;
class EggMeshGenerator;

class ScannerArm : public Component {
    COMPONENT(ScannerArm, Component);

public:
    bool IsReady() const { return _ready; }
    Ray Beam() const;                          // from the lens
    Vector3 AimDir() const { return _aimDir; } // in the egg's space
    const EggMeshGenerator& Egg() const { return *eggMesh; }
    const Matrix4& EggToWorld() const { return _eggToWorld; } // where it rests

protected:
    void Awake() override;
    void LateUpdate() override;

private:
    // Points of the arm's plane: away from the ring's axis, and up along it.
    Vector2 InPlane(Vector3 world) const;

    // How far the joints are from rest, in metres and degrees.
    struct Pose {
        float lift = 0, shoulder = 0, elbow = 0;
        Vector2 HeadOf(const ScannerArm& arm) const;
    };
    Pose PoseAt(float share) const; // between the lowest and the highest aim
    void EnsurePoses(float lowest, float highest);
    Pose Solve(float latitude, float share, float lean) const;
    Vector2 HeadSpot(Vector2 target, Vector2 normal, Vector2 toShoulder, float lean) const;
    float Clearance(Vector2 point) const; // from the egg

    bool MeasureJoints();
    void Take(const Pose& pose, float headAngle);
    void DriveMotors(float lift);

    // Set in the scene.
    Ref<GameObject> ringPivot, lift, shoulder, elbow, head, lens;
    Ref<EggMeshGenerator> eggMesh;
    float gap = 4;                                       // between the head and the egg
    float leanToShoulder = 0.5f, leanAtMiddle = 0;       // away from straight above the surface, 0 to 1
    float liftAboveLowScan = 30, liftAboveHighScan = 20; // how far the shoulder is above the aim
    float minArmHeight = 5;                              // of the head, in the world
    float liftMin = -10, liftMax = 0;
    Ref<BotMotorLoop> rotateLoop, liftLoop;
    float rotateFullSpeed = 40, liftFullSpeed = 10; // at which they are loudest

    // As built
    struct Joint {
        Quaternion rest;
        float sign = 1; // of its axis
    };
    bool _ready = false;
    Matrix4 _eggToWorld;
    Quaternion _ringRest;
    Vector3 _liftRest, _liftWay; // relative to its parent
    Vector3 _restRadial;         // from the axis to the shoulder
    Joint _shoulder, _elbow, _head;
    Vector2 _shoulderAt;
    float _upperArm = 0, _forearm = 0;                           // their lengths
    float _upperArmAngle = 0, _forearmAngle = 0, _lensAngle = 0; // at rest
    float _lensSide = 0;              // how far the lens looks past the head's hinge
    std::array<Vector2, 64> _outline; // of the egg, from below

    Pose _low, _middle, _high;
    Vector2 _posesFor{-1, -1}; // latitudes

    Vector3 _aimDir = Vector3::Forward();
    float _yaw = 0, _lastYaw = 0, _lastLift = 0;
    bool _moved = false;
};
