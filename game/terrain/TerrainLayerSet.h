// Some kinds of flesh and earth, or all of them
#pragma once

#include "game/terrain/TerrainType.h"

#include <algorithm>
#include <vector>

struct TerrainLayerSet {
    bool all = false;
    std::vector<std::shared_ptr<TerrainType>> layers;

    static TerrainLayerSet Everything() { return {true, {}}; }
    static TerrainLayerSet Of(std::vector<std::shared_ptr<TerrainType>> layers) {
        return {false, std::move(layers)};
    }
    bool IsEmpty() const { return !all && layers.empty(); }
    bool Contains(const TerrainType* layer) const { // a set of everything contains null, too
        return all || (layer && std::any_of(layers.begin(), layers.end(),
                                            [&](auto& each) { return each.get() == layer; }));
    }

    RECORD(TerrainLayerSet);
};
