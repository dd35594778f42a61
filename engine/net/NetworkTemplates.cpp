#include "engine/net/NetworkTemplates.h"

#include "engine/base/Hash.h"
#include "engine/base/Log.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"

#include <map>

namespace {

struct Paths {
    std::map<uint32_t, std::string> byId;

    Paths() {
        for (const std::string& path : Assets::List("Prefabs")) {
            auto [known, added] = byId.emplace(NetworkTemplates::IdOf(path), path);
            if (!added)
                LogError("[NetworkTemplates] '{}' and '{}' get the same id; rename one", known->second, path);
        }
    }
};
PeerLocal<Paths> s_paths;
}

namespace NetworkTemplates {

uint32_t IdOf(std::string_view path) { return Fnv1a32(path); }

uint32_t IdOf(const GameObject& original) {
    std::string path = Assets::PathOf(&original);
    return path.empty() ? 0 : IdOf(path);
}

GameObject* Find(uint32_t assetId) {
    auto found = s_paths->byId.find(assetId);
    return found == s_paths->byId.end() ? nullptr : Assets::LoadTemplate(found->second);
}

std::vector<GameObject*> All() {
    std::map<std::string, GameObject*> all;
    for (const auto& [id, path] : s_paths->byId)
        if (GameObject* found = Assets::LoadTemplate(path); found->Get<NetworkIdentity>()) all[path] = found;
    std::vector<GameObject*> sorted;
    for (const auto& [path, found] : all) sorted.push_back(found);
    return sorted;
}
}
