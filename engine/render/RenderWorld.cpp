#include "engine/render/RenderWorld.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/render/Camera.h"
#include "engine/render/CoveredThings.h"
#include "engine/render/DrawList.h"
#include "engine/render/Graphics.h"
#include "engine/render/Shader.h"

#include <algorithm>

namespace {
PeerLocal<RenderWorld> s_world;

// Spreads a number's bits, so that sums of several such numbers show which they were.
uint64_t Mix(uint64_t x) {
    x = (x ^ x >> 30) * 0xbf58476d1ce4e5b9;
    x = (x ^ x >> 27) * 0x94d049bb133111eb;
    return x ^ x >> 31;
}

bool IsTurnedAway(const Renderer& renderer, const View& view) {
    bool isPerspective = view.projection.columns[3].w == 0;
    if (renderer.fronts.empty() || !isPerspective) return false;
    Vector3 eye = renderer.transform.ToLocalPoint(view.position);
    return std::none_of(renderer.fronts.begin(), renderer.fronts.end(),
                        [&](const Plane& front) { return front.Height(eye) > 0; });
}
}

void DrawInstances(Instances instances) {
    if (instances.mesh && instances.material) s_world->instances.push_back(std::move(instances));
}

void Swarm::Show() { s_world->swarms.push_back(this); }
void Swarm::Hide() { std::erase(s_world->swarms, this); }

RenderWorld& RenderWorld::Current() { return *s_world; }

Bounds Turn(const Bounds& box, const Matrix4& pose) {
    Vector3 center = pose.Point(box.Center()), half = box.Extents();
    Vector3 x = pose.columns[0].Xyz() * half.x, y = pose.columns[1].Xyz() * half.y,
            z = pose.columns[2].Xyz() * half.z;
    Vector3 reach(std::abs(x.x) + std::abs(y.x) + std::abs(z.x),
                  std::abs(x.y) + std::abs(y.y) + std::abs(z.y),
                  std::abs(x.z) + std::abs(y.z) + std::abs(z.z));
    return {center - reach, center + reach};
}

void RenderWorld::Refresh() {
    for (Renderer* renderer : renderers) renderer->Refresh();
    if (Graphics::IsOpen())
        for (Swarm* swarm : swarms) swarm->refresh();
}

bool RenderWorld::Sees(const View& view, uint32_t layers, uint32_t renderingLayers, const Renderer& renderer,
                       const Bounds& bounds) {
    return !renderer.forcedOff && renderer.renderingLayers & renderingLayers &&
           layers >> renderer.gameObject.Layer() & 1 && view.Sees(bounds) && !view.IsTiny(bounds) &&
           !IsTurnedAway(renderer, view);
}

void RenderWorld::NoteGlance(const Camera& camera) {
    int64_t frame = Time::FrameNumber();
    std::erase_if(_glances, [&](const Glance& glance) { return glance.frame < frame; });
    _glances.push_back({camera.GetView(), camera.layers, camera.renderingLayers, frame});
}

bool RenderWorld::WasGlancedAt(const Renderer& renderer) const {
    if (_glances.empty() || _glances[0].frame < Time::FrameNumber() - 1 || !renderer.IsActive()) return false;
    Bounds bounds = renderer.WorldBounds();
    return std::any_of(_glances.begin(), _glances.end(), [&](const Glance& glance) {
        return Sees(glance.view, glance.layers, glance.renderingLayers, renderer, bounds);
    });
}

Bounds RenderWorld::Reach(const Renderer& renderer) {
    float margin = 0.02f; // for things within a surface
    size_t parts = renderer._mesh ? std::max<size_t>(renderer._mesh->subMeshes.size(), 1) : 0;
    for (size_t part = 0; part < parts; ++part) {
        const ShaderOptions& options = renderer.MaterialOf(part).GetShader().options;
        if (options.vertexCode[0]) margin = Max(margin, 0.3f); // it can breathe
        if (!options.testsDepth) margin = 1e6f;                // visible through everything
    }
    Bounds box = renderer._bounds;
    box.Expand(margin);
    return box;
}

void RenderWorld::Collect(const View& view, uint32_t layers, uint32_t renderingLayers, const Camera* camera,
                          DrawList& list, CoveredThings* covered) {
    constexpr size_t Turns = 8; // pictures until each thing has been tested
    int64_t frame = Time::FrameNumber();
    for (size_t i = 0; i < renderers.size(); ++i) {
        Renderer& renderer = *renderers[i];
        if (!Sees(view, layers, renderingLayers, renderer, renderer._bounds)) continue;
        renderer._seenInFrame = frame;
        bool& isCovered = memories[i].isCovered;
        if (covered && (isCovered || (i + size_t(frame)) % Turns == 0))
            covered->Test(renderer, Reach(renderer), isCovered);
        if (!covered || !isCovered) list.Add(renderer);
    }
    for (const Swarm* swarm : swarms)
        if ((swarm->renderingLayers & renderingLayers) && (layers >> swarm->layer & 1) &&
            view.Sees(swarm->bounds))
            list.Add(*swarm);
    for (const Instances& group : instances)
        if ((!group.camera || group.camera == camera) && (layers >> group.layer & 1) &&
            view.Sees(group.bounds))
            list.Add(group.mesh, group.part, *group.material, group.poses, nullptr, &group.values);
}

RenderWorld::Casters RenderWorld::FindCasters(int64_t frame, bool movedSince) const {
    Casters casters;
    for (size_t i = 0; i < renderers.size(); ++i) {
        const Renderer& renderer = *renderers[i];
        if ((memories[i].lastChange >= frame) != movedSince) continue;
        if (renderer.castShadows && !renderer.forcedOff && renderer._mesh)
            casters._renderers.push_back(&renderer);
    }
    for (const Instances& group : instances)
        if (group.castShadows && movedSince) casters._instances.push_back(&group);
    return casters;
}

uint64_t RenderWorld::Casters::Changes(const View& view) const {
    uint64_t sum = 0;
    for (const Renderer* renderer : _renderers)
        if (view.Sees(renderer->_bounds))
            sum += Mix(uint64_t(uint32_t(renderer->InstanceId())) << 32 | renderer->_change);
    for (const Instances* group : _instances)
        if (view.Sees(group->bounds)) sum += uint64_t(Time::FrameNumber()) + 1; // they can move every frame
    return sum;
}

void RenderWorld::Casters::Collect(const View& view, DrawList& list) const {
    for (const Renderer* renderer : _renderers)
        if (view.Sees(renderer->_bounds)) list.Add(*renderer);
    for (const Instances* group : _instances)
        if (view.Sees(group->bounds))
            list.Add(group->mesh, group->part, *group->material, group->poses, nullptr, &group->values);
}
