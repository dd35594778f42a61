// Keeps the scaffold the same on all peers. The server decides what happens to it and broadcasts what it did; every
// client does the same in the same order. Nothing is predicted: a player's own request takes effect when the server's
// answer arrives.
//
//     ScaffoldSync.cpp        requests, and how pieces and bolts change
//     ScaffoldSync_Peers.cpp  what clients apply, joiners, and loading another world
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"
#include "engine/objects/Routine.h"
#include "game/scaffold/PieceType.h"
#include "game/session/JoinSync.h"

class ScaffoldManager;
struct ScaffoldPieceData;

class ScaffoldSync : public NetworkComponent, public JoinSync {
    COMPONENT(ScaffoldSync, NetworkComponent);

public:
    // For tools, on any peer. Tightness amounts range from 0 to 1; others are refused.
    void RequestPlaceBolt(int pieceId, int boltIndex, float initialTightness);
    void RequestTightenBolt(int pieceId, int boltIndex, float amount);
    void RequestLoosenBolt(int pieceId, int boltIndex, float amount);
    void RequestRemovePendingPiece(int pieceId);

    // On the server. The builder gets the credit, and is told if the work comes down at once.
    bool ServerPlace(PieceType type, Vector3Int cell, uint8_t rotation);
    bool ServerPlacePreBuilt(PieceType type, Vector3Int cell, uint8_t rotation, Connection* builder);
    void ServerRemove(int pieceId);
    bool ServerRemovePendingPiece(int pieceId); // false if one of its bolts is already tight
    void ServerPlaceBolt(int pieceId, int boltIndex, float initialTightness, Connection* builder);
    void ServerTightenBolt(int pieceId, int boltIndex, float amount, Connection* worker);
    void ServerLoosenBolt(int pieceId, int boltIndex, float amount);
    void ServerCollapse(int pieceId); // whatever it held follows in waves

    // Shakes a fraction of all tight bolts. Some come completely loose; the others lose an amount within
    // `partialLoss`. Affects at most `maxBolts`, unless that is 0.
    struct ShakenBolts {
        int shaken = 0, loosened = 0;
    };
    ShakenBolts ServerShakeBolts(float boltFraction, float fullyLooseShare, int maxBolts,
                                 Vector2 partialLoss);

    static Event<Vector3>& ServerBoltWorked(); // the middle of a piece whose bolt was inserted or tightened

    void BroadcastRemove(int pieceId);

    // For joiners, and when the host loads another state of the world: reset, load, then all clients again.
    Step JoinStep() const override { return Scaffolding; }
    void SyncToClient(Connection& client) override;
    void BroadcastReset() override;

protected:
    void Awake() override;

private:
    void SetBolt(int pieceId, int boltIndex, float tightness, bool playSound); // on the server, for all peers
    void ReportTightened(const ScaffoldPieceData& piece, const Connection* worker);
    static void ServerTell(const Connection* worker, const char* tip);
    void RefreshFlightVolume(const ScaffoldPieceData& piece) const; // drones fly around scaffolds

    void CmdRequestPlaceBolt(Connection& sender, int pieceId, int boltIndex, float initialTightness);
    void CmdRequestTightenBolt(Connection& sender, int pieceId, int boltIndex, float amount);
    void CmdRequestLoosenBolt(Connection& sender, int pieceId, int boltIndex, float amount);
    void CmdRequestRemovePendingPiece(Connection& sender, int pieceId);
    bool CanHammer(const Connection& client, int pieceId) const;

    void RpcPlace(int pieceId, PieceType type, Vector3Int cell, uint8_t rotation);
    void RpcPlacePreBuilt(int pieceId, PieceType type, Vector3Int cell, uint8_t rotation);
    void RpcRemove(int pieceId);
    void RpcPlaceBolt(int pieceId, int boltIndex, float initialTightness);
    void RpcUnplaceBolt(int pieceId, int boltIndex);
    void RpcSetBolt(int pieceId, int boltIndex, float tightness, bool playSound);
    void RpcResetScaffold();
    void TargetLoadSnapshot(Connection& server, std::vector<uint8_t> data);

    Ref<ScaffoldManager> _manager;
};
