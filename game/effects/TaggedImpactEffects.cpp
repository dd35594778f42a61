#include "game/effects/TaggedImpactEffects.h"

#include "engine/objects/GameObject.h"

DESCRIBE_RECORD(TaggedImpactEffects::Entry, surface, material)
COMPONENT_CLASS(TaggedImpactEffects) { FIELDS(surfaces); }

std::shared_ptr<ImpactMaterial> TaggedImpactEffects::SurfaceOf(const Collider& collider) const {
    SurfaceType type = HitSurfaceTag::Resolve(&collider);
    for (const Entry& entry : surfaces)
        if (entry.surface == type) return entry.material;
    return nullptr;
}
