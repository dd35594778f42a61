// The scaffolding around the egg on this peer: its grid, and its visuals and sounds. There is one in a scene.
//
// It changes nothing by itself. The ScaffoldSync on the same object decides on the server what happens, and has every
// peer apply the same changes in the same order.
//
//     ScaffoldManager.cpp           what peers apply
//     ScaffoldManager_Visuals.cpp   pieces, bolts and their sounds
//     ScaffoldManager_Debris.cpp    the remains of pieces that come down
//     ScaffoldManager_Collapse.cpp  on the server: what falls after something else has fallen
#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/base/OrderedSet.h"
#include "engine/effects/ImpactMaterial.h"
#include "engine/objects/Component.h"
#include "engine/objects/Singleton.h"
#include "game/scaffold/ScaffoldGrid.h"
#include "game/scaffold/ScaffoldVisual.h"

#include <deque>
#include <memory>

class ScaffoldSync;

class ScaffoldManager : public Component, public Singleton<ScaffoldManager> {
    COMPONENT(ScaffoldManager, Component);

public:
    Vector3Int gridSize{20, 20, 20};
    float maxStabilityCap = 10;
    // Where players can build, in metres from the vertical axis through the egg; 0: no limit.
    float placementInnerRadius = 8, groundInnerRadius = 0, placementOuterRadius = 30;
    bool debugStability = false; // colours pieces from red to green

    bool IsInitialized() const { return bool(_grid); }
    const ScaffoldGrid& Grid() const { return *_grid; }
    GameObject* BoltPrefab() const { return boltPrefab.Get(); }
    const std::shared_ptr<Material>& PendingBoltMaterial() const { return pendingBoltMaterial; }

    // On every peer, as done by the server.
    int ApplyPlace(PieceType type, Vector3Int cell, uint8_t rotation); // on the server; returns its id
    void ApplyPlaceWithId(int pieceId, PieceType type, Vector3Int cell, uint8_t rotation);
    void ApplyRemove(int pieceId);
    void ApplyPlaceBolt(int pieceId, int boltIndex, float initialTightness, bool playSound);
    void ApplyUnplaceBolt(int pieceId, int boltIndex, bool playSound);
    void ApplySetBolt(int pieceId, int boltIndex, float tightness, bool playSound);

    ScaffoldVisual* GetVisual(int pieceId) const;
    Vector3 GetPieceConnectionCenter(int pieceId) const; // the middle of the points where it can meet others
    OrderedSet<int> CollectNeighborPieceIds(int pieceId) const;
    int ServerTallestBuiltMetres() const; // of everything connected and finished
    void ServerReportHeight() const;      // to the work orders

    Vector3 PlacementGatePoint(const ScaffoldPieceData& piece) const;
    bool IsWithinPlacementRadius(const ScaffoldPieceData& piece) const;
    bool IsFarAway(Vector3 place) const; // from everywhere that players can build

    ScaffoldSaveData GetSaveData() const;
    void LoadFromSnapshot(const ScaffoldSaveData& data); // replaces all existing pieces

    // On the server: which piece each player is standing on; negative: none.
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
    void Register(ScaffoldPieceData piece);  // including its bolts
    std::vector<int> RecalculateStability(); // returns the pieces that must fall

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
    OrderedSet<int> _cascadePending;            // to be checked in the next wave
    std::deque<int> _falling;                   // what this wave still has to bring down
    float _cascadeTimer = 0;
    bool _validatePending = false;
};
