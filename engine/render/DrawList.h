// Everything that one picture draws, sorted so that equal things are drawn together. Made without the device.
#pragma once

#include "engine/geometry/Mesh.h"
#include "engine/render/Shader.h"
#include "engine/render/Swarm.h"

#include <span>

class Renderer;
struct View;

class DrawList {
public:
    // With `simplifies`, it can draw distant things with fewer triangles.
    explicit DrawList(const View& view, bool simplifies = false) : _view(view), _simplifies(simplifies) {}

    // Overrides: values that win over the material's, the slot's first. They can be null. Bones: see
    // AddBones.
    void Add(const std::shared_ptr<Mesh>& mesh, uint32_t part, const Material& material,
             std::span<const Matrix4> poses, const MaterialValues* slot = nullptr,
             const MaterialValues* renderer = nullptr, uint32_t bones = 0);
    void Add(const Renderer& renderer, const Material* instead = nullptr);
    void Add(const Swarm& swarm); // it must not change until Sort
    void Sort();

    // Things that differ only in their pose, drawn in one call.
    struct Batch {
        const Mesh* mesh;
        const Material* material;
        const MaterialValues *slot, *renderer;
        uint32_t part;
        uint32_t firstPose, poseCount;
        bool isMirrored;
        Blend blend;
    };
    const std::vector<Batch>& Batches() const { return _batches; }

    // For the renderer, inside a GpuScope, after Sort. The frame's values must be set.
    enum Which { OpaqueOnes, TransparentOnes, AllOfThem };
    void Upload() const;
    void Draw(Shader::Pass pass, Which which) const;

private:
    // Where a mesh's bones take it in the world, for a mesh that bends. Returns the value for Add.
    uint32_t AddBones(std::span<const Matrix4> bones);
    struct Item {
        Batch batch;
        uint64_t order;
        const InstancePose* poses; // a swarm's; others have theirs in _itemPoses
    };

    const View& _view;
    bool _simplifies;
    std::vector<Item> _items;
    std::vector<InstancePose> _itemPoses;
    std::vector<std::pair<uint64_t, uint32_t>> _order;

    std::vector<Batch> _batches;
    std::vector<InstancePose> _bonePoses; // uploaded before the others
    std::vector<InstancePose> _poses;     // in the order of the batches
};
