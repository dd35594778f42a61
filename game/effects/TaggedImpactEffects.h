// Collision effects that use HitSurfaceTags to tell what the facility and the egg are made of.
#pragma once

#include "engine/effects/ImpactEffects.h"
#include "game/audio/HitSurfaceTag.h"

class TaggedImpactEffects : public ImpactEffects {
    COMPONENT(TaggedImpactEffects, ImpactEffects);

public:
    struct Entry {
        SurfaceType surface = SurfaceType::Default;
        std::shared_ptr<ImpactMaterial> material;
        RECORD(Entry);
    };
    std::vector<Entry> surfaces;

protected:
    std::shared_ptr<ImpactMaterial> SurfaceOf(const Collider& collider) const override;
};
