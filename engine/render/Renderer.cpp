#include "engine/render/Renderer.h"

#include "engine/objects/Assets.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/render/RenderWorld.h"

#include <cstring>

COMPONENT_CLASS(Renderer) { FIELDS(materials, castShadows, renderingLayers, forcedOff); }

void Renderer::OnEnable() {
    RenderWorld& world = RenderWorld::Current();
    _index = world.renderers.size();
    world.renderers.push_back(this);
    world.memories.push_back({Time::FrameNumber()});
}

void Renderer::OnDisable() {
    RenderWorld& world = RenderWorld::Current();
    world.renderers[_index] = world.renderers.back();
    world.renderers[_index]->_index = _index;
    world.renderers.pop_back();
    world.memories[_index] = world.memories.back();
    world.memories.pop_back();
}

Material& Renderer::OwnMaterial(size_t slot) {
    if (materials.size() <= slot) materials.resize(slot + 1);
    if (_own.size() <= slot) _own.resize(slot + 1);
    // Another material can have been put there since.
    auto& material = materials[slot];
    if (!material || _own[slot].lock() != material) {
        material = material ? std::make_shared<Material>(*material) : std::make_shared<Material>();
        _own[slot] = material;
    }
    return *material;
}

MaterialValues& Renderer::OverridesAt(size_t index) {
    if (_overrides.size() <= index) _overrides.resize(index + 1);
    return _overrides[index];
}

// Checks what has moved or changed since the last frame.
void Renderer::Refresh() {
    const Matrix4& pose = transform.LocalToWorld();
    const std::shared_ptr<Mesh>& mesh = DrawnMesh();
    uint32_t version = mesh ? mesh->Version() : 0;
    bool isSameMesh = mesh == _mesh && version == _meshVersion;
    FindBones(_newBones);
    if (isSameMesh && std::memcmp(&pose, &_pose, sizeof pose) == 0 && _newBones == _bones) return;

    _bounds = WorldBounds();
    _pose = pose;
    _bones = _newBones;
    ++_change;
    RenderWorld::Current().memories[_index].lastChange = Time::FrameNumber();
    if (isSameMesh) return;
    _mesh = mesh;
    _meshVersion = version;
    _meshMaterials.clear();
    if (mesh)
        for (const SubMesh& part : mesh->subMeshes)
            _meshMaterials.push_back(part.material.empty() ? nullptr : Assets::Load<Material>(part.material));
}

const Material& Renderer::MaterialOf(size_t part) const {
    static const Material& plain = *new Material();
    auto& list = materials.empty() ? _meshMaterials : materials;
    const Material* material = list.empty() ? nullptr : list[std::min(part, list.size() - 1)].get();
    return material ? *material : plain;
}

Bounds Renderer::LocalBounds() const {
    const std::shared_ptr<Mesh>& mesh = GetMesh();
    return mesh ? mesh->GetBounds() : Bounds();
}

Bounds Renderer::WorldBounds() const { return Turn(LocalBounds(), transform.LocalToWorld()); }

bool Renderer::WasVisible() const {
    return (_seenInFrame >= 0 && _seenInFrame >= Time::FrameNumber() - 1) ||
           RenderWorld::Current().WasGlancedAt(*this);
}
