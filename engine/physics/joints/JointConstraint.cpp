/*
 * Turns a joint's rules into rows for Bullet's solver. getInfo1 works out the anchor arms and the
 * joint's axes, then has the linear, angular and drive steps add their rows; getInfo2 copies these
 * into Bullet's arrays, so it has to come second. Locks, one-sided limits and springs differ only
 * in a row's target speed, impulse range and softness. JointSolver rescales the soft rows once
 * Bullet has converted them.
 */
#include "engine/physics/joints/JointConstraint.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/bullet/BulletShapes.h"

#include <BulletDynamics/Dynamics/btRigidBody.h>

#include <limits>

namespace {
constexpr float StepsPerSecond = 1 / Time::FixedDelta;
constexpr float Repair = 0.2f; // the share of an error that is repaired in one step
constexpr float Any = std::numeric_limits<float>::max();

Quaternion RotationOf(const btRigidBody& body) {
    btQuaternion q = body.getWorldTransform().getRotation();
    return {q.x(), q.y(), q.z(), q.w()};
}

// The rotation as an axis times its angle in radians, the short way round.
Vector3 AsVector(Quaternion turn) {
    // The quaternion holds the axis times the sine of half the angle, and in w the cosine.
    // Negating all four means the same rotation, so a w of at least 0 keeps the angle within half
    // a turn. For tiny angles the factor tends to 2, which avoids dividing by 0.
    Vector3 axis{turn.x, turn.y, turn.z};
    if (turn.w < 0) axis = -axis, turn.w = -turn.w;
    float sine = axis.Length();
    return sine < 1e-7f ? axis * 2 : axis * (2 * Atan2(sine, turn.w) / sine);
}
}

JointConstraint::JointConstraint(const Joint& joint, Rigidbody& own, Rigidbody* other, btRigidBody& nowhere)
    : btTypedConstraint(D6_CONSTRAINT_TYPE, own.Bullet(), other ? other->Bullet() : nowhere), _joint(joint),
      _own(own), _other(other) {
    setOverrideNumSolverIterations(40); // long arms need more than contacts do
}

void JointConstraint::Push(Vector3 direction, bool turns, float speed, float least, float most,
                           float softness) {
    // At most 3 linear, 3 angular and 3 drive rows come here in one solve, 9 of the 16 places.
    _rows[_count++] = {direction, turns, speed, least, most, softness};
}

void JointConstraint::Hold(Vector3 direction, bool turns, float error) {
    // If a step took 0.02 s, an error of 0.1 would be sent back at 0.1 x 0.2 x 50 = 1 a second.
    Push(direction, turns, -error * Repair * StepsPerSecond, -Any, Any);
}

// Before the limit is reached, the body can come right up to it.
void JointConstraint::Limit(Vector3 direction, bool turns, float excess) {
    // `direction` points out of bounds and the row pushes only against it. An excess of -0.01
    // still lets the body move 0.01 outwards in this step; an excess of 0.01 asks for 0.002 back.
    float repair = excess > 0 ? Repair : 1;
    Push(-direction, turns, excess * repair * StepsPerSecond, 0, Any);
}

// The rows are rebuilt for each solve, and read by getInfo2.
void JointConstraint::getInfo1(btConstraintInfo1* info) {
    _count = 0;
    Quaternion own = RotationOf(m_rbA), other = RotationOf(m_rbB);
    Vector3 anchor = _joint.anchor * _own.transform.WorldScale();
    // Bullet places a body by its centre of mass, so the scaled anchor is measured from there.
    _armOwn = own * (anchor - _own._simulatedCenter);
    _armOther = _joint.connectedAnchor;
    if (_other)
        _armOther =
            other * (_joint.connectedAnchor * _other->transform.WorldScale() - _other->_simulatedCenter);

    // The joint's axes, fixed to the other body.
    Vector3 x = _joint.axis.Normalized(), z = Cross(x, _joint.secondaryAxis).Normalized();
    if (x == Vector3()) x = Vector3::Right();
    // A secondary axis that is zero or parallel to x leaves no z; a direction well away from x
    // then replaces it.
    if (z == Vector3()) z = Cross(x, Abs(x.y) < 0.9f ? Vector3::Up() : Vector3::Forward()).Normalized();
    Quaternion axes = Quaternion::LookRotation(z, Cross(z, x));
    // other * _rest is how this body would be turned at rest, so the axes don't follow its own
    // motion.
    Quaternion frame = other * _joint._rest * axes;

    AddLinear(frame);
    AddAngular(frame);
    AddDrive(frame);
    info->m_numConstraintRows = _count;
    info->nub = 0;
}

void JointConstraint::AddLinear(const Quaternion& frame) {
    Vector3 apart = FromBullet(m_rbA.getWorldTransform().getOrigin()) + _armOwn -
                    FromBullet(m_rbB.getWorldTransform().getOrigin()) - _armOther;
    Vector3 axes[3] = {frame.Right(), frame.Up(), frame.Forward()}, limited;
    for (int i = 0; i < 3; ++i) {
        float way = Dot(apart, axes[i]);
        if (rules.linear[i] == JointMotion::Locked) Hold(axes[i], false, way);
        // Limited directions share one length, so their bound is round, not a box: 0.3 and 0.4
        // make 0.5.
        if (rules.linear[i] == JointMotion::Limited) limited += axes[i] * way;
    }
    float distance = limited.Length();
    if (distance > 1e-6f) Limit(limited / distance, false, distance - rules.distance);
}

