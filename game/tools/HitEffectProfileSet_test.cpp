#include "game/tools/HitEffectProfileSet.h"

#include <doctest/doctest.h>

TEST_CASE("the first profile that fits a strike counts, else the last usual one") {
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
