// The whole facility on one peer, with its egg's flesh ready
#pragma once

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Scene.h"
#include "game/session/WorldSeed.h"
#include "game/terrain/EggTerrain.h"

struct EggFacility {
    Peer peer{{}};
    Peer::Scope scope{peer};
    EggTerrain& terrain = Load();

private:
    EggTerrain& Load() {
        WorldSeed::Set(0, true);
        Scenes::Load("Facility");
        auto& flesh = *GameObject::Find<EggTerrain>();
        while (!flesh.IsInitialized()) peer.Frame(0.02);
        return flesh;
    }
};
