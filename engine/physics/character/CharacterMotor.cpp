// One step:
//   1. The mover below takes the character along.
//   2. Anything inside the capsule pushes it out.
//   3. A downward sweep finds the ground. A character that was standing sticks to it over steps and edges.
//   4. The controller says where to look and how fast to go.
//   5. The capsule slides that way: along obstacles, up steps, along the line between two walls.
//
// It always stays `Gap` away from all surfaces. So whatever it slides along isn't in its way, and it doesn't
// feel the seams between a floor's triangles.
#include "engine/physics/character/CharacterMotor.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/CapsuleCollider.h"
#include "engine/physics/Rigidbody.h"
#include "engine/physics/Simulation.h"
#include "engine/physics/SphereCollider.h"
#include "engine/physics/character/Characters.h"
#include "engine/physics/character/Mover.h"

namespace {
constexpr float Gap = 0.002f;
constexpr float GiveWaySpeed = 0.5f;
constexpr float Beside = 0.02f; // from an edge, where the surface shows what the edge is part of
}

COMPONENT_CLASS(CharacterMotor) {
    FIELDS(maxSlope, stepHeight, mass, solvesMovement, solvesGround);
    type.Requires<CapsuleCollider>();
}

void CharacterMotor::Awake() {
    _capsule = gameObject.Get<CapsuleCollider>();
    collidableLayers = Layers::TouchedBy(gameObject.Layer());
    Simulation::Current().BecomeCharacter(*_capsule);
}

void CharacterMotor::OnEnable() {
    Characters::Current().motors.push_back(this);
    Place(transform.Position(), transform.Rotation());
}

void CharacterMotor::OnDisable() {
    std::erase(Characters::Current().motors, this);
    baseVelocity = _carriedVelocity = {};
    _ground = {};
    _ride = nullptr;
    Simulation::Current().LetCharacterGo(*_capsule);
}

// Pose and capsule

void CharacterMotor::Place(Vector3 position, Quaternion rotation) {
    if (!IsFinite(position) || !IsFinite(rotation)) return;
    _position = _lastPosition = position;
    _rotation = _lastRotation = rotation.Normalized();
    _ride = nullptr;
    _carriedVelocity = {};
    _around.Forget();
    ShowPose(_position, _rotation);
    if (IsActive()) Simulation::Current().MoveCharacter(*_capsule, _position, _rotation, true);
}

void CharacterMotor::ShowPose(Vector3 position, Quaternion rotation) {
    Simulation::Current().ShowCarrier(transform, position, rotation);
}

void CharacterMotor::Draw(float way) {
    ShowPose(Lerp(_lastPosition, _position, way), Slerp(_lastRotation, _rotation, way));
}

void CharacterMotor::SetCapsule(float radius, float height, float offset) {
    _capsule->SetCapsule({0, offset, 0}, radius, height);
}

void CharacterMotor::SetCapsuleCollisions(bool on) { _capsule->SetTrigger(!on); }

Convex CharacterMotor::CapsuleAt(Vector3 position) const {
    return Simulation::ShapeOf(*_capsule, position, _rotation).convex;
}

size_t CharacterMotor::CharacterOverlap(Vector3 position, Quaternion rotation, std::span<Collider*> found,
                                        uint32_t layers, Physics::Triggers triggers, float inflation) const {
    Convex capsule = Simulation::ShapeOf(*_capsule, position, rotation).convex;
    capsule.radius = Max(capsule.radius + inflation, 0.0f);
    return Simulation::Current().Overlap(capsule, found, layers, triggers == Physics::Triggers::Hit,
                                         _capsule);
}

bool CharacterMotor::Minds(Collider& collider) const {
    if (&collider == _capsule || collider.IsTrigger() ||
        !(collidableLayers >> collider.gameObject.Layer() & 1))
        return false;
    if (Physics::IsIgnored(*_capsule, collider) || collider.transform.IsUnder(transform)) return false;
    bool valid = true;
    Ask("IsColliderValidForCollisions",
        [&](MotorController& to) { valid = to.IsColliderValidForCollisions(collider); });
    return valid;
}

