#include "game/tools/HitEffectProfileSet.h"

DESCRIBE_ENUM(TerrainOutcome, Either, Dug, Bounced)
DESCRIBE_RECORD(HitEffectProfileSet::Entry, surface, layers, when, profile)
DESCRIBE_RECORD(HitEffectProfileSet, entries)

bool HitEffectProfileSet::Entry::Fits(const ImpactSurface& hit) const {
    if (surface != hit.surface) return false;
    if (surface != SurfaceType::Terrain) return true;
    return layers.Contains(hit.layer) &&
           (when == TerrainOutcome::Either || (when == TerrainOutcome::Dug) == hit.effective);
}

const HitEffectProfile* HitEffectProfileSet::Resolve(const ImpactSurface& hit) const {
    const HitEffectProfile* fallback = nullptr;
    for (const Entry& entry : entries) {
        if (!entry.profile) continue;
        if (entry.surface == SurfaceType::Default)
            fallback = entry.profile.get();
        else if (entry.Fits(hit))
            return entry.profile.get();
    }
    return fallback;
}
