#include "game/save/WorldFormat.h"

#include "engine/data/Files.h"
#include "game/save/SaveFile.h"

#include <algorithm>
#include <vector>

namespace WorldFormat {

// The first step leads from format 1 to 2, the next to 3, and so on. They look like this:
//     [](Json& world) { Rename(world, "finance.accounts", "purses"); },
static const std::vector<void (*)(Json& world)> s_steps{};

int Current() { return 1 + int(s_steps.size()); }

Json Parse(std::string_view text) {
    Json world = Json::Parse(text, "world");
    if (!world.IsObject()) world.Fail("this isn't a world");
    const Json* named = world.Find("format"); // missing in the first worlds
    int64_t format = named ? named->AsInteger() : 1;
    if (format > Current())
        throw FromNewerGame(fmt::format(
            "a newer game wrote this world: its format is {}, and this game's is {}", format, Current()));
    for (size_t step = size_t(std::max<int64_t>(format, 1)) - 1; step < s_steps.size(); ++step)
        s_steps[step](world);
    world.Set("format", Current());
    return world;
}

Json Load(const std::string& path) {
    SaveFile::ReadResult file = SaveFile::Current().Read(path, SaveFile::LocalHostId());
    if (!file.ok) throw FileError(file.error);
    return Parse(file.json);
}

static Json Changed(const Json& value, std::string_view path,
                    const std::function<Json(const Json&)>& change) {
    if (value.IsList()) {
        Json list = Json::List();
        for (const Json& element : value.Elements()) list.Add(Changed(element, path, change));
        return list;
    }
    if (path.empty()) return change(value);
    std::string_view name = path.substr(0, path.find('.'));
    const Json* member = value.IsObject() ? value.Find(name) : nullptr;
    if (!member) return value;
    Json object = value;
    object.Set(std::string(name),
               Changed(*member, path.substr(std::min(name.size() + 1, path.size())), change));
    return object;
}

void Change(Json& world, std::string_view path, const std::function<Json(const Json&)>& change) {
    world = Changed(world, path, change);
}

void Rename(Json& world, std::string_view path, std::string_view newName) {
    size_t dot = path.rfind('.');
    std::string_view owner = dot == path.npos ? "" : path.substr(0, dot), oldName = path.substr(dot + 1);
    Change(world, owner, [&](const Json& object) {
        if (!object.IsObject()) return object;
        Json changed = Json::Object();
        for (const auto& [name, value] : object.GetMembers())
            if (name != oldName)
                changed.Append(name, value);
            else if (!newName.empty())
                changed.Append(std::string(newName), value);
        return changed;
    });
}

void Remove(Json& world, std::string_view path) { Rename(world, path, ""); }

}
