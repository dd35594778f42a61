// Content for tests that need the egg but not the facility around it.
#pragma once

#include "engine/net/testing/TestContent.h"
#include "game/terrain/testing/EggPart.h"

// The facility's egg, alone. Digging leaves no pieces, and nothing grows there, to save time.
inline TestContent OnlyTheEgg() {
    // Reads a shipped file by its path under content, without the extension.
    auto load = [](const std::string& path) { return Json::Load("content/" + path + ".json"); };
    Json egg = EggPart("egg"), components = egg["components"], sync = components["EggTerrainSync"];
    sync.Set("fleshPickupPrefab", "");
    // The settings are changed on local Json objects, so they go back from the inside out: `sync`
    // into `components`, and that into `egg` before it is dumped into the scene.
    components.Set("EggTerrainSync", sync);
    // An empty object leaves the component on the egg but takes away what the content sets for it.
    components.Set("TerrainScatter", Json::Object());
    components.Set("TerrainDepositManager", Json::Object());
    egg.Set("components", components);
    std::vector<TestContent::File> files{
        {"Scenes/Facility", R"({"objects": [
            {"id": "game", "components": {"NetworkIdentity": {}, "GameManager": {}}}, )" +
                                egg.Dump() + "]}"},
        {"Prefabs/PF_Player", R"({"components": {"NetworkIdentity": {"loose": true}, "Player": {}}})"}};
    for (const char* path : {"Prefabs/PF_NetworkManager", "Prefabs/PF_PlayerController"})
        files.emplace_back(path, load(path).Dump());
    for (const char* type : {"EggTissue", "EggPrimeTissue", "EggContainmentPlating", "EggContainmentSac",
                             "EggCalcifiedNodule", "EggChalaziteCrystal", "EggGold"}) {
        Json data = load(std::string("Terrain/") + type);
        // Emptied like the prefab of the pieces above; the rest of the type stays as shipped.
        data.Set("fleshVisualPrefab", "");
        files.emplace_back(std::string("Terrain/") + type, data.Dump());
        files.emplace_back(std::string("Materials/") + type, load(std::string("Materials/") + type).Dump());
    }
    return TestContent(std::span<const TestContent::File>(files));
}
