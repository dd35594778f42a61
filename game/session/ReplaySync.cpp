#include "game/session/ReplaySync.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Time.h"
#include "game/session/SessionState.h"

#include <algorithm>
#include <stdexcept>

bool ReplaySync::IsReplayPendingFor(const Connection& client) const {
    return _pendingReplayConnIds.Contains(client.id);
}

void ReplaySync::BeginClientReplayTracking(const std::vector<Connection*>& clients) {
    SERVER_ONLY();
    _pendingReplayConnIds.Clear();
    for (Connection* client : clients)
        if (!client->IsLocal()) _pendingReplayConnIds.Add(client->id);
}

Routine ReplaySync::WaitForAllClientsDone(float timeout) {
    for (float elapsed = 0; !_pendingReplayConnIds.Empty() && elapsed < timeout; elapsed += Time::Delta())
        co_await NextFrame{};
    if (!_pendingReplayConnIds.Empty())
        LogWarning("[ReplaySync] {} client(s) not done after {} s", _pendingReplayConnIds.Size(), timeout);
    _pendingReplayConnIds.Clear();
}

std::function<bool()> ReplaySync::BeginTransfer(Connection& client) {
    _pendingReplayConnIds.Add(client.id);
    int token = ++_nextSendToken;
    _sendTokens[client.id] = token;
    return [this, id = client.id, token] {
        const int* newest = _sendTokens.Find(id);
        return newest && *newest == token;
    };
}

void ReplaySync::EndReplayOf(const Connection& client) { _pendingReplayConnIds.Erase(client.id); }

void ReplaySync::Forget(const Connection& client) {
    _sendTokens.Erase(client.id);
    EndReplayOf(client);
}

void ReplaySync::ExpectReplay() {
    _clientReplayDone = false;
    DropPieces();
}

void ReplaySync::DropPieces() {
    _replayAssembly.clear();
    if (!_clientReplayDone) _clientReplayProgress = 0;
}

bool ReplaySync::AddPiece(int index, int total, std::span<const uint8_t> piece) {
    constexpr size_t Largest = 8 << 20;
    if (index == 0) {
        _replayAssembly.clear();
        _replayChunksReceived = 0;
    }
    if (_replayAssembly.size() + piece.size() > Largest) throw std::length_error("a replay without end");
    _replayAssembly.insert(_replayAssembly.end(), piece.begin(), piece.end());
    ++_replayChunksReceived;
    _clientReplayProgress = float(_replayChunksReceived) * 0.5f / float(std::max(total, 1));
    return _replayChunksReceived >= total;
}

Routine ReplaySync::OrLeave(Routine replay) {
    try {
        co_await replay;
    } catch (const std::exception& error) {
        LogError("[ReplaySync] the server's world could not be restored: {}", error.what());
        SessionState::Current().disconnectReasonKey = "Error_SyncFailed";
        NetworkClient::Server().Disconnect();
    }
}

void ReplaySync::EndReplay() {
    _clientReplayProgress = 1;
    _clientReplayDone = true;
}
