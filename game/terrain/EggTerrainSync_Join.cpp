#include "engine/base/Log.h"
#include "engine/data/Bytes.h"
#include "engine/data/Json.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/session/JoinTransfer.h"
#include "game/terrain/EggContents.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainSync.h"

void EggTerrainSync::ServerExpectReplay(Connection& client) {
    if (!client.IsLocal()) Send<&EggTerrainSync::TargetExpectReplay>(client);
}

void EggTerrainSync::SyncToClient(Connection& client) {
    if (!client.IsLocal()) StartRoutine(SendReplay(client, BeginTransfer(client)));
}

Routine EggTerrainSync::SendReplay(Ref<Connection> client, std::function<bool()> isWanted) {
    co_await Until{[&] { return _terrain->IsInitialized() || !isWanted(); }};
    if (!isWanted()) co_return;

    if (_depositManager)
        if (std::vector<int> indices = _depositManager->GetRemovedDepositIndices(); !indices.empty())
            Send<&EggTerrainSync::TargetSyncRemovedDeposits>(*client, std::move(indices));

    // The snapshot is of this moment. It includes everything the client was sent before; anything sent from now on
    // waits there until the snapshot has arrived.
    Send<&EggTerrainSync::TargetExpectReplay>(*client);
    struct Packed {
        bool isDone = false;
        std::optional<EggTerrainSaveData> data;
    };
    auto packed = std::make_shared<Packed>(); // the answer comes even if this routine has been stopped
    _terrain->GetSaveDataAsync([packed](EggTerrainSaveData* data) {
        packed->isDone = true;
        if (data) packed->data = std::move(*data);
    });
    co_await Until{[&] { return packed->isDone; }};
    if (!isWanted()) co_return;
    const auto& data = packed->data;
    if (!data) co_return; // the replay stays pending, so that the join doesn't appear to have worked

    if (!data->snapshot.HasContent()) {
        EndReplayOf(*client);
        Send<&EggTerrainSync::TargetNoReplayNeeded>(*client);
        co_return;
    }
    std::string json = ToJson(*data);
    co_await JoinTransfer::SendChunked({json.begin(), json.end()}, JoinTransfer::ChunkSize, isWanted,
                                       [&](int index, int total, std::vector<uint8_t> chunk) {
                                           Send<&EggTerrainSync::TargetReplayChunk>(*client, index, total,
                                                                                    std::move(chunk));
                                       });
}

void EggTerrainSync::CmdTerrainReplayDone(Connection& sender) { EndReplayOf(sender); }

void EggTerrainSync::BroadcastReset() {
    SERVER_ONLY();
    _terrain->ResetToInitialState();
    _openedPerBand = {};
    EndTransfers();
    if (_depositManager) _depositManager->ResetDepositStates();
    Send<&EggTerrainSync::RpcResetTerrain>();
}

// From here on, this runs on the client.

void EggTerrainSync::StopReplay() {
    _clientReplayRoutine.Stop();
    _applyRoutine.Stop();
    _replayBuffer.clear();
}

void EggTerrainSync::RpcResetTerrain() {
    if (IsServer()) return;
    StopReplay();
    DropPieces();
    _terrain->ResetToInitialState();
    if (_depositManager) _depositManager->ResetDepositStates();
}

void EggTerrainSync::TargetExpectReplay(Connection&) {
    StopReplay();
    ExpectReplay();
}

// What a replay waits for can be late; a second replay replaces the first.
void EggTerrainSync::StartReplay(std::vector<uint8_t> bytes) {
    _clientReplayRoutine.Stop();
    _applyRoutine.Stop();
    _clientReplayRoutine = StartRoutine(OrLeave(Replay(std::move(bytes))));
}

void EggTerrainSync::TargetNoReplayNeeded(Connection&) { StartReplay({}); }

void EggTerrainSync::TargetSyncRemovedDeposits(Connection&, std::vector<int> indices) {
    if (_depositManager) _depositManager->MarkDepositsRemoved(indices);
}

void EggTerrainSync::TargetReplayChunk(Connection&, int chunkIndex, int totalChunks,
                                       std::vector<uint8_t> chunk) {
    if (AddPiece(chunkIndex, totalChunks, chunk)) StartReplay(TakeReplay());
}

// No bytes mean that the server's egg is untouched.
Routine EggTerrainSync::Replay(std::vector<uint8_t> bytes) {
    co_await Until{[&] { return _terrain->IsInitialized(); }};
    EggTerrainSaveData data;
    if (!bytes.empty()) data = FromJson<EggTerrainSaveData>(AsText(bytes), "egg terrain");

    bool restored = false;
    co_await _terrain->RestoreSnapshotAsync(
        std::move(data.snapshot), [this](float progress) { ShowApplied(progress); }, &restored);
    if (!restored) throw std::runtime_error("the flesh doesn't fit this egg");
    co_await ApplyHeld();
    EndReplay();
    if (!bytes.empty()) Send<&EggTerrainSync::CmdTerrainReplayDone>();
}
