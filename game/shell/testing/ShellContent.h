// The facility's egg and its shell, without the facility.
#pragma once

#include "engine/data/Json.h"
#include "engine/net/testing/TestContent.h"

inline TestContent OnlyTheShell() {
    auto load = [](const std::string& path) { return Json::Load("content/" + path + ".json"); };
    std::string objects = R"({"id": "game", "components": {"NetworkIdentity": {}, "GameManager": {}}},
                             {"id": "egg", "components": {"EggMeshGenerator": {}}})";
    Json facility = load("Scenes/Facility");
    for (const Json& object : facility["objects"].Elements())
        if (const Json* id = object.Find("id"); id && id->AsText() == "egg-shell")
            objects += "," + object.Dump();
    std::vector<TestContent::File> files{
        {"Scenes/Facility", R"({"objects": [)" + objects + "]}"},
        {"Prefabs/PF_Player", R"({"components": {"NetworkIdentity": {}, "Player": {}}})"}};
    for (const char* path : {"Prefabs/PF_NetworkManager", "Prefabs/PF_PlayerController",
                             "Prefabs/PF_PeeledChunk", "Materials/EggShell", "Materials/EggShellLoose"})
        files.emplace_back(path, load(path).Dump());
    return TestContent(std::span<const TestContent::File>(files));
}
