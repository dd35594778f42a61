// The distance is computed with the algorithm of Gilbert, Johnson and Keerthi (GJK): the difference of two
// convex bodies is convex, and their distance is that of its nearest point to zero. A simplex of up to four
// of its corners moves towards that point. It uses doubles, which avoids all special cases for flat and thin
// ones.
//
// Sweep relies on the distance along a straight path being a convex function of the distance travelled:
// Newton's steps from the near side never pass the first touch, and about five of them reach it.
#include "engine/physics/shapes/Convex.h"

#include <BulletCollision/CollisionShapes/btConvexInternalShape.h>
#include <BulletCollision/NarrowPhaseCollision/btGjkEpa2.h>

#include <limits>

Convex Convex::Sphere(Vector3 center, float radius) {
    Convex sphere;
    sphere.origin = center;
    sphere.radius = radius;
    return sphere;
}

Convex Convex::Capsule(Vector3 center, Vector3 halfAxis, float radius) {
    Convex capsule = Sphere(center, radius);
    capsule.axes[0] = halfAxis;
    capsule.axisCount = 1;
    return capsule;
}

Convex Convex::Box(Vector3 center, Quaternion rotation, Vector3 halfSize) {
    Convex box = Hull(center, rotation, halfSize, nullptr, 0);
    box.axisCount = 3;
    return box;
}

Convex Convex::Hull(Vector3 origin, Quaternion rotation, Vector3 scale, const Vector3* points, int count) {
    Convex hull;
    hull.origin = origin;
    hull.axes[0] = rotation.Right() * scale.x;
    hull.axes[1] = rotation.Up() * scale.y;
    hull.axes[2] = rotation.Forward() * scale.z;
    hull.points = points;
    hull.pointCount = count;
    return hull;
}

Convex Convex::Triangle(const Vector3* corners) { return Hull({}, {}, {1, 1, 1}, corners, 3); }

Vector3 Convex::Support(Vector3 direction) const {
    if (!points) {
        Vector3 sum;
        for (int i = 0; i < axisCount; ++i) sum += Dot(axes[i], direction) < 0 ? -axes[i] : axes[i];
        return sum;
    }
    Vector3 local{Dot(axes[0], direction), Dot(axes[1], direction), Dot(axes[2], direction)};
    Vector3 best = points[0];
    float height = Dot(best, local);
    for (int i = 1; i < pointCount; ++i) {
        float other = Dot(points[i], local);
        if (other > height) height = other, best = points[i];
    }
    return axes[0] * best.x + axes[1] * best.y + axes[2] * best.z;
}

Bounds Convex::GetBounds() const {
    Vector3 low, high;
    for (int axis = 0; axis < 3; ++axis) {
        Vector3 direction;
        direction[axis] = 1;
        high[axis] = Support(direction)[axis] + radius;
        low[axis] = Support(-direction)[axis] - radius;
    }
    return {origin + low, origin + high};
}

