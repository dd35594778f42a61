// Keeps the egg's shell equal on all peers. The server decides which hits count and sends what was done, never the
// result; every client does the same in the same order. A joiner first gets the log, holds back anything that happens
// in the meantime, and applies it afterwards.
//
//     EggShellSync.cpp       hits, peels, heals
//     EggShellSync_Join.cpp  joiners, and reloaded worlds
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"
#include "engine/objects/Routine.h"
#include "game/session/ReplaySync.h"

#include <deque>
#include <optional>

class EggShellManager;
class NetworkIdentity;
class PeeledChunk;

class EggShellSync : public NetworkComponent, public ReplaySync {
    COMPONENT(EggShellSync, NetworkComponent);

public:
    // For tools, on any peer. On a client, the peeler is always its own player.
    void RequestHitChunk(int chunkId, float threshold,
                         std::optional<Vector3> place = {}); // empty: its middle
    void RequestPeelHit(int chunkId, float peelStrength, NetworkIdentity* peeler);
    void RequestPeelChunk(int chunkId, NetworkIdentity* peeler);
    static double LocalHitRequestTime(); // of the local player's last hit, unscaled; long ago without one

    // On the server.
    void ServerProcessHit(int chunkId, float threshold, Connection* hitter);
    void ServerProcessPeelHit(int chunkId, float peelStrength, NetworkIdentity* peeler);
    void ServerProcessPeel(int chunkId, NetworkIdentity* peeler);
    void ServerBlastChunk(int chunkId, float threshold);       // by no player, and without stirring the egg
    void ServerSplitChunkSilent(int chunkId, float threshold); // the same, and no shell can withstand it
    void ServerNoteSealedShell();
    bool ServerWorldBusy() const; // then nothing is accepted

    static Event<Vector3>& ServerShellMined(); // the middle of a chunk that was hit
    static Event<Vector3>& ServerShellPeeled();
    static Event<float>& ServerShellPeeledArea();
    int PeeledChunkLayer() const;

    // Heals, on the server. Without spheres the whole shell heals. Each routine ends with its heal.
    using Spheres = std::vector<Vector4>; // centres and radii in the world
    Routine ServerHealAt(std::optional<Spheres> healSpheres, int maxSplitDepth);
    Routine ServerHealOvernight(int maxSplitDepth) { return ServerHealAt({}, maxSplitDepth); }
    void ServerSoftenScars();
    Routine ServerSpendNight(); // heals or softens, as the scene has it

    // Joiners.
    Step JoinStep() const override { return Shell; }
    void ServerExpectReplay(Connection& client) override;
    void SyncToClient(Connection& client) override;

    // When the host loads another state of the world: reset, load, then send everything to all clients again.
    void BroadcastReset() override;

    // On a client: the server has peeled a chunk, which belongs to this piece.
    void ClientPeel(PeeledChunk& piece);

protected:
    void Awake() override;
    void OnServerStart() override;
    void OnServerStop() override;

private:
    // One thing that happened to the shell, as clients are told.
    struct LiveOp {
        enum Kind { Hit, PeelProgress, Peel, Heal, Soften } kind;
        int chunkId = 0;
        float amount = 0; // a hit's threshold, or progress
        Ref<PeeledChunk> piece = {};
        bool isInLog = false; // a peel that is already in the joiner's log
        int healId = 0, maxSplitDepth = 0;
        std::optional<Spheres> healSpheres = {};
        Spheres protect = {};
    };
    void SendHit(int chunkId, float threshold);
    void ApplyOwnHits();
    void ClientApply(LiveOp op);
    bool MayApply() const;
    Routine ApplyHeld();
    Routine ApplyHeal(LiveOp op);
    void ApplyPeel(const LiveOp& op);

    void CmdHitChunk(Connection& sender, int chunkId, float threshold, Vector3 place);
    void CmdPeelHit(Connection& sender, int chunkId, float peelStrength);
    void CmdPeelChunk(Connection& sender, int chunkId);
    bool CanPeel(const Connection& client,
                 int chunkId) const; // from where its player is, with what it carries
    void RpcHitChunk(int chunkId, float threshold);
    void RpcPeelProgress(int chunkId, float peelStrength);
    void RpcHeal(std::optional<Spheres> spheres, int maxSplitDepth, int healId, Spheres protect);
    void RpcSoftenScars(int healId);

    void TargetExpectReplay(Connection& server);
    void TargetNoReplayNeeded(Connection& server, std::vector<int> scarCells, std::vector<int> scarLevels);
    void TargetReplayChunk(Connection& server, int chunkIndex, int totalChunks, std::vector<uint8_t> chunk);
    void CmdShellReplayDone(Connection& sender);
    void RpcResetShell();

    Routine SendReplay(Ref<Connection> client, std::function<bool()> isWanted);
    Routine Replay(std::vector<uint8_t> bytes);
    Routine TakeScars(std::vector<int> cells, std::vector<int> levels);
    void StopReplay();

    Ref<EggShellManager> _shell;
    Ref<PeeledChunk> _peeledChunkPrefab;
    std::string _sealedShellAnnouncementId = "SealedShell";
    // No client can hit harder than tools do, or split pieces that a tool would loosen.
    float _minHitThreshold = 0.5f, _maxHitThreshold = 1, _maxPeelStrength = 1;
    bool _healShellOvernight = false; // which leaves scars, and closes the crew's way in
    int _shellHealSplitDepth = 1;     // pieces split this often grow back

    std::deque<std::pair<int, float>> _ownHits; // that the host's own client hasn't received yet
    int _healId = 0;                            // of the last heal or softening
    RoutineHandle _healRoutine;

    // On clients: waiting for their turn.
    std::deque<LiveOp> _replayBuffer;
    RoutineHandle _clientReplayRoutine, _applyRoutine;
    int _lastAppliedHealId = 0;
};
