/*
 * Moves the arm by treating it as a flat linkage in the plane through the ring's axis. Awake
 * measures the joints and the egg's outline as they stand in the scene. LateUpdate then turns the
 * rig's shown aim into a yaw, a blended pose and a head angle, which Take applies as offsets from
 * rest. If the measuring fails, the arm stays as it was built.
 */
#include "game/scanner/ScannerArm.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/audio/BotMotorLoop.h"
#include "game/scanner/ScannerRig.h"
#include "game/terrain/EggMeshGenerator.h"

COMPONENT_CLASS(ScannerArm) {
    FIELDS(ringPivot, lift, shoulder, elbow, head, lens, eggMesh, gap, leanToShoulder, leanAtMiddle,
           liftAboveLowScan, liftAboveHighScan, minArmHeight, liftMin, liftMax, rotateLoop, liftLoop,
           rotateFullSpeed, liftFullSpeed);
}

static float AngleOf(Vector2 way) { return Atan2(way.y, way.x) * RadToDeg; }

// Drops the direction round the axis and keeps the distance from it and the height. The result
// doesn't depend on the yaw, and its x is never negative.
Vector2 ScannerArm::InPlane(Vector3 world) const {
    Vector3 up = ringPivot->transform.Up(), offset = world - ringPivot->transform.Position();
    return {ProjectOnPlane(offset, up).Length(), Dot(offset, up)};
}

Ray ScannerArm::Beam() const { return {lens->transform.Position(), lens->transform.Forward()}; }

void ScannerArm::Awake() {
    // Taken once, so targets stay where the egg was at Awake even if its model moves later.
    _eggToWorld = eggMesh->transform.LocalToWorld();
    for (size_t i = 0; i < _outline.size(); ++i) {
        // Runs from -90 to 90 degrees in 63 equal steps. One side stands for all, which relies on
        // the egg being round about its axis.
        float up = (float(i) / float(_outline.size() - 1) - 0.5f) * Pi;
        _outline[i] = InPlane(_eggToWorld.Point(eggMesh->GetOuterPoint({Cos(up), Sin(up), 0})));
    }
    _ready = MeasureJoints();
}

bool ScannerArm::MeasureJoints() {
    const Transform& ring = ringPivot->transform;
    _ringRest = ring.LocalRotation();
    _liftRest = lift->transform.LocalPosition();
    // The lift moves in its parent's space, so the ring's axis is converted before Take adds it to
    // a local position.
    _liftWay = lift->transform.Parent()->ToLocalVector(ring.Up());
    _restRadial = ProjectOnPlane(shoulder->transform.Position() - ring.Position(), ring.Up()).Normalized();

    Vector2 elbowAt = InPlane(elbow->transform.Position()), headAt = InPlane(head->transform.Position());
    _shoulderAt = InPlane(shoulder->transform.Position());
    _upperArm = Distance(_shoulderAt, elbowAt), _forearm = Distance(elbowAt, headAt);
    // Without a direction to the shoulder there is no yaw to measure from, and a segment without
    // length would break the divisions in Solve.
    if (_restRadial == Vector3() || Min(_upperArm, _forearm) < 0.001f) {
        LogError("[ScannerArm] The shoulder is on the ring axis, or a segment has no length.");
        return false;
    }
    _upperArmAngle = AngleOf(elbowAt - _shoulderAt), _forearmAngle = AngleOf(headAt - elbowAt);
    Vector3 looks = lens->transform.Forward();
    _lensAngle = AngleOf({Dot(looks, _restRadial), Dot(looks, ring.Up())});
    Vector2 aside{-Sin(_lensAngle * DegToRad), Cos(_lensAngle * DegToRad)};
    // Measured square to the lens's look: a lens that looks straight outward from 0.2 m above the
    // hinge has a side of 0.2.
    _lensSide = Dot(InPlane(lens->transform.Position()) - headAt, aside);

    bool areSquare = true;
    for (auto [object, joint] : {std::pair(&*shoulder, &_shoulder), {&*elbow, &_elbow}, {&*head, &_head}}) {
        // The joints bend about their own X axis, which may point either way through the plane.
        // The sign makes a positive angle turn from outward to up for all of them. A tilt of up to
        // about 11 degrees passes.
        float alignment = Dot(object->transform.Right(), Cross(_restRadial, ring.Up()));
        *joint = {object->transform.LocalRotation(), Sign(alignment)};
        if (Abs(alignment) > 0.98f) continue;
        LogError("[ScannerArm] {} X axis not square to the arm plane (alignment {:.2f})", object->name,
                 Abs(alignment));
        areSquare = false;
    }
    return areSquare;
}

void ScannerArm::LateUpdate() {
    const ScannerRig* rig = ScannerRig::Instance();
    if (!_ready || !rig) return;
    ScanAim aim = rig->ShownAim();
    _aimDir = aim.Direction();
    Vector3 target = _eggToWorld.Point(eggMesh->GetOuterPoint(_aimDir)), up = ringPivot->transform.Up();
    Vector3 radial = ProjectOnPlane(target - ringPivot->transform.Position(), up);
    // A target almost on the axis gives no usable direction, so the last yaw stays.
    if (radial.SqrLength() > 1e-4f) _yaw = SignedAngle(_restRadial, radial, up);

    // Must come before PoseAt, which blends the poses that this solves.
    EnsurePoses(rig->MinLatitude(), rig->MaxLatitude());
    Pose pose = PoseAt(InverseLerp(rig->MinLatitude(), rig->MaxLatitude(), aim.latitude));
    Vector2 way = InPlane(target) - pose.HeadOf(*this);
    float looks = AngleOf(way);
    // The beam passes beside the hinge, so the head turns a little to make it hit the target: 0.2
    // m aside at 4 m takes 2.9 degrees. The length check keeps the ratio within Asin's range.
    if (way.Length() > Abs(_lensSide) + 0.001f) looks -= Asin(_lensSide / way.Length()) * RadToDeg;
    // The head hangs from the other two joints, so their bends are taken off, as is the angle that
    // the lens has at rest.
    Take(pose, looks - _lensAngle - pose.shoulder - pose.elbow);
    DriveMotors(pose.lift);
}

void ScannerArm::Take(const Pose& pose, float headAngle) {
    ringPivot->transform.SetLocalRotation(_ringRest * Quaternion::AngleAxis(_yaw, Vector3::Up()));
    lift->transform.SetLocalPosition(_liftRest + _liftWay * pose.lift);
    auto bend = [](GameObject& object, const Joint& joint, float angle) {
        object.transform.SetLocalRotation(joint.rest *
                                          Quaternion::AngleAxis(angle * joint.sign, Vector3::Right()));
    };
    bend(*shoulder, _shoulder, pose.shoulder);
    bend(*elbow, _elbow, pose.elbow);
    bend(*head, _head, headAngle);
}

void ScannerArm::DriveMotors(float liftNow) {
    float yawBefore = std::exchange(_lastYaw, _yaw), liftBefore = std::exchange(_lastLift, liftNow);
    float time = Time::Delta();
    // The first frame has no earlier position to compare with. The exchanges above have already
    // stored the current one for the next frame.
    if (!std::exchange(_moved, true) || time <= 0) return;
    // DeltaAngle keeps a step across 180 degrees small. At a full speed of 40, turning 20 degrees
    // a second drives the loop at 0.5.
    rotateLoop->Drive(Abs(DeltaAngle(yawBefore, _yaw)) / time / rotateFullSpeed, true);
    liftLoop->Drive(Abs(liftNow - liftBefore) / time / liftFullSpeed, true);
}
