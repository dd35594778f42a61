// The egg as the game ships it, for tests and benchmarks that need no scene
#pragma once

#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/terrain/TerrainField.h"
#include "game/terrain/TerrainShape.h"
#include "game/terrain/TerrainTypeRegistry.h"

// The order of the members matters: the peer and its scope have to be there before `registry`
// creates a game object, and the registry before the constructor fills it.
struct ShippedEgg {
    Peer peer{{}};
    Peer::Scope scope{peer};
    TerrainTypeRegistry& registry = GameObject::Create("Egg").Add<TerrainTypeRegistry>();
    TerrainShape shape{.thickness = 3};
    TerrainField field;

    ShippedEgg() {
        for (const char* type : {"EggTissue", "EggPrimeTissue", "EggContainmentPlating", "EggContainmentSac",
                                 "EggCalcifiedNodule", "EggChalaziteCrystal", "EggGold"})
            registry.types.push_back(Assets::Load<TerrainType>(std::string("Terrain/") + type));
        field.Layout({12, 16, 12}, {4, 6, 4}, 12);
        // Comes last, as it needs the layout and the list of types.
        field.Generate(shape, &registry);
    }
};
