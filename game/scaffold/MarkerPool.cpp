#include "game/scaffold/MarkerPool.h"

#include "engine/objects/GameObject.h"
#include "engine/render/MeshRenderer.h"

void MarkerPool::Show(size_t count, const char* name, Transform& parent, const std::shared_ptr<Mesh>& mesh) {
    while (_markers.size() < count) {
        auto& marker = GameObject::Create(name, &parent).Add<MeshRenderer>();
        marker.mesh = mesh;
        marker.castShadows = false;
        _markers.emplace_back(marker);
    }
    for (size_t i = 0; i < _markers.size(); ++i) _markers[i]->gameObject.SetActive(i < count);
    _count = count;
}
