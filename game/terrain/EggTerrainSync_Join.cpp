#include "engine/base/Log.h"
#include "engine/data/Bytes.h"
#include "engine/data/Json.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/session/JoinTransfer.h"
#include "game/terrain/EggTerrain.h"
#include "game/terrain/EggTerrainSync.h"

#include <algorithm>

void EggTerrainSync::ServerExpectReplay(Connection& client) {
    if (!client.IsLocal()) Send<&EggTerrainSync::TargetExpectReplay>(client);
}

bool EggTerrainSync::IsReplayPendingFor(const Connection& client) const {
    return _pendingReplayConnIds.Contains(client.id);
}

void EggTerrainSync::SyncToClient(Connection& client) {
    if (client.IsLocal()) return;
    _pendingReplayConnIds.Add(client.id);
    _sendTokens[client.id] = ++_nextSendToken;
    StartRoutine(SendReplay(client, _nextSendToken));
}

// A newer transfer to the same client, or a reset, ends this one.
Routine EggTerrainSync::SendReplay(Ref<Connection> client, int token) {
    auto isWanted = [&] {
        const int* current = client ? _sendTokens.Find(client->id) : nullptr;
        return current && *current == token;
    };
    co_await Until{[&] { return _terrain->IsInitialized() || !isWanted(); }};
    if (!isWanted()) co_return;

    if (_depositManager)
        if (std::vector<int> indices = _depositManager->GetRemovedDepositIndices(); !indices.empty())
            Send<&EggTerrainSync::TargetSyncRemovedDeposits>(*client, std::move(indices));

    // The snapshot is of this moment. What the client was sent before is in it; what comes from now on waits
    // there until the snapshot has arrived.
    Send<&EggTerrainSync::TargetExpectReplay>(*client);
    std::optional<EggTerrainSaveData> data;
    bool answered = false;
    _terrain->GetSaveDataAsync([&](EggTerrainSaveData* packed) {
        answered = true;
        if (packed) data = std::move(*packed);
    });
    co_await Until{[&] { return answered; }};
    if (!isWanted()) co_return;
    if (!data) co_return; // the replay stays pending: the join must not look as if it had worked

    if (!data->snapshot.HasContent()) {
        _pendingReplayConnIds.Erase(client->id);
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

void EggTerrainSync::CmdTerrainReplayDone(Connection& sender) { _pendingReplayConnIds.Erase(sender.id); }

void EggTerrainSync::BeginClientReplayTracking(const std::vector<Connection*>& clients) {
    SERVER_ONLY();
    _pendingReplayConnIds.Clear();
    for (Connection* client : clients)
        if (!client->IsLocal()) _pendingReplayConnIds.Add(client->id);
}

Routine EggTerrainSync::WaitForAllClientsDone(float timeout) {
    for (float elapsed = 0; !_pendingReplayConnIds.Empty() && elapsed < timeout; elapsed += Time::Delta())
        co_await NextFrame{};
    if (!_pendingReplayConnIds.Empty())
        LogWarning("[EggTerrainSync] WaitForAllClientsDone timed out with {} pending client(s)",
                   _pendingReplayConnIds.Size());
    _pendingReplayConnIds.Clear();
}

void EggTerrainSync::BroadcastReset() {
    SERVER_ONLY();
    _terrain->ResetToInitialState();
    _sendTokens.Clear();
    if (_depositManager) _depositManager->ResetDepositStates();
    Send<&EggTerrainSync::RpcResetTerrain>();
}

// From here on this runs on the client.

void EggTerrainSync::StopReplay() {
    _clientReplayRoutine.Stop();
    _applyRoutine.Stop();
    _replayBuffer.clear();
    _replayAssembly.clear();
    _replayChunksReceived = _replayChunksTotal = 0;
}

void EggTerrainSync::RpcResetTerrain() {
    if (IsServer()) return;
    StopReplay();
    if (!_clientReplayDone) _clientReplayProgress = 0;
    _terrain->ResetToInitialState();
}

void EggTerrainSync::TargetExpectReplay(Connection&) {
    StopReplay();
    _clientReplayDone = false;
    _clientReplayProgress = 0;
}

void EggTerrainSync::TargetNoReplayNeeded(Connection&) { _clientReplayRoutine = StartRoutine(Replay({})); }

void EggTerrainSync::TargetSyncRemovedDeposits(Connection&, std::vector<int> indices) {
    if (_depositManager) _depositManager->MarkDepositsRemoved(indices);
}

void EggTerrainSync::TargetReplayChunk(Connection&, int chunkIndex, int totalChunks,
                                       std::vector<uint8_t> chunk) {
    if (chunkIndex == 0) {
        _replayAssembly.clear();
        _replayChunksReceived = 0;
        _replayChunksTotal = totalChunks;
    }
    _replayAssembly.insert(_replayAssembly.end(), chunk.begin(), chunk.end());
    ++_replayChunksReceived;
    _clientReplayProgress = float(_replayChunksReceived) * 0.5f / float(std::max(_replayChunksTotal, 1));
    if (_replayChunksReceived >= _replayChunksTotal)
        _clientReplayRoutine = StartRoutine(Replay(std::move(_replayAssembly)));
}

// Without bytes the server's egg is as it was made.
Routine EggTerrainSync::Replay(std::vector<uint8_t> bytes) {
    co_await Until{[&] { return _terrain->IsInitialized(); }};
    EggTerrainSaveData data;
    if (!bytes.empty()) data = FromJson<EggTerrainSaveData>(AsText(bytes), "egg terrain");

    bool restored = false;
    co_await _terrain->RestoreSnapshotAsync(
        std::move(data.snapshot),
        [this](float progress) { _clientReplayProgress = 0.5f + 0.5f * Clamp01(progress); }, &restored);
    if (!restored) {
        LogError("[EggTerrainSync] the server's egg could not be restored");
        co_return; // not done: nobody shall dig in another egg than the others
    }
    co_await ApplyHeld();
    _clientReplayProgress = 1;
    _clientReplayDone = true;
    if (!bytes.empty()) Send<&EggTerrainSync::CmdTerrainReplayDone>();
}
