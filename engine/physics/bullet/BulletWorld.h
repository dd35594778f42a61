// Bullet's world with our rules: who may touch whom, how two surfaces act on each other, no bumps at the
// seams of meshes, and a limit to the speed at which overlapping bodies part.
#pragma once

#include "engine/physics/joints/JointConstraint.h"

#include <btBulletDynamicsCommon.h>

#include <memory>

class Collider;
class Simulation;

// What Bullet builds a world on.
struct BulletParts {
    explicit BulletParts(const Simulation& simulation);
    btDefaultCollisionConfiguration configuration;
    std::unique_ptr<btCollisionDispatcher> dispatcher;
    btDbvtBroadphase broadphase;
    std::unique_ptr<btOverlapFilterCallback> filter;
    JointSolver solver;
};

class BulletWorld : BulletParts, public btDiscreteDynamicsWorld {
public:
    explicit BulletWorld(const Simulation& simulation);

    btRigidBody nowhere; // what joints to the world hold on to

    void Balance() { broadphase.optimize(); } // after many came at once
    void solveConstraints(btContactSolverInfo& info) override;
};

// Bullet's objects know the collider that stands still, or the body, that they are.
void Mark(btCollisionObject& object, Collider& collider);
void Mark(btCollisionObject& object, Rigidbody& body);
Rigidbody* BodyOf(const btCollisionObject& object); // none for a collider that stands still
