// The egg and its shell, without effects or the facility around them.
#pragma once

#include "engine/net/testing/TestContent.h"
#include "game/terrain/testing/EggPart.h"

inline TestContent OnlyTheShell() {
    auto load = [](const std::string& path) { return Json::Load("content/" + path + ".json"); };
    Json shell = EggPart("egg-shell"), parts = shell["components"], manager = parts["EggShellManager"];
    manager.Set("effects", "");
    parts.Set("EggShellManager", manager);
    shell.Set("components", parts);
    shell.Set("children", Json::List());
    std::string objects = R"({"id": "game", "components": {"NetworkIdentity": {}, "GameManager": {}}},
                             {"id": "egg", "position": [0, 6.5, 0], "components": {"EggMeshGenerator": {}}},)" +
                          shell.Dump();
    std::vector<TestContent::File> files{
        {"Scenes/Facility", R"({"objects": [)" + objects + "]}"},
        {"Prefabs/PF_Player", R"({"components": {"NetworkIdentity": {"loose": true}, "Player": {}}})"}};
    // Pieces that fly for long take time, and test nothing more; nobody hears them land.
    Json piece = load("Prefabs/PF_PeeledChunk"), components = piece["components"];
    components.Set("PeeledChunk", Json::Parse(R"({"maxLifetime": 1})"));
    components.Set("ImpactObject", Json::Parse("{}"));
    piece.Set("components", components);
    files.emplace_back("Prefabs/PF_PeeledChunk", piece.Dump());
    for (const char* path : {"Prefabs/PF_NetworkManager", "Prefabs/PF_PlayerController", "Materials/EggShell",
                             "Materials/EggShellLoose", "Settings/Layers"})
        files.emplace_back(path, load(path).Dump());
    return TestContent(std::span<const TestContent::File>(files));
}