// Everything that the controller does is game code, and if it fails, only that call ends.
template <class Call>
void CharacterMotor::Ask(const char* what, Call&& call) const {
    if (MotorController* to = controller.Get()) Peer::Current().Run(what, this, [&] { call(*to); });
}

// Surfaces

Vector3 CharacterMotor::DirectionTangentToSurface(Vector3 direction, Vector3 normal) const {
    return Cross(normal, Cross(direction, Up())).Normalized();
}

bool CharacterMotor::IsWalkable(Vector3 normal) const {
    return Dot(normal, Up()) >= Cos(maxSlope * DegToRad) - 1e-4f;
}

void CharacterMotor::ForceUnground(float seconds) { _ungrounded = seconds; }

CharacterHit CharacterMotor::Report(const Surroundings::Hit& hit) {
    CharacterHit report{hit.collider, hit.point, hit.normal, solvesGround && IsWalkable(hit.normal)};
    Ask("ProcessHitStabilityReport", [&](MotorController& to) { to.ProcessHitStabilityReport(report); });
    return report;
}

// The step

void CharacterMotor::Step(float deltaTime) {
    Simulation::Current().Sync();
    _lastPosition = _position;
    _lastRotation = _rotation;
    _around.Forget();
    Ask("BeforeCharacterUpdate", [&](MotorController& to) { to.BeforeCharacterUpdate(deltaTime); });

    Ride(deltaTime);
    LeaveOverlaps();
    ProbeGround();
    _ungrounded = Max(_ungrounded - deltaTime - 1e-5f, 0.0f);
    Ask("PostGroundingUpdate", [&](MotorController& to) { to.PostGroundingUpdate(deltaTime); });

    Quaternion rotation = _rotation;
    Ask("UpdateRotation", [&](MotorController& to) { to.UpdateRotation(rotation, deltaTime); });
    if (IsFinite(rotation)) _rotation = rotation.Normalized();

    Vector3 velocity = baseVelocity;
    Ask("UpdateVelocity", [&](MotorController& to) { to.UpdateVelocity(velocity, deltaTime); });
    if (IsFinite(velocity)) baseVelocity = velocity;
    if (_ungrounded > 0) _ground = {}; // it has jumped

    Move(baseVelocity * deltaTime);
    Ask("AfterCharacterUpdate", [&](MotorController& to) { to.AfterCharacterUpdate(deltaTime); });
    if (!IsActive()) return;
    ShowPose(_position, _rotation);
    Simulation::Current().MoveCharacter(*_capsule, _position, _rotation, false);
}

// Everything that the capsule can reach in this step: along its way, and a step up or down.
void CharacterMotor::LookAround(Vector3 way) {
    Bounds capsule = CapsuleAt(_position).GetBounds(), region = capsule;
    for (Vector3 offset : {way, Up() * stepHeight, Up() * -stepHeight})
        region.Encapsulate(Bounds{capsule.min + offset, capsule.max + offset});
    region.Expand(0.05f);
    _around.Look(*this, region);
}

void CharacterMotor::Ride(float deltaTime) {
    Rigidbody* below = _ground.isStable && _ground.collider ? _ground.collider->Body() : nullptr;
    Mover* mover = below ? below->gameObject.Get<Mover>() : nullptr;
    if (!mover || !mover->IsActive()) {
        // It keeps the speed of whatever it has left.
        baseVelocity += _carriedVelocity;
        _carriedVelocity = {};
        _ride = nullptr;
        return;
    }
    Vector3 way = mover->Carry(_position) - _position;
    Vector3 velocity = way / deltaTime;
    if (_ride != mover)
        baseVelocity -= ProjectOnPlane(velocity, Up()); // it landed: its own speed is relative from now on
    _ride = mover;
    _carriedVelocity = velocity;

    // Walls stop it on the way; the mover itself has already moved.
    Surroundings::Hit hit;
    float distance = way.Length();
    if (distance > 0) {
        LookAround(way);
        bool blocked = solvesMovement && _around.Sweep(CapsuleAt(_position), way / distance, distance, hit,
                                                       _ground.collider.Get());
        _position += blocked ? way * (hit.distance / distance) + hit.normal * Gap : way;
    }
    if (mover->Rotation() == mover->StartRotation()) return;
    Vector3 forward =
        ProjectOnPlane(mover->Rotation() * (mover->StartRotation().Inverse() * _rotation.Forward()), Up());
    if (forward.SqrLength() > 1e-6f) _rotation = Quaternion::LookRotation(forward, Up());
}

