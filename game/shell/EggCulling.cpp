#include "game/shell/EggCulling.h"

#include "engine/objects/GameObject.h"
#include "engine/render/Camera.h"
#include "game/shell/EggShellManager.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainChunk.h"

#include <algorithm>

COMPONENT_CLASS(EggCulling) {
    FIELDS(terrain, shell);
    PRIVATE_FIELDS(camera, backfaceThreshold, insideEnter, insideExit, terrainShadows);
    type.order = 8000; // after the camera has moved
}

void EggCulling::LateUpdate() {
    Camera* camera = _camera ? _camera.Get() : Camera::Main();
    if (!camera || !terrain || !terrain->IsInitialized() || !terrain->EggMesh()) return;
    if (!std::exchange(_started, true)) {
        terrain->DrawChunksApart();
        for (auto& chunk : terrain->Chunks()) chunk->SetCastShadows(_terrainShadows);
    }
    camera->renderingLayers &= ~EggTerrainChunk::UnseenLayer;
    Vector3 eye = transform.ToLocalPoint(camera->transform.Position());
    _cameraInside = IsInside(eye);
    FindOpenings();
    constexpr float OpeningRadius = 0.5f;
    _toOpenings.clear();
    for (Vector3 opening : _openings) {
        Vector3 way = opening - eye;
        float distance = Max(way.Length(), OpeningRadius), sine = OpeningRadius / distance;
        _toOpenings.push_back({way.Normalized(), Sqrt(1 - sine * sine), sine});
    }
    for (auto& chunk : terrain->Chunks()) chunk->SetSeen(_cameraInside || IsSeen(*chunk, eye));
}

void EggCulling::OnDisable() {
    if (terrain)
        for (auto& chunk : terrain->Chunks()) chunk->SetSeen(true);
}

bool EggCulling::IsInside(Vector3 eye) const {
    const EggMeshGenerator& egg = *terrain->EggMesh();
    float surface = egg.GetOuterPoint(egg.SphereDirOf(eye)).Length();
    return eye.Length() <= surface * (_cameraInside ? Max(_insideEnter, _insideExit) : _insideEnter);
}

void EggCulling::FindOpenings() {
    if (!shell || _openingsVersion == shell->OpeningsVersion()) return;
    _openingsVersion = shell->OpeningsVersion();
    std::vector<Vector3> directions;
    // A divided cell counts as open, so these cover all that were cut from them, of which there can be 100,000.
    shell->CollectOpeningDirections(directions, shell->Grid().BaseCellCount());
    _openings.clear();
    for (Vector3 direction : directions) _openings.push_back(terrain->EggMesh()->GetOuterPoint(direction));
}

// Through an opening, the eye sees what is in the same direction. A deep hole shows the inside of the far side.
bool EggCulling::IsSeen(const EggTerrainChunk& chunk, Vector3 eye) const {
    const bool turnsAway = Dot(chunk.centre.Normalized(), eye.Normalized()) <= _backfaceThreshold;
    if (turnsAway && !chunk.modified) return false;
    if (!shell || !shell->IsActive()) return true;
    Vector3 way = chunk.centre - eye;
    float distance = way.Length(), radius = chunk.size.Length() / 2;
    if (distance <= radius) return true;
    float sine = radius / distance, cosine = Sqrt(1 - sine * sine);
    return std::any_of(_toOpenings.begin(), _toOpenings.end(), [&](const ToOpening& opening) {
        return Dot(opening.way, way) >= (cosine * opening.cosine - sine * opening.sine) * distance;
    });
}
