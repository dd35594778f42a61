// The effects and sounds of a tool's strikes, depending on what they hit. content/Effects/HitSets has one for each
// kind of edge, so that a tool's template just names it: "hitProfiles": "Effects/HitSets/Pick".
//
//     std::shared_ptr<HitEffectProfileSet> hitProfiles;
//
// A strike builds an ImpactSurface from what it hit, and each peer that sees the strike resolves it:
//
//     ImpactSurface hit{HitSurfaceTag::Resolve(collider), nullptr, true};
//     if (const HitEffectProfile* profile = hitProfiles->Resolve(hit)) SoundFX::PlayAt(profile->sound, point);
#pragma once

#include "game/audio/HitSurfaceTag.h"
#include "game/effects/HitEffectProfile.h"
#include "game/terrain/TerrainLayerSet.h"

struct ImpactSurface {
    SurfaceType surface = SurfaceType::Default;
    TerrainType* layer = nullptr; // for flesh and earth, otherwise null
    bool effective = false;       // whether the strike achieved anything
};

enum class TerrainOutcome : int32_t { Either, Dug, Bounced };
ENUM(TerrainOutcome);

struct HitEffectProfileSet {
    struct Entry {
        SurfaceType surface = SurfaceType::Default; // Default is used if nothing else fits
        TerrainLayerSet layers;                     // this and the next only apply to Terrain
        TerrainOutcome when = TerrainOutcome::Either;
        std::shared_ptr<HitEffectProfile> profile;

        bool Fits(const ImpactSurface& hit) const;
        RECORD(Entry);
    };
    std::vector<Entry> entries; // the first one that fits is used

    const HitEffectProfile* Resolve(const ImpactSurface& hit) const; // can be null
    int Count() const { return int(entries.size()); }

    RECORD(HitEffectProfileSet);
};