// Characters in the same place separate gently and don't stop each other. Each sees the other where it was a
// moment ago, so two running into each other would bounce back and forth. A head that a character stands on
// does lift it, though. So does a thing that it stands on; but a tool that tips up between its legs gives way
// instead of throwing it into the air.
void CharacterMotor::LeaveOverlaps() {
    LookAround(baseVelocity * Time::FixedDelta);
    if (!solvesMovement) return;
    for (int round = 0; round < 6; ++round) {
        Separation way;
        Collider* collider;
        if (!_around.Overlap(CapsuleAt(_position), way, collider)) return;
        float distance = Gap - way.distance;
        float lift = Dot(way.normal, Up());
        bool stoodElsewhere = _ground.isStable && _ground.collider != collider;
        bool tipsUp = stoodElsewhere && lift > 0.1f && CanPush(*collider) && HeightOf(*collider) > 0.08f;
        if (tipsUp || (Abs(lift) < 0.7f && collider->gameObject.Get<CharacterMotor>())) {
            _around.Remove(collider);
            distance = Min(distance, GiveWaySpeed * Time::FixedDelta);
        }
        _position += way.normal * distance;
        if (way.distance < -Gap)
            Ask("OnDiscreteCollisionDetected",
                [&](MotorController& to) { to.OnDiscreteCollisionDetected(*collider); });
    }
}

// Looks down next to a contact, at the walkable surface `offset` farther towards the character's middle.
bool CharacterMotor::FindSurface(const Surroundings::Hit& contact, float offset, float depth,
                                 Vector3& normal) const {
    Vector3 up = Up(), side = ProjectOnPlane(contact.normal, up).Normalized();
    Surroundings::Hit found;
    Convex probe = Convex::Sphere(contact.point + side * offset + up * 0.05f, 0.005f);
    if (!_around.Sweep(probe, -up, depth + 0.05f, found) || !IsWalkable(found.normal)) return false;
    normal = found.normal;
    return true;
}

// Whether the character stands on whatever the downward sweep met. At an edge, the surfaces next to it
// decide.
bool CharacterMotor::StandsOn(Surroundings::Hit& hit, Vector3 position) {
    bool walkable = Report(hit).isStable;
    Vector3 side = ProjectOnPlane(hit.normal, Up()), other;
    if (side.SqrLength() < 1e-4f) return walkable;
    bool groundInside = FindSurface(hit, Beside, 0.05f, hit.normal);
    if (!groundInside && !FindSurface(hit, -Beside, 0.05f, hit.normal)) return walkable;
    if (groundInside || FindSurface(hit, Beside, stepHeight + 0.05f, other))
        return true; // the edge of a step

    // Over a drop, a character that hangs out too far slips, and one that walks off flies on instead of being
    // pulled around the edge.
    bool touches = Distance(position, _position) < 2 * Gap;
    return walkable && (touches || Dot(baseVelocity, side.Normalized()) < 1);
}

