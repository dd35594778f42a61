// Bullet's world with our rules: what can touch what, how two surfaces affect each other, no bumps at the
// seams of meshes, and a limit on the speed at which overlapping bodies separate.
#pragma once

#include "engine/physics/joints/JointConstraint.h"

#include <btBulletDynamicsCommon.h>

#include <memory>

class Collider;
class Simulation;

// The objects that Bullet needs to build a world.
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

    btRigidBody nowhere; // joints to the world are attached to it

    void Balance() { broadphase.optimize(); } // after many were added at once
    void solveConstraints(btContactSolverInfo& info) override;
};

// Links Bullet's objects to the unmoving collider, or the body, that they represent.
void Mark(btCollisionObject& object, Collider& collider);
void Mark(btCollisionObject& object, Rigidbody& body);
Rigidbody* BodyOf(const btCollisionObject& object); // null for a collider that doesn't move
