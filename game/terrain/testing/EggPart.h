// The egg's flesh or shell as the game ships it, for test scenes
#pragma once

#include "engine/data/Json.h"

inline Json EggPart(std::string_view id) {
    const Json file = Json::Load("content/Prefabs/Systems/Egg.json");
    for (Json part : file["children"].Elements()) {
        if (part["id"].AsText() != id) continue;
        part.Set("position", Json::Parse("[0, 6.5, 0]"));
        return part;
    }
    file.Fail(std::string("the egg has no part ") + std::string(id));
}