namespace {

struct Real3 {
    double x = 0, y = 0, z = 0;
    Real3() = default;
    Real3(double x, double y, double z) : x(x), y(y), z(z) {}
    Real3(Vector3 v) : x(v.x), y(v.y), z(v.z) {}
    Real3 operator+(Real3 b) const { return {x + b.x, y + b.y, z + b.z}; }
    Real3 operator-(Real3 b) const { return {x - b.x, y - b.y, z - b.z}; }
    Real3 operator*(double s) const { return {x * s, y * s, z * s}; }
    Vector3 Single() const { return {float(x), float(y), float(z)}; }
};
double Dot(Real3 a, Real3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
Real3 Cross(Real3 a, Real3 b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}

// A corner of the difference, with the point on `a` that it came from.
struct Corner {
    Real3 difference;
    Vector3 onA;
};

// Up to four corners, and the weights that give the point between them that is nearest to zero.
struct Simplex {
    Corner corners[4];
    double weights[4];
    int count = 0;

    Real3 Nearest() const {
        Real3 sum;
        for (int i = 0; i < count; ++i) sum = sum + corners[i].difference * weights[i];
        return sum;
    }
    Vector3 PointOnA() const {
        Real3 sum;
        for (int i = 0; i < count; ++i) sum = sum + Real3(corners[i].onA) * weights[i];
        return sum.Single();
    }

    // Keeps the corners that the nearest point is between. False if zero is inside.
    bool Reduce() {
        switch (count) {
        case 1: weights[0] = 1; return true;
        case 2: ReduceSegment(); return true;
        case 3: ReduceTriangle(); return true;
        default: return ReduceTetrahedron();
        }
    }

private:
    void Keep(int a) { corners[0] = corners[a], weights[0] = 1, count = 1; }
    void Keep(int a, int b, double t) {
        Corner first = corners[a], second = corners[b];
        corners[0] = first, corners[1] = second;
        weights[0] = 1 - t, weights[1] = t;
        count = 2;
    }

    void ReduceSegment() {
        Real3 a = corners[0].difference, ab = corners[1].difference - a;
        double t = -Dot(a, ab), length = Dot(ab, ab);
        if (t <= 0)
            Keep(0);
        else if (t >= length)
            Keep(1);
        else
            Keep(0, 1, t / length);
    }

    void ReduceTriangle() {
        Real3 a = corners[0].difference, b = corners[1].difference, c = corners[2].difference;
        Real3 ab = b - a, ac = c - a;
        double d1 = -Dot(ab, a), d2 = -Dot(ac, a);
        if (d1 <= 0 && d2 <= 0) return Keep(0);
        double d3 = -Dot(ab, b), d4 = -Dot(ac, b);
        if (d3 >= 0 && d4 <= d3) return Keep(1);
        double vc = d1 * d4 - d3 * d2;
        if (vc <= 0 && d1 >= 0 && d3 <= 0) return Keep(0, 1, d1 / (d1 - d3));
        double d5 = -Dot(ab, c), d6 = -Dot(ac, c);
        if (d6 >= 0 && d5 <= d6) return Keep(2);
        double vb = d5 * d2 - d1 * d6;
        if (vb <= 0 && d2 >= 0 && d6 <= 0) return Keep(0, 2, d2 / (d2 - d6));
        double va = d3 * d6 - d5 * d4;
        if (va <= 0 && d4 - d3 >= 0 && d5 - d6 >= 0) return Keep(1, 2, (d4 - d3) / ((d4 - d3) + (d5 - d6)));
        double sum = va + vb + vc;
        weights[0] = va / sum, weights[1] = vb / sum, weights[2] = vc / sum;
    }

    bool ReduceTetrahedron() {
        static constexpr int faces[4][4] = {{0, 1, 2, 3}, {0, 2, 3, 1}, {0, 3, 1, 2}, {1, 3, 2, 0}};
        Simplex best;
        double nearest = std::numeric_limits<double>::max();
        for (auto& face : faces) {
            Real3 a = corners[face[0]].difference;
            Real3 normal = Cross(corners[face[1]].difference - a, corners[face[2]].difference - a);
            double zeroSide = -Dot(a, normal), innerSide = Dot(corners[face[3]].difference - a, normal);
            if (zeroSide * innerSide > 0) continue;
            Simplex candidate;
            for (int i = 0; i < 3; ++i) candidate.corners[i] = corners[face[i]];
            candidate.count = 3;
            candidate.ReduceTriangle();
            Real3 point = candidate.Nearest();
            double distance = Dot(point, point);
            if (distance < nearest) nearest = distance, best = candidate;
        }
        if (best.count == 0) return false;
        *this = best;
        return true;
    }
};

struct CoreDistance {
    double distance = 0; // 0 if the cores overlap
    Vector3 normal;      // from b towards a
    Vector3 onA;         // relative to a's origin
};

// With a limit, stops as soon as the cores are known to be farther apart than that.
CoreDistance MeasureCores(const Convex& a, const Convex& b,
                          double limit = std::numeric_limits<double>::max()) {
    Real3 offset = Real3(a.origin) - Real3(b.origin);
    auto corner = [&](Vector3 direction) {
        Vector3 onA = a.Support(direction);
        return Corner{offset + Real3(onA) - Real3(b.Support(-direction)), onA};
    };

    Simplex simplex;
    Vector3 start = (b.origin - a.origin);
    simplex.corners[0] = corner(start == Vector3() ? Vector3(1, 0, 0) : start);
    simplex.weights[0] = 1;
    simplex.count = 1;
    Real3 nearest = simplex.corners[0].difference;
    double square = Dot(nearest, nearest);

    for (int round = 0; round < 40 && square > 1e-14; ++round) {
        // The corner farthest towards zero. If it is hardly closer than what we have, we have arrived.
        Corner next = corner((nearest * (-1 / __builtin_sqrt(square))).Single());
        double ahead = Dot(nearest, next.difference);
        if (ahead > 0 && ahead * ahead > limit * limit * square) break;
        if (square - ahead <= square * 1e-7) break;

        Simplex grown = simplex;
        grown.corners[grown.count++] = next;
        if (!grown.Reduce()) return {};
        Real3 point = grown.Nearest();
        double newSquare = Dot(point, point);
        if (newSquare >= square) break; // at the limit of precision
        simplex = grown, nearest = point, square = newSquare;
    }
    if (square <= 1e-14) return {};
    double distance = __builtin_sqrt(square);
    return {distance, (nearest * (1 / distance)).Single(), simplex.PointOnA()};
}

// A core for Bullet, which finds the depth of overlapping ones.
class CoreShape : public btConvexInternalShape {
public:
    explicit CoreShape(const Convex& core) : _core(core) {
        m_shapeType = CUSTOM_CONVEX_SHAPE_TYPE;
        m_collisionMargin = 0;
    }
    btVector3 localGetSupportingVertex(const btVector3& direction) const override {
        Vector3 point = _core.Support({direction.x(), direction.y(), direction.z()});
        return {point.x, point.y, point.z};
    }
    btVector3 localGetSupportingVertexWithoutMargin(const btVector3& direction) const override {
        return localGetSupportingVertex(direction);
    }
    void batchedUnitVectorGetSupportingVertexWithoutMargin(const btVector3* directions, btVector3* points,
                                                           int count) const override {
        for (int i = 0; i < count; ++i) points[i] = localGetSupportingVertex(directions[i]);
    }
    void calculateLocalInertia(btScalar, btVector3&) const override {}
    const char* getName() const override { return "Core"; }

private:
    const Convex& _core;
};

Separation MeasureDepth(const Convex& a, const Convex& b) {
    // How far `a` has to move along a direction to leave `b`.
    auto depthAlong = [&](Vector3 direction) {
        return Dot(b.origin - a.origin + b.Support(direction) - a.Support(-direction), direction);
    };
    Separation result;
    result.normal = (a.origin - b.origin).Normalized();
    if (result.normal == Vector3()) result.normal = Vector3::Up();
    float depth = depthAlong(result.normal);
    auto consider = [&](Vector3 direction) {
        float other = direction == Vector3() ? depth : depthAlong(direction);
        if (other < depth) depth = other, result.normal = direction;
    };

    // Upright capsules whose axes meet separate sideways.
    consider({1, 0, 0});
    consider({0, 0, 1});

    btGjkEpaSolver2::sResults deep;
    CoreShape shapeA(a), shapeB(b);
    btTransform poseA = btTransform::getIdentity(), poseB = poseA;
    Vector3 offset = b.origin - a.origin;
    poseB.setOrigin({offset.x, offset.y, offset.z});
    btVector3 guess(-offset.x, -offset.y + 1e-3f, -offset.z);
    if (btGjkEpaSolver2::Penetration(&shapeA, poseA, &shapeB, poseB, guess, deep))
        consider(Vector3(deep.normal.x(), deep.normal.y(), deep.normal.z()).Normalized());

    // From outside, the nearest direction is exact. This fixes poor answers for shallow overlaps.
    Convex out = a;
    out.origin += result.normal * (depth + 0.01f);
    consider(MeasureCores(out, b).normal);

    result.distance = -depth - a.radius - b.radius;
    result.pointA = a.origin + a.Support(-result.normal) - result.normal * a.radius;
    result.pointB = result.pointA - result.normal * result.distance;
    return result;
}
}

Separation Separate(const Convex& a, const Convex& b) {
    CoreDistance cores = MeasureCores(a, b);
    if (cores.distance == 0) return MeasureDepth(a, b);
    Separation result;
    result.distance = float(cores.distance - a.radius - b.radius);
    result.normal = cores.normal;
    result.pointA = a.origin + cores.onA - cores.normal * a.radius;
    result.pointB = result.pointA - cores.normal * result.distance;
    return result;
}

bool Overlap(const Convex& a, const Convex& b) {
    double reach = double(a.radius) + double(b.radius);
    return MeasureCores(a, b, reach).distance <= reach;
}

bool Sweep(const Convex& moving, Vector3 direction, float maxDistance, const Convex& target, Touch& touch) {
    constexpr double tolerance = 1e-5;
    double reach = double(moving.radius) + double(target.radius);
    Convex at = moving;
    double travelled = 0;
    for (int round = 0; round < 32; ++round) {
        CoreDistance cores = MeasureCores(at, target);
        if (cores.distance == 0) return false; // they overlapped from the start
        double gap = cores.distance - reach, closing = -Dot(Real3(direction), Real3(cores.normal));
        if (closing <= 1e-6) return false; // past the closest point
        travelled += gap / closing;
        if (travelled > double(maxDistance)) return false;
        at.origin = (Real3(moving.origin) + Real3(direction) * travelled).Single();
        if (gap > tolerance) continue;

        touch.distance = Max(float(travelled), 0.0f);
        touch.normal = cores.normal;
        touch.point = at.origin + cores.onA - cores.normal * moving.radius;
        return true;
    }
    return false;
}
