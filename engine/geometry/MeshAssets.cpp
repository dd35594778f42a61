// Meshes by path or description. All peers share them.
#include "engine/data/Json.h"
#include "engine/geometry/ShapeReader.h"
#include "engine/objects/Assets.h"
#include "engine/objects/Peer.h"

#include <mutex>
#include <unordered_map>

namespace {

// By content folder and source.
struct Cache {
    std::mutex mutex;
    std::unordered_map<std::string, std::shared_ptr<Mesh>> meshes;
};
Cache& SharedMeshes() {
    static Cache cache;
    return cache;
}
}

std::shared_ptr<Mesh> LoadAsset(const Json& source, const Mesh*) {
    Cache& cache = SharedMeshes();
    std::string key = Peer::Current().options.contentFolder + ":" + source.Dump();
    {
        std::lock_guard lock(cache.mutex);
        auto known = cache.meshes.find(key);
        if (known != cache.meshes.end()) {
            if (source.IsText()) Assets::Remember(known->second.get(), source.AsText());
            return known->second;
        }
    }

    std::shared_ptr<Mesh> mesh;
    if (source.IsText()) {
        std::string file = Assets::FindFile(source.AsText(), {".json"});
        if (file.empty()) return nullptr;
        mesh = Assets::InFile(file, [&] { return ReadShapes(Json::Load(file)); });
        mesh->name = source.AsText().substr(source.AsText().rfind('/') + 1);
    } else {
        mesh = ReadShapes(source);
    }
    std::lock_guard lock(cache.mutex);
    mesh = cache.meshes.try_emplace(key, mesh).first->second; // another peer may have been first
    if (source.IsText()) Assets::Remember(mesh.get(), source.AsText());
    return mesh;
}
