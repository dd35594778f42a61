#include "engine/net/NetworkTemplates.h"

#include "engine/base/Hash.h"
#include "engine/base/Log.h"
#include "engine/data/Json.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"

#include <fstream>
#include <map>

namespace {

// The id text that the template specifies, or its path. Few specify one, so the others needn't be parsed.
std::string IdTextOf(const std::string& path) {
    std::string file = Assets::FindFile(path, {".json"});
    std::ifstream stream(file);
    std::string text(std::istreambuf_iterator<char>(stream), {});
    if (text.find("\"assetId\"") == text.npos) return path;
    const Json json = Json::Load(file);
    const Json* said = json.Find("assetId");
    return said ? Assets::InFile(file, [&] { return said->AsText(); }) : path;
}

struct Paths {
    std::map<uint32_t, std::string> byId;
    std::map<std::string, uint32_t, std::less<>> ids;

    Paths() {
        for (const std::string& path : Assets::List("Prefabs")) {
            uint32_t id = ids[path] = Fnv1a32(IdTextOf(path));
            auto [known, added] = byId.emplace(id, path);
            if (!added)
                LogError("[NetworkTemplates] '{}' and '{}' get the same id; rename one", known->second, path);
        }
    }
};
PeerLocal<Paths> s_paths;
}

namespace NetworkTemplates {

uint32_t IdOf(std::string_view path) {
    auto found = s_paths->ids.find(path);
    return found == s_paths->ids.end() ? Fnv1a32(path) : found->second;
}

uint32_t IdOf(const GameObject& original) {
    std::string path = Assets::PathOf(&original);
    return path.empty() ? 0 : IdOf(path);
}

GameObject* Find(uint32_t assetId) {
    auto found = s_paths->byId.find(assetId);
    GameObject* original = found == s_paths->byId.end() ? nullptr : Assets::LoadTemplate(found->second);
    auto* identity = original ? original->Get<NetworkIdentity>() : nullptr;
    return identity && identity->IsLoose() ? original : nullptr;
}

std::vector<GameObject*> All() {
    std::map<std::string, GameObject*> all;
    for (const auto& [id, path] : s_paths->byId)
        if (GameObject* found = Find(id)) all[path] = found;
    std::vector<GameObject*> sorted;
    for (const auto& [path, found] : all) sorted.push_back(found);
    return sorted;
}
}
