// Assets by their path in the content folder, without extension. What loaded once is kept for the peer's run;
// a missing asset gives none.
#pragma once

#include "engine/data/Json.h"
#include "engine/objects/References.h"

#include <concepts>
#include <string>
#include <string_view>
#include <vector>

namespace Assets {

// The file of that path with one of the extensions, or "".
std::string FindFile(std::string_view path, std::initializer_list<const char*> extensions);

// Paths of all files below a folder with the extension, sorted.
std::vector<std::string> List(std::string_view folder, const char* extension = ".json");

// A template of an object tree. Missing: none. Broken: throws JsonError with file, line and reason.
GameObject* LoadTemplate(std::string_view path);

// The path under which an asset was loaded, "" for others.
std::string PathOf(const void* asset);
void Remember(const void* asset, std::string_view path);

// Adds the file's name to what is wrong inside it. Errors of files that it names have theirs already.
template <class Function>
auto InFile(const std::string& file, Function&& function) {
    try {
        return function();
    } catch (const JsonError& error) {
        std::string reason = error.what();
        if (file.empty() || !reason.starts_with("line ")) throw;
        throw JsonError(file + ":" + reason.substr(5));
    }
}

// An asset that all peers share: equal sources give the same one, and nobody may change it. `read` makes it
// from its description; `name` is that of its file, or empty.
std::shared_ptr<void> LoadShared(const Json& source, const char* kind,
                                 std::shared_ptr<void> (*read)(const Json& json, std::string name));

template <class T>
std::shared_ptr<T> Load(std::string_view path) {
    return LoadAsset(Json(path), static_cast<const T*>(nullptr));
}

template <class T>
std::vector<std::shared_ptr<T>> LoadAll(std::string_view folder) {
    std::vector<std::shared_ptr<T>> all;
    for (const std::string& path : List(folder)) all.push_back(Load<T>(path));
    return all;
}
}
