// Assets by their path in the content folder, without extension. Once loaded, they are kept as long as the
// peer runs; a missing asset gives null.
#pragma once

#include "engine/data/Json.h"
#include "engine/objects/References.h"

#include <concepts>
#include <string>
#include <string_view>
#include <vector>

namespace Assets {

// The file at that path with one of the extensions, or "".
std::string FindFile(std::string_view path, std::initializer_list<const char*> extensions);

// Paths of all files in and below a folder with the extension, sorted.
std::vector<std::string> List(std::string_view folder, const char* extension = ".json");

// A template of an object tree. Returns null if it is missing, and throws JsonError with file, line and
// reason if it is broken.
GameObject* LoadTemplate(std::string_view path);

// The path from which an asset was loaded, "" for others.
std::string PathOf(const void* asset);
void Remember(const void* asset, std::string_view path);

// Adds the file's name to errors inside it. Errors from files that it refers to already have theirs.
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

// An asset that all peers share: equal sources give the same one, so it must not be changed. `read` makes it
// from its description; `name` is its file's, or empty.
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
