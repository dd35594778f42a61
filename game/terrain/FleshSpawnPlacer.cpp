#include "game/terrain/FleshSpawnPlacer.h"

#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Peer.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "game/terrain/IDiggableTerrain.h"

#include <algorithm>

namespace FleshSpawnPlacer {

static bool IsTerrain(const Collider* collider) {
    return collider->gameObject.GetInParents<IDiggableTerrain>();
}

static bool Blocked(Vector3 place, float radius, uint32_t layers) {
    Collider* found[16];
    size_t count = Physics::OverlapSphere(place, radius, found, layers, Physics::Triggers::Ignore);
    return !std::all_of(found, found + count, IsTerrain);
}

static bool TerrainBetween(Vector3 from, Vector3 to, uint32_t layers) {
    return Physics::Linecast(from, to, layers, Physics::Triggers::Ignore,
                             [](const RaycastHit& hit) { return IsTerrain(hit.collider); });
}

// Under the floor there is room, too, but whatever is there falls out of the world.
static bool IsOverGround(Vector3 place, uint32_t layers) {
    constexpr float Deepest = 30;
    return Physics::Raycast(place, -Vector3::Up(), Deepest, layers, Physics::Triggers::Ignore);
}

Vector3 OnFace(int layer, Vector3 preferred, Vector3 outward, float radius) {
    constexpr float MaxSearchDistance = 0.5f;
    constexpr int Steps = 4, RingCount = 6;
    uint32_t layers = Layers::TouchedBy(layer);
    if (radius <= 0 || !Blocked(preferred, radius, layers)) return preferred;

    Vector3 away = outward.SqrLength() > 1e-6f ? outward.Normalized() : Vector3::Up();
    Vector3 side = Cross(away, Abs(away.y) < 0.9f ? Vector3::Up() : Vector3::Right()).Normalized(),
            other = Cross(away, side);
    for (int step = 1; step <= Steps; ++step) {
        float distance = MaxSearchDistance * float(step) / Steps;
        for (int i = 0; i <= RingCount; ++i) { // the middle first
            float turn = 2 * Pi * float(i - 1) / RingCount;
            Vector3 place = preferred + away * distance;
            if (i > 0) place += (side * Cos(turn) + other * Sin(turn)) * distance;
            if (!Blocked(place, radius, layers) && !TerrainBetween(preferred, place, layers)) return place;
        }
    }
    return preferred;
}

Vector3 InBlast(int layer, Vector3 preferred, Vector3 centre, float spread, float radius) {
    constexpr int BlastRetries = 6;
    uint32_t layers = Layers::TouchedBy(layer);
    Vector3 place = preferred;
    for (int i = 0; radius > 0 && i <= BlastRetries; ++i) {
        if (!Blocked(place, radius, layers) && IsOverGround(place, layers)) return place;
        place = centre + Dice().InSphere() * spread;
    }
    return IsOverGround(preferred, layers) ? preferred : centre;
}
}
