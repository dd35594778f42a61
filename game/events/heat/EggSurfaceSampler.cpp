/*
 * Finds random places where the egg's flesh lies open, by casting rays from outside towards its
 * centre. FindExposedSpot picks directions, first through known openings in the shell and then
 * anywhere, and CastInward decides whether such a ray meets flesh before shell.
 */
#include "game/events/heat/EggSurfaceSampler.h"

#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "game/shell/EggShellChunk.h"
#include "game/shell/EggShellManager.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/terrain/EggTerrain.h"

std::optional<EggSurfaceSampler::Spot> EggSurfaceSampler::CastInward(Vector3 centre, Vector3 direction,
                                                                     float reach) {
    RaycastHit hits[32];
    // The ray starts outside and passes through the centre: with a reach of 14 it is 28 long, and
    // ends equally far out on the other side.
    size_t count = Physics::RaycastAll(centre + direction * reach, -direction, hits, 2 * reach, ~0u,
                                       Physics::Triggers::Ignore);
    const RaycastHit* first = nullptr;
    bool isFlesh = false;
    for (const RaycastHit& hit : std::span(hits, count)) {
        // The hits aren't assumed to be sorted, so the nearest is searched for.
        if (first && hit.distance >= first->distance) continue;
        bool flesh = hit.collider->gameObject.GetInParents<EggTerrain>();
        // Colliders that belong to neither flesh nor shell are looked through, and don't count as
        // cover.
        if (!flesh && !hit.collider->gameObject.GetInParents<EggShellChunk>()) continue;
        first = &hit;
        isFlesh = flesh;
    }
    if (!isFlesh) return {};
    return Spot{first->point, first->normal};
}

std::optional<EggSurfaceSampler::Spot>
EggSurfaceSampler::FindExposedSpot(const EggMeshGenerator* egg, const EggShellManager* shell, int attempts) {
    constexpr float Margin = 4;
    if (!egg) return {};
    Random& random = Peer::Current().GetRandom();
    float reach = Max(egg->Height(), egg->Radius()) + Margin;
    auto look = [&](auto pickDirection) -> std::optional<Spot> {
        // At least one ray is cast, even for zero or negative attempts.
        for (int i = 0; i < std::max(1, attempts); ++i)
            if (auto spot = CastInward(egg->transform.Position(), pickDirection(), reach)) return spot;
        return {};
    };
    std::vector<Vector3> openings;
    if (shell) shell->CollectOpeningDirections(openings);
    // Failing here isn't final: the random search below gets the full number of attempts again.
    if (!openings.empty())
        if (auto spot = look([&] { return openings[size_t(random.Int(0, int(openings.size())))]; }))
            return spot;
    return look([&] { return random.OnSphere(); });
}
