// The physics world of one peer: Bullet moves the bodies, and a tree of all active colliders answers queries.
// Used only in this folder.
//
// In the tree, a collider's shape is where the simulation has its body, whatever the transforms show. Sync
// adopts poses that code has set, before anything is queried or simulated.
#pragma once

#include "engine/objects/Object.h"
#include "engine/physics/Bodies.h"
#include "engine/physics/shapes/Shape.h"

#include <BulletCollision/BroadphaseCollision/btDbvt.h>

#include <array>
#include <memory>
#include <span>
#include <vector>

class BulletWorld;
class Collider;
class MeshCollider;
class Rigidbody;
class Transform;
class btCollisionObject;

class Simulation {
public:
    static Simulation& Current();
    Simulation();
    ~Simulation();

    Vector3 gravity{0, -9.81f, 0};
    bool hitBackFaces = false;
    std::vector<Ref<MeshCollider>> waitingMeshes;
    std::vector<Collider*> triggers;
    std::vector<Collider*> moving; // those of bodies and characters
    std::unique_ptr<BulletWorld> world;
    Bodies bodies{*this};

    void Add(Collider& collider);
    void Remove(Collider& collider);
    void Reshape(Collider& collider);

    // Characters' capsules push bodies. They are moved by a motor, or otherwise by their transform.
    void BecomeCharacter(Collider& capsule);
    void MoveCharacter(Collider& capsule, Vector3 position, Quaternion rotation, bool jumps);
    void LetCharacterGo(Collider& capsule);
    // Shows an object where the engine has it. Child bodies that move on their own stay where they are.
    void ShowCarrier(Transform& transform, Vector3 position, Quaternion rotation);

    size_t Overlap(const Convex& body, std::span<Collider*> found, uint32_t layers, bool triggers,
                   const Collider* except = nullptr);

    static Rigidbody* FindBody(const Collider& collider);
    static const Shape& ShapeOf(const Collider& collider); // for an active collider, where it is
    static Shape ShapeOf(const Collider& collider, Vector3 position, Quaternion rotation);
    void Ignore(Collider& a, Collider& b, bool ignore);
    static Collider* PartOf(const btCollisionObject& object, int instanceId);
    static bool IsIgnored(const Collider& a, const Collider& b);
    bool MayTouch(const Collider& a, const Collider& b) const;
    bool MayTouch(const btCollisionObject& a, const btCollisionObject& b) const;

    // The frame.
    void Sync();
    void InstallMeshes();
    void Step();

    // Calls visit(Collider&) for each collider whose box touches the box, or the path of a box with that half
    // size. The visitor can shorten the path.
    template <class Visit>
    void InBox(const Bounds& box, Visit&& visit);
    enum class Find { All, Standing }; // without bodies and characters
    template <class Visit>
    void OnPath(Vector3 origin, Vector3 direction, const float& distance, float halfSize, Visit&& visit,
                Find find = Find::All);

private:
    friend class Bodies;
    friend class Rigidbody;

    void SyncCollider(Collider& collider);
    void MoveStanding(Collider& collider, Vector3 position, Quaternion rotation);
    void WalkCharacters();
    void Attach(Collider& collider);
    void Detach(Collider& collider);
    void PutInTree(Collider& collider);
    void WakeAround(const Bounds& bounds);

    btDbvt& TreeOf(const Collider& collider);
    template <class Test, class Visit>
    void Walk(Test&& test, Visit&& visit, Find find = Find::All);

    std::array<uint32_t, 32> _touched; // by layer
    btDbvt _standingTree, _movingTree; // of colliders
    int _newLeaves = 0;
    std::vector<const btDbvtNode*> _stack;
    std::vector<Transform*> _moved;
    std::vector<Collider*> _movedColliders;
};

template <class Test, class Visit>
void Simulation::Walk(Test&& test, Visit&& visit, Find find) {
    // A walk within a walk uses the stack above it.
    size_t bottom = _stack.size();
    if (_movingTree.m_root && find == Find::All) _stack.push_back(_movingTree.m_root);
    if (_standingTree.m_root) _stack.push_back(_standingTree.m_root);
    while (_stack.size() > bottom) {
        const btDbvtNode* node = _stack.back();
        _stack.pop_back();
        if (!test(node->volume)) continue;
        if (node->isleaf()) {
            visit(*static_cast<Collider*>(node->data));
        } else {
            _stack.push_back(node->childs[1]);
            _stack.push_back(node->childs[0]);
        }
    }
}

template <class Visit>
void Simulation::InBox(const Bounds& box, Visit&& visit) {
    Walk(
        [&](const btDbvtVolume& volume) {
            const btVector3 &low = volume.Mins(), &high = volume.Maxs();
            return low.x() <= box.max.x && high.x() >= box.min.x && low.y() <= box.max.y &&
                   high.y() >= box.min.y && low.z() <= box.max.z && high.z() >= box.min.z;
        },
        visit);
}

template <class Visit>
void Simulation::OnPath(Vector3 origin, Vector3 direction, const float& distance, float halfSize,
                        Visit&& visit, Find find) {
    Vector3 inverse{1 / direction.x, 1 / direction.y, 1 / direction.z}; // infinite ones work too
    Walk(
        [&](const btDbvtVolume& volume) {
            float from = 0, to = distance;
            for (int axis = 0; axis < 3; ++axis) {
                float low = volume.Mins()[axis] - halfSize - origin[axis];
                float high = volume.Maxs()[axis] + halfSize - origin[axis];
                if (direction[axis] == 0) {
                    if (low > 0 || high < 0) return false;
                    continue;
                }
                float a = low * inverse[axis], b = high * inverse[axis];
                from = Max(from, Min(a, b));
                to = Min(to, Max(a, b));
            }
            return from <= to;
        },
        visit, find);
}
