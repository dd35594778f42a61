#include "engine/data/Preferences.h"

#include "engine/base/Log.h"
#include "engine/data/Files.h"
#include "engine/data/Json.h"

#include <filesystem>

Preferences::Preferences(std::string path) : _path(std::move(path)) {
    if (_path.empty() || (!FileExists(_path) && !FileExists(CopyPath()))) return;
    try {
        Read(_path);
    } catch (const std::runtime_error& error) {
        // What it held may still be wanted: the next flush must not overwrite it.
        LogError("[Preferences] {}; the file is kept as '{}.corrupt'", error.what(), _path);
        std::error_code ignored;
        std::filesystem::rename(_path, _path + ".corrupt", ignored);
        try {
            if (FileExists(CopyPath())) Read(CopyPath());
        } catch (const std::runtime_error& also) {
            LogError("[Preferences] {}", also.what());
        }
    }
}

Preferences::~Preferences() {
    if (_isBehind) Flush();
}

void Preferences::Read(const std::string& path) {
    Json json = Json::Parse(ReadTextFile(path), path);
    OrderedMap<std::string, std::string> values;
    for (auto& [name, value] : json.GetMembers()) values[name] = value.AsText();
    _values = std::move(values);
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
        // Hosts know players by an id that is in here: one damaged byte must not cost it.
        for (const std::string& path : {_path, CopyPath()}) ReplaceFile(path, AsBytes(writer.text));
        _isBehind = false;
    } catch (const FileError& error) {
        LogError("[Preferences] {}", error.what());
        _isBehind = true;
    }
    return !_isBehind;
}
