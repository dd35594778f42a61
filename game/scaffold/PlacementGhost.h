// Shows players holding the toolbox where the next piece would go: the piece itself, green where it can be placed,
// and its bolts, bright where they would be attached to something. Only this peer sees it.
#pragma once

#include "engine/objects/Component.h"
#include "game/scaffold/MarkerPool.h"
#include "game/scaffold/SmartPlacer.h"

class MeshRenderer;
class Material;

class PlacementGhost : public Component {
    COMPONENT(PlacementGhost, Component);

public:
    struct Materials {
        std::shared_ptr<Material> valid, invalid, warning;
    };
    static PlacementGhost& Create(Materials materials);

    // The player's aim and the layers it can hit, followed by what mustn't be in the piece's way.
    struct Aim {
        Vector3 origin, direction;
        float range;
        uint32_t layers, overlapLayers;
    };
    void UpdatePreview(Aim aim, PieceType type, const ScaffoldGrid& grid);

    // The search's result.
    bool IsValid() const { return _isShown && _result.valid; }
    Vector3Int TargetCell() const { return _result.cell; }
    uint8_t TargetRotation() const { return _result.rotation; }
    PlacementIssue Issue() const { return _result.issue; }
    int IssueConnected() const { return _result.connected; }
    int IssueNeeded() const { return _result.needed; }

protected:
    void OnEnable() override;
    void OnDisable() override;

private:
    bool IsNearSight(const Aim& aim, const ScaffoldGrid& grid, const ScaffoldPieceData& piece) const;
    void SearchInTheAir(SmartPlacer::Search& search, const Aim& aim, float distance);
    void ReadTemplate(const ScaffoldPieceDefinition& definition);
    PlacementIssue PlaceableCheck(const ScaffoldGrid& grid, const ScaffoldPieceData& piece,
                                  uint32_t overlapLayers) const;
    void Show(const ScaffoldGrid& grid, const ScaffoldPieceData& piece);
    void UpdateBoltMarkers(const ScaffoldGrid& grid, const ScaffoldPieceData& piece);
    void Hide();

    struct OverlapBox { // for the area under the piece
        Vector3 center, halfExtents;
        Quaternion rotation;
    };
    struct BoltPose {
        Vector3 position;
        Quaternion rotation;
    };

    Materials _materials;
    Ref<MeshRenderer> _renderer;
    Ref<GameObject> _markerRoot;
    MarkerPool _markers;

    std::optional<PieceType> _lastType; // that the following belongs to
    std::vector<OverlapBox> _overlapBoxes;
    std::vector<BoltPose> _boltPoses;

    SmartPlacer::Result _result;
    bool _isShown = false;
};
