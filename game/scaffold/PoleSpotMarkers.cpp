#include "game/scaffold/PoleSpotMarkers.h"

#include "engine/objects/GameObject.h"
#include "engine/render/MeshRenderer.h"
#include "game/scaffold/PlacementValidator.h"
#include "game/scaffold/ScaffoldManager.h"
#include "game/services/TimelapseRender.h"

COMPONENT_CLASS(PoleSpotMarkers) {}

PoleSpotMarkers& PoleSpotMarkers::Create(std::shared_ptr<Material> material, std::shared_ptr<Mesh> mesh) {
    auto& markers = GameObject::Create("ScaffoldPoleSpotMarkers").Add<PoleSpotMarkers>();
    markers._material = std::move(material);
    markers._mesh = std::move(mesh);
    return markers;
}

// Pictures for other eyes don't show them.
void PoleSpotMarkers::OnEnable() {
    auto hide = [this](bool hidden) {
        for (size_t i = 0; i < _markers.Count(); ++i) _markers[i].forcedOff = hidden;
    };
    TimelapseRender::Begun().Add(this, [hide](Camera&) { hide(true); });
    TimelapseRender::Ended().Add(this, [hide] { hide(false); });
}
void PoleSpotMarkers::OnDisable() {
    TimelapseRender::Begun().Remove(this);
    TimelapseRender::Ended().Remove(this);
}

void PoleSpotMarkers::Refresh(const ScaffoldManager& manager, Vector3 viewer, float radius) {
    const ScaffoldGrid& grid = manager.Grid();
    if (_builtCount != grid.pieces.Size() || _builtNextId != grid.nextPieceId) Rebuild(manager);
    for (size_t i = 0; i < _markers.Count(); ++i) {
        Vector3 way = _markers[i].transform.Position() - viewer;
        _markers[i].gameObject.SetActive(Vector2{way.x, way.z}.Length() <= radius);
    }
}

void PoleSpotMarkers::Rebuild(const ScaffoldManager& manager) {
    const ScaffoldGrid& grid = manager.Grid();
    _builtCount = grid.pieces.Size();
    _builtNextId = grid.nextPieceId;
    std::vector<Vector3> spots;
    for (int x = 0; x < grid.gridSize.x; ++x)
        for (int z = 0; z < grid.gridSize.z; ++z) {
            ScaffoldPieceData pole{.gridCell = {x, 0, z}};
            if (!grid.cells.Contains(pole.gridCell) && manager.IsWithinPlacementRadius(pole) &&
                PlacementValidator::Validate(grid, pole.type, pole.gridCell, 0))
                spots.push_back(grid.AnchorOf(pole));
        }
    _markers.Show(spots.size(), "PoleSpot", transform, _mesh);
    for (size_t i = 0; i < spots.size(); ++i) {
        _markers[i].transform.SetPosition(spots[i]);
        _markers[i].materials = {_material};
    }
}