void CharacterMotor::ProbeGround() {
    bool stood = _ground.isStable;
    Vector3 before = _ground.normal, up = Up();
    _ground = {};
    _ground.normal = up;
    if (!solvesGround || _ungrounded > 0) return;
    if (stood && Dot(baseVelocity, before) > 1) stood = false; // thrown off

    // Down, and along the ground where that is too steep.
    Vector3 position = _position, way = up * -(stood ? stepHeight : 3 * Gap);
    Vector3 steep;
    for (int round = 0; round < 3; ++round) {
        float length = way.Length();
        Surroundings::Hit hit;
        if (length < 1e-5f || !_around.Sweep(CapsuleAt(position), way / length, length, hit)) return;
        position += way * (hit.distance / length) + hit.normal * Gap;

        bool stands = StandsOn(hit, position);
        Vector3 normal = hit.normal;
        if (!stands && steep != Vector3()) {
            // Between two steep walls it stands if the line between them is not steep.
            Vector3 line = Cross(steep, normal).Normalized();
            normal = (up - line * Dot(up, line)).Normalized();
            stands = line != Vector3() && Dot(steep, normal) > 0 && IsWalkable(normal);
        }
        if (!_ground.foundAny || stands) _ground = {stands, true, normal, hit.point, hit.collider};
        CharacterHit ground{hit.collider, hit.point, normal, stands};
        Ask("OnGroundHit", [&](MotorController& to) { to.OnGroundHit(ground); });
        if (stands) break;
        steep = hit.normal;
        way = ProjectOnPlane(way * (1 - hit.distance / length), steep);
        if (Dot(way, up) >= 0) return;
    }
    if (!_ground.isStable) return;

    if (Abs(Dot(position - _position, up)) > Gap / 2) _position = position;
    // A falling character loses its downward speed; a running one continues along the new slope.
    if (!stood) baseVelocity = ProjectOnPlane(baseVelocity, up);
    baseVelocity = DirectionTangentToSurface(baseVelocity, _ground.normal) * baseVelocity.Length();
}

namespace {
// The part of a motion that several walls leave: all of it, or the part along one of them, or else along the
// line between two, down which a character falls in a corner. It is always the original motion that is cut,
// so that nobody is sent back and forth there.
Vector3 Slide(Vector3 motion, std::span<const Vector3> walls, bool onFoot) {
    auto isFree = [&](Vector3 candidate) {
        return std::all_of(walls.begin(), walls.end(),
                           [&](Vector3 wall) { return Dot(candidate, wall) > -1e-5f; });
    };
    if (isFree(motion)) return motion;
    for (Vector3 wall : walls)
        if (Vector3 along = ProjectOnPlane(motion, wall); isFree(along)) return along;
    for (size_t i = 1; i < walls.size() && !onFoot; ++i)
        for (size_t j = 0; j < i; ++j)
            if (Vector3 along = Project(motion, Cross(walls[i], walls[j])); isFree(along)) return along;
    return {};
}
}

void CharacterMotor::Move(Vector3 way) {
    if (!solvesMovement) {
        _position += way;
        return;
    }
    LookAround(way);

    Vector3 up = Up(), walls[5], wish = way, speed = baseVelocity; // the last two before walls reduce them
    size_t wallCount = 0;
    for (int round = 0; round < 8; ++round) {
        float length = way.Length();
        if (length < 1e-6f) return;
        Surroundings::Hit hit;
        if (!_around.Sweep(CapsuleAt(_position), way / length, length, hit)) {
            _position += way;
            return;
        }
        float left = 1 - hit.distance / length;
        _position += way * (1 - left) + hit.normal * Gap;
        way *= left;
        wish *= left;
        CharacterHit report = Report(hit);
        Ask("OnMovementHit", [&](MotorController& to) { to.OnMovementHit(report); });

        // A thing that it can push isn't a step, unless it lies flat: the capsule would press it into the floor.
        // A ball, however small, would roll away under the character's feet.
        constexpr float Flat = 0.12f;
        bool isBall = dynamic_cast<SphereCollider*>(hit.collider);
        bool gives = CanPush(*hit.collider) && (isBall || HeightOf(*hit.collider) > Flat);
        if (_ground.isStable && !gives) {
            // On foot, slopes only change the direction. An edge isn't a slope, whatever angle the capsule
            // meets it at.
            Vector3 surface;
            if (report.isStable && FindSurface(hit, -Beside, 0.05f, surface) &&
                Dot(surface, hit.normal) > 0.99f) {
                _ground.normal = hit.normal;
                wish = way = DirectionTangentToSurface(way, hit.normal) * way.Length();
                speed = baseVelocity =
                    DirectionTangentToSurface(baseVelocity, hit.normal) * baseVelocity.Length();
                continue;
            }
            if (ClimbStep(way, hit.normal)) {
                wish = way;
                continue;
            }
        }

        // On foot, anything too steep counts as upright: nobody runs up a wall.
        Vector3 wall = hit.normal;
        if (_ground.isStable && Dot(wall, up) > 0) wall = ProjectOnPlane(wall, up).Normalized();
        if (wallCount == std::size(walls)) return;
        walls[wallCount++] = wall;
        float pushing = PushBody(hit);
        way = Slide(wish, {walls, wallCount}, _ground.isStable);
        if (_ground.isStable) AddTouchedWalls(way, wish, walls, wallCount);
        baseVelocity = Slide(speed, {walls, wallCount}, _ground.isStable);
        // Walls that count as upright have left some of its speed towards whatever it pushes.
        float towards = Max(-Dot(baseVelocity, hit.normal), 0);
        baseVelocity -= hit.normal * Max(pushing - towards, 0);
    }
}

