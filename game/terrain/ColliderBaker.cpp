#include "game/terrain/ColliderBaker.h"

#include "engine/base/OrderedMap.h"
#include "engine/geometry/Mesh.h"
#include "engine/jobs/Workers.h"
#include "engine/objects/FrameOrder.h"
#include "engine/objects/Object.h"
#include "engine/objects/Peer.h"
#include "engine/physics/MeshCollider.h"
#include "engine/physics/shapes/MeshShape.h"

namespace {

struct Baking {
    struct Pending {
        std::shared_ptr<Mesh> mesh, expected; // expected: what the collider had at the time of the request
    };
    OrderedMap<Ref<MeshCollider>, Pending> pending;
    std::vector<std::shared_ptr<const MeshShape>> cooked; // held until physics has taken them
    int lastCount = 0;

    void Flush();
};
PeerLocal<Baking> s_baking;

// Runs before the engine's own step, which installs what is assigned here.
FrameHook s_fixed(
    FrameStep::InstallColliders, "ColliderBaker", [] { s_baking->Flush(); }, -1);
FrameHook s_late(
    FrameStep::LateColliders, "ColliderBaker", [] { s_baking->Flush(); }, -1);

void Baking::Flush() {
    lastCount = 0;
    cooked.clear();
    if (pending.Empty()) return;

    std::vector<std::pair<MeshCollider*, std::shared_ptr<Mesh>>> ready;
    for (auto& [collider, request] : pending)
        if (collider && collider->GetMesh() == request.expected)
            ready.emplace_back(collider.Get(), request.mesh);
    pending.Clear();

    cooked.resize(ready.size());
    ParallelFor(int(ready.size()), [&](int i) {
        auto& [collider, mesh] = ready[size_t(i)];
        cooked[size_t(i)] = MeshShape::Cook(mesh, collider->IsConvex());
    });
    for (auto& [collider, mesh] : ready) {
        collider->SetMesh(nullptr); // so that a mesh it already has counts as new
        collider->SetMesh(mesh);
    }
    lastCount = int(ready.size());
}
}

void ColliderBaker::Bake(MeshCollider* collider, std::shared_ptr<Mesh> mesh) {
    if (!collider) return;
    if (!mesh || mesh->positions.empty()) {
        s_baking->pending.Erase(collider);
        collider->SetMesh(nullptr);
        return;
    }
    s_baking->pending[collider] = {std::move(mesh), collider->GetMesh()};
}

int ColliderBaker::LastFlushCount() { return s_baking->lastCount; }
