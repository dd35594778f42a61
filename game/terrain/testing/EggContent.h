// Content for tests that need the egg but not the facility around it.
#pragma once

#include "engine/data/Json.h"
#include "engine/net/testing/TestContent.h"

// The facility's egg, alone.
inline TestContent OnlyTheEgg() {
    auto load = [](const std::string& path) { return Json::Load("content/" + path + ".json"); };
    std::string egg;
    Json file = load("Facility/Egg");
    for (const Json& object : file["objects"].Elements())
        if (const Json* id = object.Find("id"); id && id->AsText() == "egg") egg = object.Dump();
    std::vector<TestContent::File> files{
        {"Scenes/Facility", R"({"objects": [
            {"id": "game", "components": {"NetworkIdentity": {}, "GameManager": {}}}, )" +
                                egg + "]}"},
        {"Prefabs/PF_Player", R"({"components": {"NetworkIdentity": {}, "Player": {}}})"}};
    for (const char* path : {"Prefabs/PF_NetworkManager", "Prefabs/PF_PlayerController"})
        files.emplace_back(path, load(path).Dump());
    for (const char* type : {"EggTissue", "EggPrimeTissue", "EggContainmentPlating", "EggContainmentSac",
                             "EggCalcifiedNodule", "EggChalaziteCrystal", "EggGold"})
        for (const char* folder : {"Terrain/", "Materials/"})
            files.emplace_back(std::string(folder) + type, load(std::string(folder) + type).Dump());
    return TestContent(std::span<const TestContent::File>(files));
}
