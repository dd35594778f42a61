#include "engine/physics/BulletShapes.h"

#include "engine/physics/shapes/MeshShape.h"

#include <btBulletCollisionCommon.h>

namespace {
constexpr float HullMargin = 0.005f; // Bullet puts it around hulls and triangles

btQuaternion TurnOf(const Convex& convex) {
    btMatrix3x3 basis;
    for (int i = 0; i < 3; ++i) {
        btVector3 axis = ToBullet(convex.axes[i].Normalized());
        for (int k = 0; k < 3; ++k) basis[k][i] = axis[k];
    }
    btQuaternion turn;
    basis.getRotation(turn);
    return turn;
}

btCollisionShape* MakeMesh(const Shape& shape, btTransform& pose) {
    // A mirrored space cannot be turned into place: the third scale takes the mirroring.
    Vector3 scale;
    for (int i = 0; i < 3; ++i) scale[i] = shape.convex.axes[i].Length();
    if (scale.x * scale.y * scale.z == 0) return nullptr;
    Convex upright = shape.convex;
    if (Dot(Cross(upright.axes[0], upright.axes[1]), upright.axes[2]) < 0) {
        upright.axes[2] = -upright.axes[2];
        scale.z = -scale.z;
    }
    pose.setRotation(TurnOf(upright));
    if (!shape.mesh->convex) {
        auto* mesh = new btScaledBvhTriangleMeshShape(shape.mesh->Tree(), ToBullet(scale));
        mesh->setMargin(HullMargin);
        return mesh;
    }
    auto* hull = new btConvexHullShape;
    for (Vector3 point : shape.mesh->points) hull->addPoint(ToBullet(point * scale), false);
    hull->recalcLocalAabb();
    hull->setMargin(HullMargin);
    return hull;
}
}

btCollisionShape* MakeBulletShape(const Shape& shape, btTransform& pose) {
    const Convex& convex = shape.convex;
    pose.setIdentity();
    pose.setOrigin(ToBullet(convex.origin));
    if (shape.mesh) return MakeMesh(shape, pose);
    if (convex.IsRound()) {
        if (convex.axisCount == 0) return new btSphereShape(convex.radius);
        pose = PoseOfBulletShape(shape);
        return new btCapsuleShape(convex.radius, convex.axes[0].Length() * 2);
    }
    if (convex.axisCount != 3) return nullptr;
    Vector3 half{convex.axes[0].Length(), convex.axes[1].Length(), convex.axes[2].Length()};
    if (half.x * half.y * half.z == 0) return nullptr;
    pose.setRotation(TurnOf(convex));
    return new btBoxShape(ToBullet(half));
}

btTransform PoseOfBulletShape(const Shape& capsule) {
    btTransform pose = btTransform::getIdentity();
    pose.setOrigin(ToBullet(capsule.convex.origin));
    if (Vector3 axis = capsule.convex.axes[0]; axis != Vector3()) {
        Quaternion turn = Quaternion::FromToRotation(Vector3::Up(), axis);
        pose.setRotation({turn.x, turn.y, turn.z, turn.w});
    }
    return pose;
}

void FreeBulletShape(btCompoundShape& compound) {
    for (int i = 0; i < compound.getNumChildShapes(); ++i) delete compound.getChildShape(i);
}

Solid SolidOf(const Shape& shape) {
    const Convex& convex = shape.convex;
    if (shape.mesh) {
        // The sum of the pyramids between the origin and each face.
        Solid solid;
        for (int i = 0; i < int(shape.mesh->triangles.size() / 3); ++i) {
            Vector3 corners[3];
            shape.Corners(i, corners);
            Vector3 a = corners[0] - convex.origin, b = corners[1] - convex.origin,
                    c = corners[2] - convex.origin;
            float volume = Dot(a, Cross(b, c)) / 6;
            solid.volume += volume;
            solid.center += (a + b + c) * (volume / 4);
        }
        if (solid.volume < 1e-9f) return {1e-9f, convex.origin};
        return {solid.volume, convex.origin + solid.center / solid.volume};
    }
    if (convex.IsRound()) {
        float area = Pi * convex.radius * convex.radius;
        return {area * (convex.radius * 4 / 3 + convex.axes[0].Length() * 2), convex.origin};
    }
    return {convex.axes[0].Length() * convex.axes[1].Length() * convex.axes[2].Length() * 8, convex.origin};
}
