// Queries on the physics world. They see every pose that code has set, and bodies where they are, not where
// they are drawn. Only new meshes are delayed, see MeshCollider.
//
// A cast doesn't hit what it starts in: for a ray, solids that contain its start; for a sphere, everything it
// touches there. Meshes are one-sided.
//
// To find the nearest hit that counts, give the cast a filter. Functions with many results fill the caller's
// buffer, in no particular order, and return how many there are. Any that don't fit are dropped: a full
// buffer can lack some, even the nearest.
#pragma once

#include "engine/math/Quaternion.h"
#include "engine/math/Shapes.h"

#include <cstddef>
#include <cstdint>
#include <functional>
#include <limits>
#include <span>

class Collider;
class Rigidbody;
class Transform;

struct RaycastHit {
    Collider* collider = nullptr;
    Vector3 point, normal;
    float distance = 0; // for a sphere cast: how far its centre moved
    Vector2 uv;         // on meshes that have texture coordinates
    int triangle = -1;  // on meshes
    Rigidbody* Body() const;
};

namespace Physics {

constexpr float Anywhere = std::numeric_limits<float>::infinity();
constexpr uint32_t UsualLayers = ~(1u << 2); // all except "ignore raycast"
enum class Triggers { Hit, Ignore };
enum class StartTouches {
    Leave,
    Report
}; // whether to report what a sphere touches at its start, with distance 0
// Whether a hit counts. Casts ignore those that don't.
using Filter = std::function<bool(const RaycastHit&)>;

Vector3 Gravity();

bool Raycast(Vector3 origin, Vector3 direction, RaycastHit& hit, float maxDistance = Anywhere,
             uint32_t layers = UsualLayers, Triggers triggers = Triggers::Hit, const Filter& filter = {});
bool Raycast(Vector3 origin, Vector3 direction, float maxDistance = Anywhere, uint32_t layers = UsualLayers,
             Triggers triggers = Triggers::Hit, const Filter& filter = {});
size_t RaycastAll(Vector3 origin, Vector3 direction, std::span<RaycastHit> hits, float maxDistance = Anywhere,
                  uint32_t layers = UsualLayers, Triggers triggers = Triggers::Hit);
bool Linecast(Vector3 from, Vector3 to, RaycastHit& hit, uint32_t layers = UsualLayers,
              Triggers triggers = Triggers::Hit);
bool Linecast(Vector3 from, Vector3 to, uint32_t layers = UsualLayers, Triggers triggers = Triggers::Hit,
              const Filter& filter = {});

bool SphereCast(Vector3 origin, float radius, Vector3 direction, RaycastHit& hit,
                float maxDistance = Anywhere, uint32_t layers = UsualLayers,
                Triggers triggers = Triggers::Hit, const Filter& filter = {},
                StartTouches atStart = StartTouches::Leave);
size_t SphereCastAll(Vector3 origin, float radius, Vector3 direction, std::span<RaycastHit> hits,
                     float maxDistance = Anywhere, uint32_t layers = UsualLayers,
                     Triggers triggers = Triggers::Hit, StartTouches atStart = StartTouches::Leave);

void SortByDistance(std::span<RaycastHit> hits);

size_t OverlapSphere(Vector3 center, float radius, std::span<Collider*> found, uint32_t layers = ~0u,
                     Triggers triggers = Triggers::Hit);
size_t OverlapBox(Vector3 center, Vector3 halfSize, Quaternion rotation, std::span<Collider*> found,
                  uint32_t layers = ~0u, Triggers triggers = Triggers::Hit);
size_t OverlapCapsule(Vector3 end0, Vector3 end1, float radius, std::span<Collider*> found,
                      uint32_t layers = ~0u,
                      Triggers triggers = Triggers::Hit); // the ends are the centres of its round caps
bool CheckSphere(Vector3 center, float radius, uint32_t layers = ~0u, Triggers triggers = Triggers::Hit);
bool CheckBox(Vector3 center, Vector3 halfSize, Quaternion rotation = {}, uint32_t layers = ~0u,
              Triggers triggers = Triggers::Hit);
bool CheckCapsule(Vector3 end0, Vector3 end1, float radius, uint32_t layers = ~0u,
                  Triggers triggers = Triggers::Hit);

// If the two overlap in these poses: the direction and distance that moves `a` out of `b`. One must be a
// solid.
bool ComputePenetration(const Collider& a, Vector3 positionA, Quaternion rotationA, const Collider& b,
                        Vector3 positionB, Quaternion rotationB, Vector3& direction, float& distance);

// Pairs that ignore each other neither collide nor trigger each other. Queries still find both.
void IgnoreCollision(Collider& a, Collider& b, bool ignore = true);
bool IsIgnored(const Collider& a, const Collider& b);

// While it exists, rays also hit the back faces of meshes, with the outward normal.
class HitBackFaces {
public:
    explicit HitBackFaces(bool hit = true);
    ~HitBackFaces();
    HitBackFaces(const HitBackFaces&) = delete;

private:
    bool _before;
};
}
