// A facility with nothing in it, for tests that need players but no world.
#pragma once

#include "engine/data/Json.h"
#include "engine/net/testing/TestContent.h"

inline TestContent EmptyFacility() {
    auto copy = [](const char* path) { return Json::Load(std::string("content/") + path + ".json").Dump(); };
    return {
        {"Scenes/Facility", R"({"objects": [{"components": {"NetworkIdentity": {}, "GameManager": {}}}]})"},
        {"Prefabs/PF_NetworkManager", copy("Prefabs/PF_NetworkManager")},
        {"Prefabs/PF_PlayerController", copy("Prefabs/PF_PlayerController")},
        {"Prefabs/PF_Player", R"({"components": {"NetworkIdentity": {"loose": true}, "Player": {}}})"}};
}
