// The scaffold round the egg on this peer: its grid, and what is seen and heard of it. One in a scene.
//
// It changes nothing by itself. The ScaffoldSync beside it decides on the server what happens, and lets every
// peer apply the same in the same order.
//
//     ScaffoldManager.cpp          what peers apply
//     ScaffoldManager_Visuals.cpp  pieces, bolts and their sounds
//     ScaffoldManager_Debris.cpp   what is left of pieces that come down
//     ScaffoldManager_Collapse.cpp on the server: what falls when something else has fallen
#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/base/OrderedSet.h"
#include "engine/effects/ImpactMaterial.h"
#include "engine/objects/Component.h"
#include "game/scaffold/ScaffoldGrid.h"
#include "game/scaffold/ScaffoldVisual.h"

#include <deque>
#include <memory>

class ScaffoldSync;

class ScaffoldManager : public Component {
    COMPONENT(ScaffoldManager, Component);

public:
    static ScaffoldManager* Instance(); // none in scenes without one

    Vector3Int gridSize{20, 20, 20};
    float maxStabilityCap = 10;
    // Where players may build, in metres from the vertical axis through the egg; 0: no limit.
    float placementInnerRadius = 8, groundInnerRadius = 0, placementOuterRadius = 30;
    bool debugStability = false; // colours pieces from red to green

    bool IsInitialized() const { return bool(_grid); }
    const ScaffoldGrid& Grid() const { return *_grid; }
    GameObject* BoltPrefab() const { return boltPrefab.Get(); }
    const std::shared_ptr<Material>& PendingBoltMaterial() const { return pendingBoltMaterial; }

    // On every peer, as the server did it.
    int ApplyPlace(PieceType type, Vector3Int cell, uint8_t rotation); // on the server; gives the piece's id
    void ApplyPlaceWithId(int pieceId, PieceType type, Vector3Int cell, uint8_t rotation);
    void ApplyRemove(int pieceId);
    void ApplyPlaceBolt(int pieceId, int boltIndex, float initialTightness, bool playSound);
    void ApplyUnplaceBolt(int pieceId, int boltIndex, bool playSound);
    void ApplySetBolt(int pieceId, int boltIndex, float tightness, bool playSound);

    ScaffoldVisual* GetVisual(int pieceId) const;
    Vector3 GetPieceConnectionCenter(int pieceId) const; // the middle of the points where it may meet others
    OrderedSet<int> CollectNeighborPieceIds(int pieceId) const;
    int ServerTallestBuiltMetres() const; // of all that is connected and finished
    void ServerReportHeight() const;      // to the work orders

    Vector3 PlacementGatePoint(const ScaffoldPieceData& piece) const;
    bool IsWithinPlacementRadius(const ScaffoldPieceData& piece) const;
    bool IsFarAway(Vector3 place) const; // from all that one may build

    ScaffoldSaveData GetSaveData() const;
    void LoadFromSnapshot(const ScaffoldSaveData& data); // in place of all that stands

    // On the server: who stands on what. A negative piece: on none.
    void ServerSetPlayerStandingOn(uint32_t playerNetId, int pieceId);
    void ServerClearPlayer(uint32_t playerNetId) { _playersStanding.Erase(playerNetId); }

    // On the server: before a piece falls.
    std::vector<std::pair<int, int>> FindBoltsConnectedTo(int pieceId) const; // others' tight ones, by number
    void EnqueueCascadeNeighbors(int pieceId);

protected:
    void Awake() override;
    void Update() override;
    void OnDestroy() override;

private:
    static constexpr int MostIds = 1'000'000'000;
    bool MayStand(const ScaffoldPieceData& piece) const;
    void Place(ScaffoldPieceData piece);     // a new one
    void Register(ScaffoldPieceData piece);  // with its bolts
    std::vector<int> RecalculateStability(); // gives the pieces that must fall

    void SpawnVisual(const ScaffoldPieceData& piece);
    void DestroyVisual(int pieceId);
    void RefreshConnections(int pieceId);
    void RefreshConnections(const OrderedSet<int>& pieceIds);
    void PlayBoltTransitionSound(int pieceId, int boltIndex, float before, float now);
    void UpdateDebugColors();

    void PhysicsifyAndRelease(ScaffoldVisual& visual);
    void UnsupportPickups(const ScaffoldVisual& visual) const;

    void TickCascadeWave();
    void RemoveInvalidPendingPieces();
    void ServerGrantCollapse(int pieceId) const;

    // Set in the scene.
    Ref<GameObject> boltPrefab;
    std::shared_ptr<Material> pendingBoltMaterial, pendingPieceMaterial, blockedPieceMaterial;
    Sound boltTightenSound, boltFullTightenSound, boltReleaseSound, piecePlacedSound, pieceBreakSound;
    Vector2 boltTightenPitchRange{0.85f, 1.25f};
    std::string debrisLayerName = "ScaffoldDebris";
    std::shared_ptr<ImpactMaterial> pieceDebrisImpactMaterial, boltDebrisImpactMaterial;

    Ref<ScaffoldSync> _sync;
    std::unique_ptr<ScaffoldGrid> _grid;
    OrderedMap<int, Ref<ScaffoldVisual>> _visuals; // by piece
    int _debrisLayer = 0;
    bool _showsDebugColors = false;

    OrderedMap<uint32_t, int> _playersStanding; // the piece under each player
    OrderedSet<int> _cascadePending;            // to be looked at in the next wave
    std::deque<int> _falling;                   // what this wave has still to bring down
    float _cascadeTimer = 0;
    bool _validatePending = false;
};