void JointConstraint::AddAngular(const Quaternion& frame) {
    // Splits the rotation from the rest into a swing of the x axis and a twist around it.
    Quaternion rest = RotationOf(m_rbB) * _joint._rest; // where this body would be
    // The rotation from the rest, seen in the joint's axes, so that its x part is the twist.
    Quaternion turn = frame.Inverse() * (RotationOf(m_rbA) * rest.Inverse()) * frame;
    Quaternion twist = Quaternion(turn.x, 0, 0, turn.w).Normalized(), swing = turn * twist.Inverse();
    Vector3 swung = AsVector(swing); // its x is 0
    // The twist changes with rotation around the line halfway between where x was and where it is.
    Vector3 axes[3] = {frame * (swing * Vector3::Right() + Vector3::Right()).Normalized(), frame.Up(),
                       frame.Forward()};

    float twisted = AsVector(twist).x;
    if (rules.angular[0] == JointMotion::Locked) Hold(axes[0], true, twisted);
    if (rules.angular[0] == JointMotion::Limited) {
        float low = rules.minTwist * DegToRad, high = rules.maxTwist * DegToRad;
        // Only the nearer limit gets a row. Between -10 and 20 degrees the middle is 5: at 12 the
        // upper one counts, with an excess of -8, and at 0 the lower one, with -10.
        if (twisted * 2 > low + high)
            Limit(axes[0], true, twisted - high);
        else
            Limit(-axes[0], true, low - twisted);
    }

    bool cone = rules.angular[1] == JointMotion::Limited && rules.angular[2] == JointMotion::Limited;
    if (cone) {
        float angle = swung.Length();
        if (angle < 1e-5f) return;
        Vector3 direction = swung / angle;
        float y = direction.y / Max(rules.swing[0], 0.1f), z = direction.z / Max(rules.swing[1], 0.1f);
        // The bound is an ellipse. With swings of 30 and 50 degrees, a lean equally around y and z
        // may reach about 36.
        Limit(frame * direction, true, angle - DegToRad / Sqrt(y * y + z * z));
        return;
    }
    for (int i : {1, 2}) {
        if (rules.angular[i] == JointMotion::Locked) Hold(axes[i], true, swung[i]);
        if (rules.angular[i] == JointMotion::Limited)
            Limit(axes[i] * Sign(swung[i]), true, Abs(swung[i]) - rules.swing[i - 1] * DegToRad);
    }
}

// Spring and damper as they will be at the end of the step, which keeps even the strongest ones calm.
void JointConstraint::AddDrive(const Quaternion& frame) {
    const JointDrive& drive = rules.drive;
    if (drive.spring <= 0 && drive.damper <= 0) return;
    Quaternion goal = RotationOf(m_rbB) * _joint._rest * rules.target;
    Vector3 way = AsVector(goal * RotationOf(m_rbA).Inverse()), speed = frame * rules.targetVelocity;
    float strength = drive.damper + drive.spring * Time::FixedDelta, most = drive.maxForce * Time::FixedDelta;
    // With h as the step and v as the speed reached, the impulse h x strength x (wanted - v)
    // equals h x (spring x (way - h x v) + damper x (speed - v)), so the spring is measured where
    // the step ends.
    Vector3 wanted = (way * drive.spring + speed * drive.damper) / strength;
    float softness = 1 / (strength * Time::FixedDelta);
    // way and speed are in world directions, so these rows are too, and maxForce bounds each one
    // separately.
    for (int i = 0; i < 3; ++i) {
        Vector3 axis;
        axis[i] = 1;
        Push(axis, true, wanted[i], -most, most, softness);
    }
}

void JointSolver::convertJoints(btTypedConstraint** constraints, int count, const btContactSolverInfo& info) {
    btSequentialImpulseConstraintSolver::convertJoints(constraints, count, info);
    for (int i = 0; i < m_tmpSolverNonContactConstraintPool.size(); ++i) {
        btSolverConstraint& row = m_tmpSolverNonContactConstraintPool[i];
        if (row.m_cfm == 0) continue;
        // Bullet's inverse is 1 / K, but a soft row needs 1 / (K + softness). The right side
        // already contains the inverse, so it shrinks alike; the softness is scaled last, because
        // it needs the new inverse.
        btScalar ease = 1 / (1 + row.m_cfm * row.m_jacDiagABInv);
        row.m_jacDiagABInv *= ease;
        row.m_rhs *= ease;
        row.m_cfm *= row.m_jacDiagABInv;
    }
}

void JointConstraint::getInfo2(btConstraintInfo2* info) {
    for (int i = 0; i < _count; ++i) {
        const Row& row = _rows[i];
        int at = i * info->rowskip;
        auto set = [&](btScalar* to, Vector3 value) {
            for (int k = 0; k < 3; ++k) to[at + k] = value[k];
        };
        // A push at the anchor also turns the body: the anchor's speed along the direction
        // includes the spin times Cross(arm, direction).
        if (row.turns) {
            set(info->m_J1angularAxis, row.direction);
            set(info->m_J2angularAxis, -row.direction);
        } else {
            set(info->m_J1linearAxis, row.direction);
            set(info->m_J2linearAxis, -row.direction);
            set(info->m_J1angularAxis, Cross(_armOwn, row.direction));
            set(info->m_J2angularAxis, -Cross(_armOther, row.direction));
        }
        info->m_constraintError[at] = row.speed;
        info->m_lowerLimit[at] = row.least;
        info->m_upperLimit[at] = row.most;
        info->cfm[at] = row.softness;
    }
}
