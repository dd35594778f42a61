// What players build scaffolds with: a box with a stock of pieces. Its holder selects one with the wheel, sees where
// it would go, and places it. A piece that nobody has worked on yet can be taken back.
//
//     Toolbox.cpp        placing and taking back
//     Toolbox_Shows.cpp  previews, displays and prompts
#pragma once

#include "game/player/items/HeldItem.h"
#include "game/scaffold/PieceType.h"
#include "game/scaffold/PlacementIssue.h"

class Material;
class Mesh;
class PlacementGhost;
class PoleSpotMarkers;
class Renderer;
class SkinnedMeshRenderer;
struct ScaffoldPieceDefinition;

class Toolbox : public HeldItem {
    COMPONENT(Toolbox, HeldItem);

public:
    static bool& DebugInfinite(); // with all boxes, building is free and immediate

    int MaxPieces() const { return maxPieces; }
    int RemainingPieces() const { return _remainingPieces; }
    bool IsEmpty() const { return _remainingPieces < 1; }
    void Refill(int amount); // on the server

    PieceType CurrentPieceType() const { return availablePieces[size_t(_selectedIndex)]; }
    bool HoldsLadder() const {
        return CurrentPieceType() == PieceType::Ladder || CurrentPieceType() == PieceType::LadderHalf;
    }
    bool HoldsFloor() const {
        return CurrentPieceType() == PieceType::FullFloor || CurrentPieceType() == PieceType::HalfFloor;
    }
    const ScaffoldPieceDefinition* CurrentDefinition() const; // null without a scaffold in the scene
    int SelectedIndex() const { return _selectedIndex; }
    int PieceCount() const { return int(availablePieces.size()); }
    void CycleSelection(int delta);

    bool UsesScroll() const override { return true; }
    void GetItemAttributes(std::vector<ItemAttribute>& attributes) const override;
    void GetInfoAttributes(std::vector<ItemAttribute>& attributes) const override;
    void GetActionPrompts(std::vector<std::string>& prompts) const override;
    void GetShopDescription(std::vector<std::string>& lines) const override;
    SaveData GetItemSaveData() const override;
    void ApplyItemSaveData(const SaveData& data) override;

    void OnPocket() override { HidePreviews(); }
    void OnDrop() override { HidePreviews(); }
    void OnUseStart() override;
    void OnSecondaryUseStart() override;
    ItemPose ComputeHold(const HoldContext& context) override;

protected:
    void Awake() override;
    void Start() override { UpdateFillDisplay(); }
    void OnDestroy() override;

private:
    void CmdPlacePiece(Connection& sender, PieceType type, Vector3Int cell, uint8_t rotation);
    void CmdCancelPiece(Connection& sender, int pieceId);
    bool BuildsAtOnce() const { return instantBuild || DebugInfinite(); }

    void UpdatePreviews(const HoldContext& context);
    void HidePreviews();
    void ExplainIssue() const;
    bool IsPlanInSight() const;
    std::string PlacementStatusText() const;
    ItemAttribute PartsMeter() const;
    void OnRemainingChanged(int before, int now);
    void UpdateFillDisplay();
    void Jingle();

    // Set in content
    std::vector<PieceType> availablePieces{PieceType::Pole}; // in the wheel's order
    int maxPieces = 20;
    float placementRange = 10;
    std::vector<std::string> placementLayers,
        overlapLayers; // what can be aimed at; what mustn't be in the way
    std::shared_ptr<Material> ghostValidMaterial, ghostInvalidMaterial, ghostWarningMaterial,
        poleSpotMaterial;
    std::shared_ptr<Mesh> poleSpotMesh;
    float poleSpotRadius = 8;
    Ref<Renderer> fillRenderer;
    Ref<SkinnedMeshRenderer> jingleMesh;
    float jingleDuration = 0.5f, jinglePeak = 100;
    Sound jingleSound, deniedSound;
    Color issueColor{1, 0.42f, 0.36f}, warningColor{1, 0.82f, 0.3f}, validColor{0.48f, 1, 0.5f},
        idleColor{0.6f, 0.6f, 0.6f};
    bool instantBuild = false;

    Sync<int> _remainingPieces{this, 0, &Toolbox::OnRemainingChanged};
    int _selectedIndex = 0; // separate on each peer
    Ref<PlacementGhost> _ghost;
    Ref<PoleSpotMarkers> _poleSpots;
    Vector3 _lastAimOrigin, _lastAimDirection;
};
