/*
 * Finds bare flesh by casting rays from outside towards the egg's middle and keeping a hit only if
 * it belongs to the terrain. FindExposedSpot picks directions, LookInto turns each into a ray, and
 * Cast asks the physics and tells flesh from shell. Shell has to count as a hit, or flesh hidden
 * behind it would seem exposed.
 */
#include "game/agitation/EggSurfaceSampler.h"

#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "game/shell/EggShellChunk.h"
#include "game/shell/EggShellManager.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/terrain/EggTerrain.h"

std::optional<EggSurfaceSampler::Spot> EggSurfaceSampler::Cast(Vector3 from, Vector3 direction, float reach,
                                                               bool* isFlesh) {
    auto fleshAt = [](const RaycastHit& hit) { return hit.collider->gameObject.GetInParents<EggTerrain>(); };
    auto isEgg = [&](const RaycastHit& hit) {
        return fleshAt(hit) || hit.collider->gameObject.GetInParents<EggShellChunk>();
    };
    RaycastHit hit;
    if (!Physics::Raycast(from, direction, hit, reach, ~0u, Physics::Triggers::Ignore, isEgg)) return {};
    // Written only on a hit, so the caller must set it beforehand, as LookInto does.
    if (isFlesh) *isFlesh = fleshAt(hit);
    return Spot{hit.point, hit.normal};
}

// Not beyond the middle, where the shell might be whole. In a deep hole nothing is hit on the way there; then it tries
// the walls.
std::optional<EggSurfaceSampler::Spot> EggSurfaceSampler::LookInto(const EggMeshGenerator& egg,
                                                                   Vector3 hole) {
    constexpr float Margin = 4;
    Vector3 middle = egg.transform.Position();
    // The margin puts the start outside the larger of the two measures: a height of 10 and a
    // radius of 6 give 14.
    float reach = Max(egg.Height(), egg.Radius()) + Margin;
    Vector3 way = egg.transform.ToWorldVector(egg.GetOuterPoint(hole)).Normalized();
    Vector3 from = middle + way * reach;
    bool isFlesh = false;
    auto spot = Cast(from, -way, reach, &isFlesh);
    if (!spot) {
        Vector3 askew = middle + Dice().InSphere() * egg.Radius() - from;
        spot = Cast(from, askew.Normalized(), reach, &isFlesh);
    }
    return isFlesh ? spot : std::nullopt;
}

// Fewer than 1 attempt counts as 1. Holes are drawn with repetition, so the same one may be tried
// again; without a shell or holes it goes straight to random directions.
std::optional<EggSurfaceSampler::Spot>
EggSurfaceSampler::FindExposedSpot(const EggMeshGenerator* egg, const EggShellManager* shell, int attempts) {
    if (!egg) return {};
    Random& random = Dice();
    std::vector<Vector3> holes = shell ? shell->HoleDirections() : std::vector<Vector3>();
    for (int i = 0; i < std::max(1, attempts) && !holes.empty(); ++i)
        if (auto spot = LookInto(*egg, holes[size_t(random.Int(0, int(holes.size())))])) return spot;
    for (int i = 0; i < std::max(1, attempts); ++i)
        if (auto spot = LookInto(*egg, random.OnSphere())) return spot;
    return {};
}
