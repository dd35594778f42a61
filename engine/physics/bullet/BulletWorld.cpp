#include "engine/physics/bullet/BulletWorld.h"

#include "engine/objects/GameObject.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/Simulation.h"
#include "engine/physics/shapes/MeshShape.h"

#include <BulletCollision/CollisionDispatch/btCompoundCompoundCollisionAlgorithm.h>
#include <BulletCollision/CollisionDispatch/btConvexConvexAlgorithm.h>
#include <BulletCollision/CollisionShapes/btTriangleShape.h>
#include <BulletCollision/NarrowPhaseCollision/btGjkEpaPenetrationDepthSolver.h>

#include <algorithm>

namespace {
enum Kind { StandingCollider, MovingBody };
}

void Mark(btCollisionObject& object, Collider& collider) {
    object.setUserPointer(&collider);
    object.setUserIndex(StandingCollider);
}

void Mark(btCollisionObject& object, Rigidbody& body) {
    object.setUserPointer(&body);
    object.setUserIndex(MovingBody);
}

Rigidbody* BodyOf(const btCollisionObject& object) {
    return object.getUserIndex() == MovingBody ? static_cast<Rigidbody*>(object.getUserPointer()) : nullptr;
}

namespace {

float Combine(Collider::Combine ruleA, Collider::Combine ruleB, float a, float b) {
    switch (std::max(ruleA, ruleB)) {
    case Collider::Combine::Minimum: return Min(a, b);
    case Collider::Combine::Multiply: return a * b;
    case Collider::Combine::Maximum: return Max(a, b);
    default: return (a + b) * 0.5f;
    }
}

// The collider that a part of a shape belongs to. A triangle's parent is its mesh.
const Collider* ColliderOf(const btCollisionObjectWrapper* part) {
    while (part && !part->getCollisionShape()->getUserPointer()) part = part->m_parent;
    return part ? static_cast<const Collider*>(part->getCollisionShape()->getUserPointer()) : nullptr;
}

// A thin thing that is more than halfway through a triangle would leave it at the back. While its centre is
// in front, it is pushed out to the front; if its centre is behind, it doesn't touch. Returns whether this
// applied.
bool PushToFront(btManifoldPoint& point, const btCollisionObjectWrapper* part,
                 const btCollisionObjectWrapper* other, const Collider& collider, bool isFirst) {
    if (part->getCollisionShape()->getShapeType() != TRIANGLE_SHAPE_PROXYTYPE) return false;
    if (!other->getCollisionShape()->isConvex()) return false;
    const btTransform &pose = part->getWorldTransform(), &otherPose = other->getWorldTransform();
    const btVector3* corners = static_cast<const btTriangleShape*>(part->getCollisionShape())->m_vertices1;
    btVector3 front = pose.getBasis() * (corners[1] - corners[0]).cross(corners[2] - corners[0]).normalized();
    if (Simulation::ShapeOf(collider).convex.IsMirrored()) front = -front;
    btVector3 toFirst = isFirst ? -front : front;
    if (toFirst.dot(point.m_normalWorldOnB) > -0.3f) return false;

    btVector3 corner = pose * corners[0];
    if ((other->getCollisionObject()->getWorldTransform().getOrigin() - corner).dot(front) < 0) {
        point.m_localPointA += btVector3(10, 10, 10); // Bullet forgets points that are this far apart
        return true;
    }
    auto* convex = static_cast<const btConvexShape*>(other->getCollisionShape());
    btVector3 deepest =
        otherPose * convex->localGetSupportingVertex(-front * otherPose.getBasis()); // turned back
    btVector3 surface = deepest - front * (deepest - corner).dot(front);
    const btCollisionObjectWrapper *first = isFirst ? part : other, *second = isFirst ? other : part;
    point.m_positionWorldOnA = isFirst ? surface : deepest;
    point.m_positionWorldOnB = isFirst ? deepest : surface;
    point.m_localPointA = first->getCollisionObject()->getWorldTransform().invXform(point.m_positionWorldOnA);
    point.m_localPointB =
        second->getCollisionObject()->getWorldTransform().invXform(point.m_positionWorldOnB);
    point.m_normalWorldOnB = toFirst;
    point.setDistance((point.m_positionWorldOnA - point.m_positionWorldOnB).dot(toFirst));
    return true;
}

// Things that move over a mesh's seams must not feel the edges of its triangles. A contact there, unless the
// edge sticks out, gets the normal of the triangle's face. That would make round things turn, but they touch
// the right triangle anyway, so their contact is dropped.
void SmoothSeams(btManifoldPoint& point, const btCollisionObjectWrapper* part, const Collider& collider,
                 bool isFirst, bool otherIsRound) {
    if (part->getCollisionShape()->getShapeType() != TRIANGLE_SHAPE_PROXYTYPE) return;
    const btVector3* corners = static_cast<const btTriangleShape*>(part->getCollisionShape())->m_vertices1;
    btVector3 place =
        part->getWorldTransform().invXform(isFirst ? point.m_positionWorldOnA : point.m_positionWorldOnB);
    btVector3 face = (corners[1] - corners[0]).cross(corners[2] - corners[0]).normalized();
    unsigned sharp = Simulation::ShapeOf(collider).mesh->SharpEdges(part->m_index);
    for (int k = 0; k < 3; ++k) {
        btVector3 inward = face.cross(corners[(k + 1) % 3] - corners[k]).normalized();
        if (sharp >> k & 1 && (place - corners[k]).dot(inward) < 0.002f) return;
    }
    face = part->getWorldTransform().getBasis() * face;
    if (Simulation::ShapeOf(collider).convex.IsMirrored() != isFirst) face = -face; // towards the first body
    float lean = face.dot(point.m_normalWorldOnB);
    if (lean > 0.99f) return; // square on it
    if (otherIsRound)
        point.m_localPointA += btVector3(10, 10, 10); // Bullet forgets points that are this far apart
    else
        point.m_normalWorldOnB = face;
}

bool IsRound(const btCollisionObjectWrapper* part) {
    int type = part->getCollisionShape()->getShapeType();
    return type == SPHERE_SHAPE_PROXYTYPE || type == CAPSULE_SHAPE_PROXYTYPE;
}

// Bullet remembers where on a body contact points are. Something that rolls would carry them up behind it,
// rest on them and so be pushed on for ever. So on round parts, they are moved back to where the part is
// closest to the ground.
void PutUnderRound(btManifoldPoint& point, const btCollisionObject& object, int part, bool isFirst) {
    if (!BodyOf(object)) return;
    auto& compound = *static_cast<const btCompoundShape*>(object.getCollisionShape());
    for (int i = 0; i < compound.getNumChildShapes(); ++i) {
        const btCollisionShape& shape = *compound.getChildShape(i);
        if (shape.getShapeType() != CAPSULE_SHAPE_PROXYTYPE) continue;
        if (static_cast<const Collider*>(shape.getUserPointer())->InstanceId() != part) continue;
        auto& capsule = static_cast<const btCapsuleShape&>(shape);
        btVector3& local = isFirst ? point.m_localPointA : point.m_localPointB;
        btVector3& place = isFirst ? point.m_positionWorldOnA : point.m_positionWorldOnB;
        const btTransform &pose = object.getWorldTransform(), &inBody = compound.getChildTransform(i);
        btVector3 core(0, 0, 0);
        core[1] = Clamp(inBody.invXform(local).y(), -capsule.getHalfHeight(), capsule.getHalfHeight());
        btVector3 toOther = isFirst ? -point.m_normalWorldOnB : point.m_normalWorldOnB;
        place = pose * (inBody * core) + toOther * capsule.getRadius();
        local = pose.invXform(place);
        point.setDistance((point.m_positionWorldOnA - point.m_positionWorldOnB).dot(point.m_normalWorldOnB));
        return;
    }
}

// Bullet calls this for each new contact point, on the thread that simulates.
bool FinishContact(btManifoldPoint& point, const btCollisionObjectWrapper* partA, int, int,
                   const btCollisionObjectWrapper* partB, int, int) {
    const Collider *a = ColliderOf(partA), *b = ColliderOf(partB);
    if (!a || !b) return false;
    point.m_combinedFriction = Combine(a->frictionCombine, b->frictionCombine, a->friction, b->friction);
    point.m_combinedRestitution = Combine(a->bounceCombine, b->bounceCombine, a->bounciness, b->bounciness);
    point.m_index0 = a->InstanceId();
    point.m_index1 = b->InstanceId();

    if (PushToFront(point, partA, partB, *a, true) || PushToFront(point, partB, partA, *b, false))
        return true;
    SmoothSeams(point, partA, *a, true, IsRound(partB));
    SmoothSeams(point, partB, *b, false, IsRound(partA));
    return true;
}

bool MayPartsTouch(const btCollisionShape* a, const btCollisionShape* b) {
    auto *colliderA = static_cast<const Collider*>(a->getUserPointer()),
         *colliderB = static_cast<const Collider*>(b->getUserPointer());
    return !colliderA || !colliderB || Simulation::Current().MayTouch(*colliderA, *colliderB);
}

// Bullet's hooks are process-wide; ours have no state of their own.
const bool s_hooked = [] {
    gContactAddedCallback = FinishContact;
    gCompoundChildShapePairCallback = MayPartsTouch;
    gCompoundCompoundChildShapePairCallback = MayPartsTouch;
    return true;
}();

// Most triangles around a long thing, such as a pole, are beside it, and Bullet takes long to find that out.
class BoxOnTriangle : public btConvexConvexAlgorithm {
public:
    using btConvexConvexAlgorithm::btConvexConvexAlgorithm;
    void processCollision(const btCollisionObjectWrapper* box, const btCollisionObjectWrapper* triangle,
                          const btDispatcherInfo& info, btManifoldResult* result) override {
        if (!AreApart(*box, *triangle, result->getPersistentManifold()->getContactBreakingThreshold()))
            btConvexConvexAlgorithm::processCollision(box, triangle, info, result);
    }

