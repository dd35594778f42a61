// Saved worlds outlive the version of the game that wrote them. Each contains its format; older ones are updated as
// they are read, by the steps in WorldFormat.cpp. If you rename a saved field or change the meaning of its values,
// add a step there. New fields don't need one: older worlds get their default.
#pragma once

#include "engine/data/Json.h"

#include <functional>

namespace WorldFormat {

int Current();

struct FromNewerGame : JsonError {
    using JsonError::JsonError;
};

// A world as today's game would have written it. Throws JsonError if it isn't a world.
Json Parse(std::string_view text);
Json Load(const std::string& path); // a sealed file; throws FileError too

// For steps. The path goes through members and all elements of lists: "finance.accounts.balance".
void Rename(Json& world, std::string_view path, std::string_view newName);
void Remove(Json& world, std::string_view path);
void Change(Json& world, std::string_view path, const std::function<Json(const Json&)>& change);

}
