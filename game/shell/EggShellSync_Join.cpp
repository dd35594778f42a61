/*
 * Brings a joiner's shell, or every client's after the host has loaded another state, in line with
 * the server's. The server announces a log, takes it in the same moment and sends it in chunks.
 * The client stops its own work, replays the log on a reset shell, works off what it held back and
 * answers, which ends the transfer. Without operations only the scars are sent, and no answer is
 * awaited.
 */
#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/session/JoinTransfer.h"
#include "game/shell/EggSaveData.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/EggShellSync.h"

#include <algorithm>

void EggShellSync::ServerExpectReplay(Connection& client) {
    if (!client.IsLocal()) Send<&EggShellSync::TargetExpectReplay>(client);
}

void EggShellSync::SyncToClient(Connection& client) {
    if (!client.IsLocal()) StartRoutine(SendReplay(client, BeginTransfer(client)));
}

Routine EggShellSync::SendReplay(Ref<Connection> client, std::function<bool()> isWanted) {
    co_await Until{[&] { return !isWanted() || (_shell->IsInitialized() && !_shell->IsReplaying()); }};
    if (!isWanted()) co_return;

    // The log is from this moment. It includes whatever the client was sent before; anything sent from now on waits
    // there until the log has arrived.
    ApplyOwnHits();
    // Nothing may wait between this message and GetSaveData: a hit sent in that gap would be in
    // the log and also be held back by the client, and so be done twice.
    Send<&EggShellSync::TargetExpectReplay>(*client);
    EggShellSaveData data = _shell->GetSaveData();
    if (data.operations.empty()) {
        // TakeScars sends no answer, so the transfer ends here.
        EndReplayOf(*client);
        Send<&EggShellSync::TargetNoReplayNeeded>(*client, data.scarCells, data.scarLevels);
        co_return;
    }
    std::vector<uint8_t> bytes = EggSaveData::SerializePart(data);
    LogInfo("[EggShellSync] sending shell replay to conn {}: {} ops, {}KB, {} chunk(s)", client->id,
            data.operations.size(), bytes.size() / 1024,
            (bytes.size() + JoinTransfer::ChunkSize - 1) / JoinTransfer::ChunkSize);
    // The lambda refers to this routine's locals, which stay alive because the routine waits until
    // the sending ends.
    co_await JoinTransfer::SendChunked(std::move(bytes), JoinTransfer::ChunkSize, isWanted,
                                       [&](int index, int total, std::vector<uint8_t> chunk) {
                                           Send<&EggShellSync::TargetReplayChunk>(*client, index, total,
                                                                                  std::move(chunk));
                                       });
}

void EggShellSync::CmdShellReplayDone(Connection& sender) { EndReplayOf(sender); }

void EggShellSync::BroadcastReset() {
    SERVER_ONLY();
    // Stopped first, or the heal would go on in the shell that is reset below. RPCs of earlier
    // hits that still reach the host's client find _ownHits empty and do nothing.
    _healRoutine.Stop();
    _ownHits.clear();
    _shell->ResetToInitialState();
    EndTransfers();
    Send<&EggShellSync::RpcResetShell>();
}

// The rest of this file runs on the client.

void EggShellSync::StopReplay() {
    _clientReplayRoutine.Stop();
    _applyRoutine.Stop();
}

void EggShellSync::RpcResetShell() {
    if (IsServer()) return;
    StopReplay();
    _replayBuffer.clear();
    DropPieces();
    _shell->ResetToInitialState();
}

// Pieces in flight still need their chunks, which the log is going to peel.
void EggShellSync::TargetExpectReplay(Connection&) {
    StopReplay();
    // Of a held Hit 4, Peel 7 and a heal, only Peel 7 stays, marked as in the log, which covers
    // the others. Peels that arrive later stay unmarked and are done on the shell itself.
    std::erase_if(_replayBuffer, [](const LiveOp& op) { return op.kind != LiveOp::Peel; });
    for (LiveOp& op : _replayBuffer) op.isInLog = true;
    ExpectReplay();
}

void EggShellSync::TargetNoReplayNeeded(Connection&, std::vector<int> scarCells,
                                        std::vector<int> scarLevels) {
    StopReplay();
    _clientReplayRoutine = StartRoutine(TakeScars(std::move(scarCells), std::move(scarLevels)));
}

// The server's shell is as it was first made, except for scars.
Routine EggShellSync::TakeScars(std::vector<int> cells, std::vector<int> levels) {
    co_await Until{[&] { return _shell->IsInitialized(); }};
    _shell->ApplyScars(cells, levels);
    _shell->ResetToInitialState();
    co_await ApplyHeld();
    // Set once the queue is drained: until then ClientApply starts no routine of its own, so two
    // don't change the shell at once.
    _shell->IsReplayComplete = true;
    EndReplay();
}

void EggShellSync::TargetReplayChunk(Connection&, int chunkIndex, int totalChunks,
                                     std::vector<uint8_t> chunk) {
    if (!AddPiece(chunkIndex, totalChunks, chunk)) return;
    LogInfo("[EggShellSync] shell replay received ({} chunk(s)), applying", totalChunks);
    StopReplay();
    _clientReplayRoutine = StartRoutine(OrLeave(Replay(TakeReplay())));
}

Routine EggShellSync::Replay(std::vector<uint8_t> bytes) {
    co_await Until{[&] { return _shell->IsInitialized(); }};
    auto data = EggSaveData::DeserializePart<EggShellSaveData>(bytes);
    // Read now, because the operations are moved away below.
    size_t count = data.operations.size();
    _shell->ApplyScars(data.scarCells, data.scarLevels);
    _shell->ResetToInitialState();
    co_await _shell->ReplayOperationsAsync(std::move(data.operations),
                                           EggShellManager::LoadingScreenReplayBudgetMs,
                                           [this](float progress) { ShowApplied(progress); });
    size_t held = _replayBuffer.size();
    co_await ApplyHeld();
    // Has to follow ApplyHeld, where held peels fetch the chunks that the replay set aside for
    // them.
    if (!ResourcePickupManager::Instance()) _shell->DestroyUnclaimedPeels(); // otherwise it does
    LogInfo("[EggShellSync] shell replay applied ({} ops), {} buffered live op(s) drained, acking", count,
            held);
    _shell->IsReplayComplete = true;
    EndReplay();
    Send<&EggShellSync::CmdShellReplayDone>();
}
