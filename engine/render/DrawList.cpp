#include "engine/render/DrawList.h"

#include "engine/objects/GameObject.h"
#include "engine/render/FromAfar.h"
#include "engine/render/GpuMesh.h"
#include "engine/render/Material.h"
#include "engine/render/Program.h"
#include "engine/render/Renderer.h"
#include "engine/render/View.h"

#include <epoxy/gl.h>

#include <algorithm>
#include <bit>

namespace {

uint64_t Some(const void* pointer, int bits) {
    return (uintptr_t(pointer) >> 4) & ((uint64_t(1) << bits) - 1);
}

InstancePose PoseOf(const Matrix4& matrix, uint32_t bones = 0) {
    const Vector4* c = matrix.columns;
    return {{{c[0].x, c[1].x, c[2].x, c[3].x},
             {c[0].y, c[1].y, c[2].y, c[3].y},
             {c[0].z, c[1].z, c[2].z, c[3].z}},
            float(bones)};
}

void Toggle(GLenum what, bool on) { on ? glEnable(what) : glDisable(what); }

// Opaque things by shader, material and mesh, so that little changes between draws; then the others, from far
// to near.
uint64_t OrderOf(const DrawList::Batch& batch, const Shader& shader, float depth) {
    if (batch.blend != Blend::Opaque)
        return uint64_t(1) << 63 | uint32_t(~std::bit_cast<uint32_t>(Max(depth, 0.0f)));
    return uint64_t(shader.number & 0x3ff) << 52 | Some(batch.material, 24) << 28 |
           Some(batch.mesh, 24) << 4 | (batch.part & 15);
}
}

void DrawList::Add(const std::shared_ptr<Mesh>& mesh, uint32_t part, const Material& material,
                   std::span<const Matrix4> poses, const MaterialValues* slot, const MaterialValues* renderer,
                   uint32_t bones) {
    if (poses.empty()) return;
    const Shader& shader = material.GetShader();
    const Matrix4& first = poses[0];
    Vector3 x = first.columns[0].Xyz(), y = first.columns[1].Xyz(), z = first.columns[2].Xyz();

    Item item{};
    item.batch = {mesh.get(),
                  &material,
                  slot && !slot->IsEmpty() ? slot : nullptr,
                  renderer && !renderer->IsEmpty() ? renderer : nullptr,
                  part,
                  uint32_t(_itemPoses.size()),
                  uint32_t(poses.size()),
                  Dot(Cross(x, y), z) < 0,
                  shader.options.blend};
    float depth = 0;
    if (shader.options.blend != Blend::Opaque)
        depth = Dot(first.Point(mesh->GetBounds().Center()) - _view.position, _view.forward);
    item.order = OrderOf(item.batch, shader, depth);
    _items.push_back(item);

    for (const Matrix4& pose : poses) _itemPoses.push_back(PoseOf(pose, bones));
}

uint32_t DrawList::AddBones(std::span<const Matrix4> bones) {
    if (bones.empty()) return 0;
    uint32_t first = uint32_t(_bonePoses.size());
    for (const Matrix4& bone : bones) _bonePoses.push_back(PoseOf(bone));
    return first + 1;
}

void DrawList::Add(const Renderer& renderer, const Material* instead) {
    if (!renderer._mesh) return;
    const std::shared_ptr<Mesh>& mesh =
        _simplifies ? SeenFrom(_view, renderer._mesh, renderer._pose, renderer._bounds) : renderer._mesh;
    auto& overrides = renderer._overrides;
    size_t parts = std::max<size_t>(mesh->subMeshes.size(), 1);
    uint32_t bones = AddBones(renderer._bones);
    for (size_t part = 0; part < parts; ++part) {
        Add(mesh, uint32_t(part), instead ? *instead : renderer.MaterialOf(part), {&renderer._pose, 1},
            part + 1 < overrides.size() ? &overrides[part + 1] : nullptr,
            overrides.empty() ? nullptr : &overrides[0], bones);
    }
}

