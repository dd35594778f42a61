/*
 * Turns a Shape into a Bullet shape, the transform that goes with it, and a volume with its
 * centre. A Bullet shape holds only sizes, so MakeBulletShape and PoseOfBulletShape must be given
 * the same Shape and agree on how they express mirroring. The caller owns the shape it gets.
 */
#include "engine/physics/bullet/BulletShapes.h"

#include "engine/physics/shapes/MeshShape.h"

#include <btBulletCollisionCommon.h>

namespace {
constexpr float HullMargin = 0.005f; // Bullet puts it around hulls and triangles

btCollisionShape* MakeMesh(const Shape& shape, Vector3 scale) {
    // Rotation can't express mirroring, so the third scale does.
    if (shape.convex.IsMirrored()) scale.z = -scale.z;
    if (!shape.mesh->convex) {
        // Bullet keeps a pointer to the tree, which must outlive this shape. The hull below copies
        // its points instead.
        auto* mesh = new btScaledBvhTriangleMeshShape(shape.mesh->Tree(), ToBullet(scale));
        mesh->setMargin(HullMargin);
        return mesh;
    }
    auto* hull = new btConvexHullShape;
    // False puts off computing the bounds until all points are in.
    for (Vector3 point : shape.mesh->points) hull->addPoint(ToBullet(point * scale), false);
    hull->recalcLocalAabb();
    hull->setMargin(HullMargin);
    return hull;
}
}

btCollisionShape* MakeBulletShape(const Shape& shape) {
    const Convex& convex = shape.convex;
    Vector3 lengths{convex.axes[0].Length(), convex.axes[1].Length(), convex.axes[2].Length()};
    if (convex.IsRound()) {
        if (convex.axisCount == 0) return new btSphereShape(convex.radius);
        // Bullet wants the full distance between the cap centres, and the axis is half of it.
        return new btCapsuleShape(convex.radius, lengths.x * 2);
    }
    if (lengths.x * lengths.y * lengths.z == 0) return nullptr;
    return shape.mesh ? MakeMesh(shape, lengths) : new btBoxShape(ToBullet(lengths));
}

btTransform PoseOfBulletShape(const Shape& shape) {
    btTransform pose = btTransform::getIdentity();
    pose.setOrigin(ToBullet(shape.convex.origin));
    const Vector3* axes = shape.convex.axes;
    if (shape.convex.IsRound()) {
        // Without a length there is no direction to turn to.
        if (axes[0] == Vector3()) return pose;
        Quaternion turn =
            Quaternion::FromToRotation(Vector3::Up(), axes[0]); // Bullet's capsules are along y
        pose.setRotation({turn.x, turn.y, turn.z, turn.w});
        return pose;
    }
    for (int i = 0; i < 3; ++i) {
        btVector3 axis = ToBullet(axes[i].Normalized());
        // Cancels the negative third scale from MakeMesh and keeps the basis a pure rotation.
        if (i == 2 && shape.convex.IsMirrored()) axis = -axis;
        for (int k = 0; k < 3; ++k) pose.getBasis()[k][i] = axis[k];
    }
    return pose;
}

void FreeBulletShape(btCompoundShape& compound) {
    // The compound still points to the deleted parts, so it must not be used for collisions
    // afterwards.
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
            // Signed: faces that look towards the origin subtract, so hollows and an origin
            // outside the mesh work out.
            float volume = Dot(a, Cross(b, c)) / 6;
            solid.volume += volume;
            solid.center += (a + b + c) * (volume / 4);
        }
        // An open or flat mesh can sum to nothing or less, and the centre is divided by the
        // volume.
        if (solid.volume < 1e-9f) return {1e-9f, convex.origin};
        return {solid.volume, convex.origin + solid.center / solid.volume};
    }
    if (convex.IsRound()) {
        float area = Pi * convex.radius * convex.radius;
        return {area * (convex.radius * 4 / 3 + convex.axes[0].Length() * 2), convex.origin};
    }
    // The axes are half lengths, hence 2 * 2 * 2.
    return {convex.axes[0].Length() * convex.axes[1].Length() * convex.axes[2].Length() * 8, convex.origin};
}
