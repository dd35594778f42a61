/*
 * Finds content files and turns them into templates, records and shared assets, each loaded once
 * and then found again by its path. Templates and records are kept for each peer, while LoadShared
 * has one table for the whole process. Templates and records go into their tables before their
 * contents are read, so that circular references end at the entry already there; a JsonError takes
 * the entry out again. Records get their references to templates through TemplateResolver, which
 * calls LoadTemplate.
 */
#include "engine/objects/Assets.h"

#include "engine/data/Json.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/TreeReader.h"

#include <algorithm>
#include <filesystem>
#include <mutex>

namespace fs = std::filesystem;

namespace {

// Everything that the peer has loaded, by path. Records of different types can have the same path.
struct Loaded {
    // These raw pointers are owned here: the destructor deletes the templates, so they must not be
    // used after the peer's storage is gone.
    std::unordered_map<std::string, GameObject*> templates;
    std::unordered_map<std::string, std::shared_ptr<void>> records;
    std::unordered_map<const void*, std::string> paths;

    ~Loaded() {
        for (auto& [path, object] : templates) delete object;
    }
};
PeerLocal<Loaded> s_loaded;

const std::string& ContentFolder() { return Peer::Current().options.contentFolder; }
}

namespace Assets {

// The extensions are tried in the given order, and the first one that has a regular file wins.
std::string FindFile(std::string_view path, std::initializer_list<const char*> extensions) {
    if (path.find("..") != path.npos) return ""; // a server names scenes, which must not leave the folder
    for (const char* extension : extensions) {
        std::string file = ContentFolder() + "/" + std::string(path) + extension;
        std::error_code tooLong; // the name can be too long
        if (fs::is_regular_file(file, tooLong)) return file;
    }
    return "";
}

std::vector<std::string> List(std::string_view folder, const char* extension) {
    std::vector<std::string> paths;
    std::error_code missing;
    // With the error code, a missing folder gives an empty list instead of an exception. Paths are
    // relative to the content folder, not to `folder`, so they can be passed straight to the
    // loading functions: "doors/garage.json" becomes "doors/garage".
    for (const auto& entry :
         fs::recursive_directory_iterator(ContentFolder() + "/" + std::string(folder), missing))
        if (entry.is_regular_file() && entry.path().extension() == extension)
            paths.push_back(
                entry.path().lexically_relative(ContentFolder()).replace_extension().generic_string());
    std::sort(paths.begin(), paths.end());
    return paths;
}

GameObject* LoadTemplate(std::string_view path) {
    auto& templates = s_loaded->templates;
    auto known = templates.find(std::string(path));
    // During loading this can be a template whose fields are still being read, so a caller inside
    // a circular reference may keep the pointer but can't rely on the contents yet.
    if (known != templates.end()) return known->second;
    std::string file = FindFile(path, {".json"});
    if (file.empty()) return nullptr;

    // Registered under its path before its fields are read, since templates can refer to themselves and each
    // other.
    TreeReader reader(true);
    try {
        return InFile(file, [&] {
            GameObject& object = reader.Read(Json::Load(file), nullptr, [&](GameObject& made) {
                made.name = fs::path(path).filename();
                templates[std::string(path)] = &made;
            });
            reader.Finish();
            Remember(&object, path);
            return &object;
        });
    } catch (const JsonError&) { // so that the next to ask doesn't find a broken one
        // An error can come before the object was registered, for instance when the JSON itself
        // can't be parsed; then there is nothing to delete.
        auto broken = templates.find(std::string(path));
        if (broken != templates.end()) {
            delete broken->second;
            templates.erase(broken);
        }
        throw;
    }
}

std::string PathOf(const void* asset) {
    auto found = s_loaded->paths.find(asset);
    return found == s_loaded->paths.end() ? "" : found->second;
}

void Remember(const void* asset, std::string_view path) { s_loaded->paths[asset] = path; }

// The key holds the kind, the content folder and the whole source, so peers with different folders
// don't get each other's assets. The mutex is not held while `read` runs: two peers can both make
// the asset, but try_emplace keeps the first, and both return that one.
std::shared_ptr<void> LoadShared(const Json& source, const char* kind,
                                 std::shared_ptr<void> (*read)(const Json& json, std::string name)) {
    static std::mutex mutex;
    static std::unordered_map<std::string, std::shared_ptr<void>> shared;
    std::string key = fmt::format("{}:{}:{}", kind, ContentFolder(), source.Dump());
    std::shared_ptr<void> asset;
    {
        std::lock_guard lock(mutex);
        auto known = shared.find(key);
        if (known != shared.end()) asset = known->second;
    }
    if (!asset) {
        if (source.IsText()) {
            std::string file = FindFile(source.AsText(), {".json"});
            if (file.empty()) return nullptr;
            asset =
                InFile(file, [&] { return read(Json::Load(file), fs::path(source.AsText()).filename()); });
        } else {
            asset = read(source, "");
        }
        std::lock_guard lock(mutex);
        asset = shared.try_emplace(key, asset).first->second; // another peer may have been first
    }
    // Also needed when the asset was already in the table, since paths are remembered for each
    // peer and this one may not have seen it before.
    if (source.IsText()) Remember(asset.get(), source.AsText());
    return asset;
}

}

namespace {
// Records can refer to templates, but never to objects in a scene.
class TemplateResolver : public ReferenceResolver {
    // `set` tells whether the reference accepts what it is given. The object itself is tried
    // first, then its components in order, so with several components of a fitting type the first
    // one is taken.
    void Resolve(const Json& name, void* reference, Set set, const char*) override {
        GameObject* found = name.AsText().empty() ? nullptr : Assets::LoadTemplate(name.AsText());
        if (!found && !name.AsText().empty()) name.Fail("there is no template '" + name.AsText() + "'");
        if (set(reference, found)) return;
        for (Component* component : found->Components())
            if (set(reference, component)) return;
        name.Fail("'" + name.AsText() + "' has no component of the type needed here");
    }
};
}

std::shared_ptr<void> LoadRecord(const Json& source, const Type& type, std::shared_ptr<void> (*make)()) {
    TemplateResolver resolver;
    JsonReadContext context{.strict = true, .references = &resolver};
    // Inline records are not registered: each call makes a new one, even from equal JSON.
    if (!source.IsText()) { // described inline
        std::shared_ptr<void> record = make();
        type.ReadJson(source, record.get(), context);
        return record;
    }

    const std::string& path = source.AsText();
    // The type is part of the key because the same path can be loaded as two types, which need
    // separate records.
    std::string key = type.name + ":" + path;
    auto known = s_loaded->records.find(key);
    if (known != s_loaded->records.end()) return known->second;
    std::string file = Assets::FindFile(path, {".json"});
    if (file.empty()) return nullptr;

    // Registered before it is read, since records can refer to each other; if it is broken, it is removed
    // again.
    std::shared_ptr<void> record = s_loaded->records[key] = make();
    // A text field called "name" starts out as the file's name, for example "garage" for
    // "doors/garage". This has to come before the JSON is read, or it would overwrite a name given
    // there.
    for (const Type::Field& field : type.Fields())
        if (field.name == std::string_view("name") && &field.type() == &TypeOf<std::string>())
            *reinterpret_cast<std::string*>(static_cast<char*>(record.get()) + field.offset) =
                fs::path(path).filename();
    try {
        Assets::InFile(file, [&] { type.ReadJson(Json::Load(file), record.get(), context); });
    } catch (const JsonError&) {
        s_loaded->records.erase(key);
        throw;
    }
    Assets::Remember(record.get(), path);
    return record;
}