    struct Maker : btCollisionAlgorithmCreateFunc {
        btGjkEpaPenetrationDepthSolver depth;
        btCollisionAlgorithm* CreateCollisionAlgorithm(btCollisionAlgorithmConstructionInfo& info,
                                                       const btCollisionObjectWrapper* box,
                                                       const btCollisionObjectWrapper* triangle) override {
            void* memory = info.m_dispatcher1->allocateCollisionAlgorithm(sizeof(BoxOnTriangle));
            return new (memory) BoxOnTriangle(info.m_manifold, info, box, triangle, &depth, 0, 0);
        }
    };

private:
    // Whether there is a gap along one of the box's axes or along the triangle's normal.
    static bool AreApart(const btCollisionObjectWrapper& box, const btCollisionObjectWrapper& triangle,
                         float gap) {
        auto& sides = static_cast<const btBoxShape&>(*box.getCollisionShape());
        auto& corners = static_cast<const btTriangleShape&>(*triangle.getCollisionShape());
        gap += corners.getMargin();
        btVector3 half = sides.getHalfExtentsWithMargin() + btVector3(gap, gap, gap);
        btTransform toBox = box.getWorldTransform().inverseTimes(triangle.getWorldTransform());
        btVector3 a = toBox * corners.m_vertices1[0], b = toBox * corners.m_vertices1[1],
                  c = toBox * corners.m_vertices1[2], low = a, high = a;
        for (const btVector3& corner : {b, c}) {
            low.setMin(corner);
            high.setMax(corner);
        }
        for (int axis = 0; axis < 3; ++axis)
            if (low[axis] > half[axis] || high[axis] < -half[axis]) return true;
        btVector3 normal = (b - a).cross(c - a);
        return btFabs(normal.dot(a)) > normal.absolute().dot(half);
    }
};

// What can touch what may change at any time, so it is checked in every step.
class Dispatcher : public btCollisionDispatcher {
public:
    Dispatcher(const Simulation& simulation, btCollisionConfiguration* configuration)
        : btCollisionDispatcher(configuration), _simulation(simulation) {
        registerCollisionCreateFunc(BOX_SHAPE_PROXYTYPE, TRIANGLE_SHAPE_PROXYTYPE, &_boxOnTriangle);
    }
    bool needsCollision(const btCollisionObject* a, const btCollisionObject* b) override {
        return btCollisionDispatcher::needsCollision(a, b) && _simulation.MayTouch(*a, *b);
    }
    bool needsResponse(const btCollisionObject* a, const btCollisionObject* b) override {
        return btCollisionDispatcher::needsResponse(a, b) && _simulation.MayTouch(*a, *b);
    }

private:
    const Simulation& _simulation;
    BoxOnTriangle::Maker _boxOnTriangle;
};

// Things that the simulation doesn't move can't touch each other. Besides, adding or removing one takes time
// for each pair in the world: thousands of things in one place would make millions.
struct Filter : btOverlapFilterCallback {
    explicit Filter(btOverlappingPairCache& pairs) : _pairs(pairs) {}
    bool needBroadphaseCollision(btBroadphaseProxy* a, btBroadphaseProxy* b) const override {
        auto moves = [](btBroadphaseProxy* proxy) {
            return !static_cast<btCollisionObject*>(proxy->m_clientObject)->isStaticOrKinematicObject();
        };
        if (!moves(a) && !moves(b)) return false;
        if (!(a->m_collisionFilterGroup & b->m_collisionFilterMask)) return false; // by layers
        // A full hall has a few thousand. Beyond the first number, things still lie on floors, but inside
        // each other.
        constexpr int MostPairs = 30'000, MostWithWalls = 60'000;
        auto stands = [](btBroadphaseProxy* proxy) {
            return static_cast<btCollisionObject*>(proxy->m_clientObject)->isStaticObject();
        };
        return _pairs.getNumOverlappingPairs() < (stands(a) || stands(b) ? MostWithWalls : MostPairs);
    }

private:
    btOverlappingPairCache& _pairs;
};
}