// A character that runs into a corner already touches both walls. If it only found out about the second one
// while moving along the first, it would go back and forth between them. Steps don't count.
void CharacterMotor::AddTouchedWalls(Vector3& way, Vector3 wish, std::span<Vector3> walls,
                                     size_t& count) const {
    Vector3 up = Up(), touched[8];
    size_t found = _around.Touching(CapsuleAt(_position + up * stepHeight), 3 * Gap, touched);
    for (size_t i = 0; i < found && count < walls.size(); ++i) {
        Vector3 wall = ProjectOnPlane(touched[i], up);
        if (wall.SqrLength() < 0.5f || Dot(way, wall) > -1e-5f) continue;
        walls[count++] = wall.Normalized();
        way = Slide(wish, walls.first(count), true);
    }
}

// Up, a little forward, and down again: if the character can stand there, it was a step.
bool CharacterMotor::ClimbStep(Vector3& way, Vector3 wall) {
    Vector3 up = Up(), forward = -ProjectOnPlane(wall, up).Normalized();
    if (forward == Vector3() || Dot(way, forward) <= 0) return false;

    Surroundings::Hit hit;
    float height = stepHeight;
    if (_around.Sweep(CapsuleAt(_position), up, height, hit)) height = hit.distance - Gap;
    if (height < 2 * Gap) return false;
    Vector3 raised = _position + up * height;
    float reach = Max(Dot(way, forward), 0.03f) + Gap;
    if (_around.Sweep(CapsuleAt(raised), forward, reach, hit)) return false;
    Vector3 over = raised + forward * reach;
    if (!_around.Sweep(CapsuleAt(over), -up, height, hit)) return false;

    // The foot can land on the step's edge, so the surface behind it counts.
    Vector3 top;
    bool stands = IsWalkable(hit.normal) || FindSurface(hit, -Beside, 0.05f, top);
    if (!stands || Dot(hit.point - _position, up) > stepHeight + Gap) return false;

    // There is a step. Now it goes up as far as the way leads.
    float onward = Min(Dot(way, forward), reach);
    over = raised + forward * onward;
    float drop = _around.Sweep(CapsuleAt(over), -up, height, hit) ? hit.distance : height;
    _position = over + up * (Gap - drop);
    way = ProjectOnPlane(way, up) - forward * onward;
    return true;
}

bool CharacterMotor::CanPush(const Collider& thing) const {
    const Rigidbody* body = thing.Body();
    return body && !body->IsKinematic() && body->mass < mass / 2;
}

// Above the character's feet.
float CharacterMotor::HeightOf(const Collider& thing) const {
    return Dot(thing.GetBounds().max - _position, Up());
}

// Both continue at their common speed. Returns the character's own, towards the body.
float CharacterMotor::PushBody(const Surroundings::Hit& hit) {
    Rigidbody* body = hit.collider->Body();
    if (!body || body->IsKinematic()) return 0;
    float closing = Dot(body->VelocityAt(hit.point) - Velocity(), hit.normal);
    if (closing <= 0) return 0;
    float resisting = body->MassAt(hit.point, hit.normal);
    float push = closing * mass * resisting / (mass + resisting);
    body->AddForceAt(hit.normal * -push, hit.point, ForceMode::Impulse);
    return Max(-Dot(baseVelocity, hit.normal) - push / mass, 0.0f);
}
