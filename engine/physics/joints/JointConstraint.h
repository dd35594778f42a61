// A joint as Bullet's solver sees it: up to about ten rows, each of which aims for a relative speed of the
// two bodies along or around one direction, and can push within limits to reach it.
#pragma once

#include "engine/physics/joints/Joint.h"

#include <BulletDynamics/ConstraintSolver/btSequentialImpulseConstraintSolver.h>
#include <BulletDynamics/ConstraintSolver/btTypedConstraint.h>

// Bullet's solver, but with correct soft rows: a row's softness counts in what one push changes.
class JointSolver : public btSequentialImpulseConstraintSolver {
protected:
    void convertJoints(btTypedConstraint** constraints, int count, const btContactSolverInfo& info) override;
};

class JointConstraint : public btTypedConstraint {
public:
    // Without another body, `nowhere` represents the world.
    JointConstraint(const Joint& joint, Rigidbody& own, Rigidbody* other, btRigidBody& nowhere);

    JointRules rules;

    void getInfo1(btConstraintInfo1* info) override;
    void getInfo2(btConstraintInfo2* info) override;
    void setParam(int, btScalar, int) override {}
    btScalar getParam(int, int) const override { return 0; }

private:
    struct Row {
        Vector3 direction;
        bool turns;
        float speed;       // this body's, relative to the other one
        float least, most; // impulse
        float softness;    // speed that remains for each unit of impulse
    };

    void Push(Vector3 direction, bool turns, float speed, float least, float most, float softness = 0);
    void Hold(Vector3 direction, bool turns, float error);
    void Limit(Vector3 direction, bool turns, float excess); // keeps this body from going farther
    void AddLinear(const Quaternion& frame);
    void AddAngular(const Quaternion& frame);
    void AddDrive(const Quaternion& frame);

    const Joint& _joint;
    const Rigidbody &_own, *_other;
    Vector3 _armOwn, _armOther; // from the centres of mass to the anchors
    Row _rows[16];
    int _count = 0;
};
