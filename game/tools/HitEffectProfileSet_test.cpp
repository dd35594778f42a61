#include "game/tools/HitEffectProfileSet.h"

#include "engine/objects/Assets.h"
#include "engine/objects/Peer.h"
#include "game/terrain/TerrainType.h"

#include <doctest/doctest.h>

TEST_CASE("the first profile that fits a strike is used, otherwise the last default one") {
    auto flesh = std::make_shared<TerrainType>(), gold = std::make_shared<TerrainType>();
    auto profile = [](const char* name) {
        auto made = std::make_shared<HitEffectProfile>();
        made->name = name;
        return made;
    };
    using enum SurfaceType;
    HitEffectProfileSet set{{{Default, {}, {}, profile("older")},
                             {Metal, {}, {}, nullptr},
                             {Terrain, TerrainLayerSet::Of({flesh}), TerrainOutcome::Dug, profile("flesh")},
                             {Terrain, TerrainLayerSet::Of({gold}), TerrainOutcome::Bounced, profile("ring")},
                             {Wood, {}, {}, profile("wood")},
                             {Wood, {}, {}, profile("second")},
                             {Default, {}, {}, profile("usual")}}};
    struct {
        ImpactSurface hit;
        const char* name;
    } cases[] = {{{Wood, nullptr, true}, "wood"},         {{Metal, nullptr, true}, "usual"},
                 {{Terrain, flesh.get(), true}, "flesh"}, {{Terrain, flesh.get(), false}, "usual"},
                 {{Terrain, gold.get(), false}, "ring"},  {{Terrain, gold.get(), true}, "usual"},
                 {{Terrain, nullptr, true}, "usual"}};
    for (auto& c : cases) CHECK(set.Resolve(c.hit)->name == c.name);
    set.entries = {{Terrain, TerrainLayerSet::Everything(), {}, profile("any")}};
    CHECK(set.Resolve({Terrain, nullptr, false})->name == "any");
    CHECK(!set.Resolve({Metal, nullptr, true}));
}

TEST_CASE("every kind of tool has a profile for every surface, and no two surfaces sound alike") {
    Peer peer{{}};
    Peer::Scope scope(peer);
    auto sets = Assets::LoadAll<HitEffectProfileSet>("Effects/HitSets");
    REQUIRE(sets.size() >= 3);
    for (auto& set : sets) {
        std::map<std::string, std::string> surfaces; // by sound
        auto listen = [&](const std::string& surface, ImpactSurface hit) {
            CAPTURE(surface);
            const HitEffectProfile* profile = set->Resolve(hit);
            REQUIRE(profile);
            REQUIRE(profile->sound);
            CHECK(!profile->particles.empty());
            CAPTURE(profile->sound->name);
            CHECK(surfaces.try_emplace(profile->sound->name, surface).first->second == surface);
        };
        auto names = TypeOf<SurfaceType>().Names();
        for (size_t i = 0; i < names.size(); ++i)
            if (SurfaceType(i) != SurfaceType::Terrain) listen(names[i], {SurfaceType(i), nullptr, true});
        for (auto& layer : Assets::LoadAll<TerrainType>("Terrain"))
            listen(layer->name, {SurfaceType::Terrain, layer.get(), true});
    }
}
