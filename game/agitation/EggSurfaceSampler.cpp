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
    RaycastHit hits[32];
    size_t count = Physics::RaycastAll(from, direction, hits, reach, ~0u, Physics::Triggers::Ignore);
    const RaycastHit* first = nullptr;
    for (const RaycastHit& hit : std::span(hits, count)) {
        if (first && hit.distance >= first->distance) continue;
        bool flesh = hit.collider->gameObject.GetInParents<EggTerrain>();
        if (!flesh && !hit.collider->gameObject.GetInParents<EggShellChunk>()) continue;
        first = &hit;
        if (isFlesh) *isFlesh = flesh;
    }
    if (!first) return {};
    return Spot{first->point, first->normal};
}

std::optional<EggSurfaceSampler::Spot> EggSurfaceSampler::CastInward(Vector3 centre, Vector3 direction,
                                                                     float reach) {
    bool isFlesh = false;
    auto spot = Cast(centre + direction * reach, -direction, 2 * reach, &isFlesh);
    return isFlesh ? spot : std::nullopt;
}

std::optional<EggSurfaceSampler::Spot>
EggSurfaceSampler::FindExposedSpot(const EggMeshGenerator* egg, const EggShellManager* shell, int attempts) {
    constexpr float Margin = 4;
    if (!egg) return {};
    Random& random = Peer::Current().GetRandom();
    float reach = Max(egg->Height(), egg->Radius()) + Margin;
    auto look = [&](auto pickDirection) -> std::optional<Spot> {
        for (int i = 0; i < std::max(1, attempts); ++i)
            if (auto spot = CastInward(egg->transform.Position(), pickDirection(), reach)) return spot;
        return {};
    };
    std::vector<Vector3> openings;
    if (shell) shell->CollectOpeningDirections(openings);
    if (!openings.empty())
        if (auto spot = look([&] { return openings[size_t(random.Int(0, int(openings.size())))]; }))
            return spot;
    return look([&] { return random.OnSphere(); });
}
