// Saved worlds outlive the game that wrote them. Each says its format; an older one is brought up to date as it is read,
// by the steps in WorldFormat.cpp. Who renames a saved field, or gives its values another meaning, adds one there. A new
// field needs none: its default serves older worlds.
#pragma once

#include "engine/data/Json.h"

#include <functional>

namespace WorldFormat {

int Current();

struct FromNewerGame : JsonError {
    using JsonError::JsonError;
};

// A world as today's game would have written it. Throws JsonError for what is none.
Json Parse(std::string_view text);
Json Load(const std::string& path); // a sealed file; throws FileError too

// For steps. The path leads through members and all elements of lists: "finance.accounts.balance".
void Rename(Json& world, std::string_view path, std::string_view newName);
void Remove(Json& world, std::string_view path);
void Change(Json& world, std::string_view path, const std::function<Json(const Json&)>& change);

}