BulletParts::BulletParts(const Simulation& simulation)
    : dispatcher(std::make_unique<Dispatcher>(simulation, &configuration)),
      filter(std::make_unique<Filter>(*broadphase.getOverlappingPairCache())) {
    broadphase.getOverlappingPairCache()->setOverlapFilterCallback(filter.get());
    broadphase.m_deferedcollide = true; // look for what overlaps once in a step, not for each body that moves
}

BulletWorld::BulletWorld(const Simulation& simulation)
    : BulletParts(simulation),
      btDiscreteDynamicsWorld(dispatcher.get(), &broadphase, &solver, &configuration),
      nowhere(btRigidBody::btRigidBodyConstructionInfo(0, nullptr, nullptr)) {
    setForceUpdateAllAabbs(false);
    getSolverInfo().m_numIterations = 20; // with these two settings, towers stay up
    getSolverInfo().m_warmstartingFactor = 1;
}

void BulletWorld::solveConstraints(btContactSolverInfo& info) {
    // Overlapping bodies are pushed apart at a limited speed: the solver is shown no deeper overlap.
    for (int i = 0; i < m_dispatcher1->getNumManifolds(); ++i) {
        btPersistentManifold* manifold = m_dispatcher1->getManifoldByIndexInternal(i);
        float speed = 1e6f;
        for (const btCollisionObject* object : {manifold->getBody0(), manifold->getBody1()})
            if (Rigidbody* body = BodyOf(*object); body && !body->IsKinematic())
                speed = Min(speed, body->maxDepenetrationSpeed);
        float deepest = -speed * info.m_timeStep / info.m_erp2;
        for (int k = 0; k < manifold->getNumContacts(); ++k) {
            btManifoldPoint& point = manifold->getContactPoint(k);
            PutUnderRound(point, *manifold->getBody0(), point.m_index0, true);
            PutUnderRound(point, *manifold->getBody1(), point.m_index1, false);
            point.setDistance(Max(point.getDistance(), deepest));
        }
    }
    btDiscreteDynamicsWorld::solveConstraints(info);
}
