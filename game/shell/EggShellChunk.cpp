/*
 * Passes hits on to the manager while the piece is part of the shell, and animates it once it is
 * loose. Progress, capped by the resistance, sets the scale that the Swell routine moves towards,
 * and one such routine runs at a time. PrepareForPeel ends this: it stops the routine, drops the
 * manager, so that later hits do nothing, and gives the piece a mesh of its own.
 */
#include "game/shell/EggShellChunk.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/MeshCollider.h"
#include "engine/render/MeshRenderer.h"
#include "game/shell/EggShellManager.h"
#include "game/terrain/ColliderBaker.h"

COMPONENT_CLASS(EggShellChunk) { PRIVATE_FIELDS(peelOutSpeed); }

void EggShellChunk::Init(EggShellManager* manager, int chunkId, std::vector<int> cellIds, float area,
                         int splitDepth) {
    _manager = manager;
    _chunkId = chunkId;
    _cellIds = std::move(cellIds);
    _approximateArea = area;
    _splitDepth = splitDepth;
}

Vector3 EggShellChunk::WorldCenter() const {
    return _mesh ? transform.ToWorldPoint(_mesh->GetBounds().Center()) : transform.Position();
}

void EggShellChunk::SetMesh(std::shared_ptr<Mesh> mesh, bool collider) {
    _mesh = std::move(mesh);
    if (auto* renderer = gameObject.Get<MeshRenderer>()) renderer->mesh = _mesh;
    if (collider) ColliderBaker::Bake(gameObject.Get<MeshCollider>(), _mesh);
}

MeshRenderer& EggShellChunk::ShowItself(std::shared_ptr<Material> material) {
    auto* renderer = gameObject.Get<MeshRenderer>();
    if (!renderer) renderer = &gameObject.Add<MeshRenderer>();
    renderer->mesh = _mesh;
    renderer->materials = {std::move(material)};
    renderer->renderingLayers = EggShellManager::RenderingLayers;
    return *renderer;
}

void EggShellChunk::Hit(float threshold) {
    if (!_manager) return;
    if (_canBePeeled)
        _manager->PeelChunk(_chunkId);
    else
        _manager->RequestSplit(*this, threshold);
}

bool EggShellChunk::AbsorbHit(int hitsToBreak) {
    // With hitsToBreak at 3, two hits are absorbed; the third returns false and the count starts
    // again.
    bool breaks = ++_hitsAbsorbed >= hitsToBreak;
    if (breaks) _hitsAbsorbed = 0;
    return !breaks;
}

// Call it before progress counts: until then resistance and progress are both 0, and IsFullyPeeled
// is already true.
void EggShellChunk::SetPeelResistance(float resistance) {
    constexpr float MinPeelResistance = 0.25f;
    _peelResistance = Max(resistance, MinPeelResistance);
}

bool EggShellChunk::AddPeelProgress(float amount) {
    SetPeelProgress(_peelProgress + amount);
    return IsFullyPeeled();
}

void EggShellChunk::SetPeelProgress(float progress) {
    _peelProgress = Min(progress, _peelResistance);
    StartPeelOut();
}

static constexpr Vector3 PeeledScale{1.01f, 1.01f, 1.01f}; // it stands out a little

// A blow jerks the piece outward, and it sinks most of the way back, so that even a large piece visibly gives.
void EggShellChunk::StartPeelOut() {
    constexpr float Tear = 0.012f;
    // Blows during a swell add no second jerk, but the running routine reads the new progress in
    // its next frame.
    if (_peelingOut.IsRunning()) return;
    Vector3 now = transform.LocalScale();
    // Kept from the first time only, or later blows would take an already swollen scale for the
    // start.
    if (!_peelStartScale) _peelStartScale = now;
    transform.SetLocalScale(now + Vector3::One() * Tear);
    _peelingOut = StartRoutine(Swell());
}

Routine EggShellChunk::Swell() {
    for (;;) {
        co_await NextFrame{};
        Vector3 now = transform.LocalScale();
        // At half the resistance, left is 0.5 and its square 0.25, so the target is already three
        // quarters of the way to PeeledScale.
        float left = _peelResistance > 0 ? 1 - _peelProgress / _peelResistance : 0;
        Vector3 target = Lerp(PeeledScale, *_peelStartScale, left * left); // more at first
        now = Lerp(now, target, _peelOutSpeed * Time::Delta());
        // Each step covers only a share of what is left, so the last bit is jumped; otherwise the
        // routine could go on for very long.
        bool isThere = (target - now).SqrLength() < 1e-6f;
        transform.SetLocalScale(isThere ? target : now);
        if (isThere) co_return;
    }
}

void EggShellChunk::PrepareForPeel() {
    // A routine still running would overwrite the scale set next.
    _peelingOut.Stop();
    transform.SetLocalScale(PeeledScale);
    transform.SetParent(nullptr);
    _manager = nullptr;
    RecenterMesh();
}

void EggShellChunk::RecenterMesh() {
    if (!_mesh) return;
    // The mesh may be shared, so a copy is shifted, with no claim on the original's GPU data.
    auto mesh = std::make_shared<Mesh>(*_mesh);
    mesh->onGpu = nullptr;
    Vector3 centre = mesh->GetBounds().Center();
    for (Vector3& position : mesh->positions) position = position - centre;
    mesh->Changed();
    // The vertices moved by -centre and the object moves to where centre was, so the piece stays
    // in place.
    transform.SetPosition(transform.ToWorldPoint(centre));
    SetMesh(std::move(mesh));
}

void EggShellChunk::SetDetachedGeometry(std::vector<int> keys, std::vector<int> paths, float scar) {
    _detachedCellKeys = std::move(keys);
    _detachedCellPaths = std::move(paths);
    _detachedScar = scar;
}
