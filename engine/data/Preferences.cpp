#include "engine/data/Preferences.h"

#include "engine/base/Log.h"
#include "engine/data/Files.h"
#include "engine/data/Json.h"

#include <filesystem>

Preferences::Preferences(std::string path) : _path(std::move(path)) {
    if (_path.empty() || !FileExists(_path)) return;
    try {
        Json json = Json::Parse(ReadTextFile(_path), _path);
        for (auto& [name, value] : json.GetMembers()) _values[name] = value.AsText();
    } catch (const std::runtime_error& error) {
        // What it held may still be wanted: the next flush must not overwrite it.
        LogError("[Preferences] {}; the file is kept as '{}.corrupt'", error.what(), _path);
        _values.Clear();
        std::error_code ignored;
        std::filesystem::rename(_path, _path + ".corrupt", ignored);
    }
}

bool Preferences::Flush() const {
    if (_path.empty()) return true;
    JsonWriter writer(true);
    writer.BeginObject();
    for (auto& [name, value] : _values) {
        writer.Key(name);
        writer.Text(value);
    }
    writer.EndObject();
    try {
        ReplaceFile(_path, AsBytes(writer.text));
        return true;
    } catch (const FileError& error) {
        LogError("[Preferences] {}", error.what());
        return false;
    }
}
