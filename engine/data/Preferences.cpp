#include "engine/data/Preferences.h"

#include "engine/base/Log.h"
#include "engine/data/Crypto.h"
#include "engine/data/FileLock.h"
#include "engine/data/Files.h"
#include "engine/data/Json.h"

#include <filesystem>

static constexpr std::string_view SumEnd = ".sum";
static std::string SumName(std::string_view name) { return std::string(name).append(SumEnd); }
static std::string SumOf(std::string_view name, std::string_view value) {
    Digest digest = HmacSha256(AsBytes(name), {AsBytes(value)});
    return ToBase64(std::span(digest).first(9));
}

Preferences::Preferences(std::string path) : _path(std::move(path)) {
    if (!_path.empty()) Load(ReadCopy());
}

Preferences::~Preferences() {
    if (_isBehind) Flush();
}

void Preferences::Load(const Values& spare) {
    _values = spare;
    try {
        if (FileExists(_path)) _values = Read(_path);
    } catch (const std::runtime_error& error) {
        // Its contents may still be needed, so the next flush must not overwrite it.
        LogError("[Preferences] {}; the file is kept as '{}.corrupt'", error.what(), _path);
        std::error_code ignored;
        std::filesystem::rename(_path, _path + ".corrupt", ignored);
    }
    MendGuarded(spare);
}

Preferences::Values Preferences::Read(const std::string& path) {
    Json json = Json::Parse(ReadTextFile(path), path);
    Values values;
    for (auto& [name, value] : json.GetMembers()) values[name] = value.AsText();
    return values;
}

Preferences::Values Preferences::ReadCopy() const {
    try {
        if (FileExists(CopyPath())) return Read(CopyPath());
    } catch (const std::runtime_error& error) {
        LogError("[Preferences] {}", error.what());
    }
    return {};
}

void Preferences::MendGuarded(const Values& spare) {
    auto isWhole = [](const Values& values, std::string_view name) {
        const std::string *value = values.Find(name), *sum = values.Find(SumName(name));
        return value && sum && *sum == SumOf(name, *value);
    };
    std::vector<std::string> damaged;
    for (const Values* values : {&std::as_const(_values), &spare}) {
        for (auto& [sumName, sum] : *values) {
            std::string_view name = sumName;
            if (!name.ends_with(SumEnd)) continue;
            name.remove_suffix(SumEnd.size());
            // A value without a checksum was written by hand, or by an older version.
            bool isGuarded = _values.Contains(sumName) || !_values.Contains(name);
            if (isGuarded && !isWhole(_values, name)) damaged.emplace_back(name);
        }
    }
    for (const std::string& name : damaged) {
        LogWarning("[Preferences] '{}' in '{}' is damaged or missing", name, _path);
        if (isWhole(spare, name))
            Take(name, spare);
        else
            _values.Erase(SumName(name)); // better a doubtful value than none
    }
}

void Preferences::Take(std::string_view name, const Values& from) {
    for (const std::string& each : {std::string(name), SumName(name)}) {
        if (const std::string* value = from.Find(each))
            _values[each] = *value;
        else
            _values.Erase(each);
    }
}

void Preferences::Set(std::string_view name, std::string value) {
    if (_values.Contains(SumName(name))) return SetGuarded(name, std::move(value));
    _values[name] = std::move(value);
    _changed.Add(name);
}

void Preferences::SetGuarded(std::string_view name, std::string value) {
    std::string sum = SumOf(name, value), &oldValue = _values[name], &oldSum = _values[SumName(name)];
    if (oldSum == sum && oldValue == value) return;
    oldSum = std::move(sum);
    oldValue = std::move(value);
    _changed.Add(name);
}

void Preferences::Erase(std::string_view name) {
    _values.Erase(name);
    _values.Erase(SumName(name));
    _changed.Add(name);
}

bool Preferences::Flush() {
    return Update([] {});
}

bool Preferences::Update(const std::function<void()>& change) {
    if (_path.empty()) return change(), true;
    FileLock turn(_path + ".lock", FileLock::IfTaken::Wait);
    const Values own = _values;
    Load(own);
    for (const std::string& name : _changed) Take(name, own);
    change();
    if (_changed.Empty()) return true;

    JsonWriter writer(true);
    writer.BeginObject();
    for (auto& [name, value] : _values) {
        writer.Key(name);
        writer.Text(value);
    }
    writer.EndObject();
    try {
        // Hosts recognise players by what is in here: one damaged byte must not cost that, and nobody else
        // can be allowed to read it.
        for (const std::string& path : {_path, CopyPath()})
            ReplaceFile(path, AsBytes(writer.text), Readers::Owner);
        _changed.Clear();
        _isBehind = false;
    } catch (const FileError& error) {
        LogError("[Preferences] {}", error.what());
        _isBehind = true;
    }
    return !_isBehind;
}