void DrawList::Add(const Swarm& swarm) {
    if (swarm.poses.empty()) return;
    const Shader& shader = swarm.material->GetShader();
    float depth = Dot(swarm.bounds.Center() - _view.position, _view.forward);
    size_t parts = std::max<size_t>(swarm.mesh->subMeshes.size(), 1);
    for (size_t part = 0; part < parts; ++part) {
        Batch batch{.mesh = swarm.mesh.get(),
                    .material = swarm.material.get(),
                    .part = uint32_t(part),
                    .poseCount = uint32_t(swarm.poses.size()),
                    .blend = shader.options.blend};
        _items.push_back({batch, OrderOf(batch, shader, depth), swarm.poses.data()});
    }
}

void DrawList::Sort() {
    _order.clear(), _batches.clear();
    _poses = _bonePoses;
    for (const Item& item : _items) _order.emplace_back(item.order, uint32_t(_order.size()));
    std::sort(_order.begin(), _order.end());

    _poses.reserve(_bonePoses.size() + _itemPoses.size());
    for (auto [order, index] : _order) {
        const Batch& next = _items[index].batch;
        const InstancePose* first = _items[index].poses;
        if (!first) first = &_itemPoses[next.firstPose];
        bool joins = false;
        if (!_batches.empty()) {
            const Batch& last = _batches.back();
            joins = last.mesh == next.mesh && last.part == next.part && last.material == next.material &&
                    last.isMirrored == next.isMirrored && !next.slot && !next.renderer && !last.slot &&
                    !last.renderer;
        }
        if (joins) {
            _batches.back().poseCount += next.poseCount;
        } else {
            _batches.push_back(next);
            _batches.back().firstPose = uint32_t(_poses.size());
        }
        _poses.insert(_poses.end(), first, first + next.poseCount);
    }
}

void DrawList::Upload() const { UploadPoses(_poses.data(), _poses.size() * sizeof(InstancePose)); }

void DrawList::Draw(Shader::Pass pass, Which which) const {
    const MaterialValues& global = Material::Global();
    Blend blend = Blend::Opaque;
    bool isMirrored = false, isTwoSided = false, testsDepth = true;

    for (const Batch& batch : _batches) {
        if (which != AllOfThem && (batch.blend == Blend::Opaque) != (which == OpaqueOnes)) continue;
        const Shader& shader = batch.material->GetShader();
        const MaterialValues* levels[] = {batch.slot, batch.renderer, batch.material, &global};

        // The closest level that has a keyword says whether it is on.
        uint32_t keywords = batch.mesh->boneWeights.empty() ? 0 : Shader::Bones;
        for (size_t i = 0; i < shader.keywords.size(); ++i)
            for (const MaterialValues* level : levels)
                if (const auto* value = level ? level->FindOwn(shader.keywords[i]) : nullptr) {
                    keywords |= uint32_t(value->vector.x != 0 || value->texture) << i;
                    break;
                }
        shader.GetProgram(pass, keywords).Use(levels);

        if (pass == Shader::Color && batch.blend != blend) {
            blend = batch.blend;
            Toggle(GL_BLEND, blend != Blend::Opaque);
            if (which == AllOfThem) glDepthMask(blend == Blend::Opaque);
            glBlendFuncSeparate(GL_SRC_ALPHA, blend == Blend::Additive ? GL_ONE : GL_ONE_MINUS_SRC_ALPHA,
                                blend == Blend::Additive ? GL_ZERO : GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
        }
        if (batch.isMirrored != isMirrored) glFrontFace((isMirrored = batch.isMirrored) ? GL_CCW : GL_CW);
        if (shader.options.isTwoSided != isTwoSided) Toggle(GL_CULL_FACE, !(isTwoSided = !isTwoSided));
        if (shader.options.testsDepth != testsDepth) Toggle(GL_DEPTH_TEST, testsDepth = !testsDepth);
        DrawMesh(*batch.mesh, batch.part, batch.firstPose, batch.poseCount);
    }

    // Back to what every pass starts with.
    if (blend != Blend::Opaque) glDisable(GL_BLEND);
    if (which == AllOfThem) glDepthMask(GL_TRUE);
    if (isMirrored) glFrontFace(GL_CW);
    if (isTwoSided) glEnable(GL_CULL_FACE);
    if (!testsDepth) glEnable(GL_DEPTH_TEST);
}
