/*
 * Brings the tunnel's earth to joining clients, into saves and back out of them. A joiner's
 * request waits in _awaitSnapshot until SendSnapshots may answer it; the density then travels
 * compressed and in parts, which ReceiveSnapshotPart collects in _rx and applies as a whole.
 * Saving copies the same bytes first and packs them later. Loading restores the server's field,
 * then sends all clients the new density or a reset.
 */
#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/save/SaveManager.h"
#include "game/save/SavedObjects.h"
#include "game/terrain/TerrainDeltaCodec.h"
#include "game/tunnel/TunnelTerrain.h"

#include <algorithm>

// A joiner has built the untouched tunnel, and asks for the changes. The answer is a snapshot of one moment: it
// includes earlier digs, and later ones follow it.
void TunnelTerrain::OnClientStart() {
    if (!IsServer()) Send<&TunnelTerrain::CmdRequestSnapshot>();
}

void TunnelTerrain::CmdRequestSnapshot(Connection& sender) {
    // An untouched tunnel needs no answer, since the joiner has built the same one. Asking again
    // while waiting doesn't add a second entry.
    if (_built && _modified && std::ranges::find(_awaitSnapshot, &sender) == _awaitSnapshot.end())
        _awaitSnapshot.push_back(sender);
}

// Clients that have recently had several get theirs later.
void TunnelTerrain::SendSnapshots() {
    // Returning true takes the client off the list: after sending, or if it has gone. The density
    // is read at the moment of sending, so it includes digs made during the wait, and it replaces
    // the client's whole field, so none of them counts twice.
    std::erase_if(_awaitSnapshot, [&](const Ref<Connection>& client) {
        if (client && !_snapshots.Take(*client)) return false;
        if (client) SendSnapshot(client.Get());
        return true;
    });
}

// Sends to one client, or to all of them if target is null.
void TunnelTerrain::SendSnapshot(Connection* target) {
    constexpr size_t SnapshotChunkBytes = 16384;
    SERVER_ONLY();
    std::vector<uint8_t> bytes = TerrainDeltaCodec::Compress(DensityBytes());
    // Rounds up: 40000 bytes make 3 parts, of 16384, 16384 and 7232. Even an empty result is sent
    // as one part, so that the receiver gets a last part to finish on.
    int count = std::max(int((bytes.size() + SnapshotChunkBytes - 1) / SnapshotChunkBytes), 1);
    ++_txTransfer;
    for (int i = 0; i < count; ++i) {
        auto first = bytes.begin() + ptrdiff_t(size_t(i) * SnapshotChunkBytes);
        std::vector<uint8_t> part(first, i + 1 < count ? first + SnapshotChunkBytes : bytes.end());
        if (target)
            Send<&TunnelTerrain::TargetSnapshotPart>(*target, _txTransfer, i, count, std::move(part));
        else
            Send<&TunnelTerrain::RpcSnapshotPart>(_txTransfer, i, count, std::move(part));
    }
}

void TunnelTerrain::TargetSnapshotPart(Connection&, int transfer, int index, int count,
                                       std::vector<uint8_t> part) {
    ReceiveSnapshotPart(transfer, index, count, part);
}

void TunnelTerrain::RpcSnapshotPart(int transfer, int index, int count, std::vector<uint8_t> part) {
    if (!IsServer()) ReceiveSnapshotPart(transfer, index, count, part);
}

// Parts are appended as they arrive, so they have to come in order. Part 0 drops whatever was left
// of an unfinished transfer, and parts with another transfer's number are ignored.
void TunnelTerrain::ReceiveSnapshotPart(int transfer, int index, int count, std::span<const uint8_t> part) {
    if (!_built) return;
    if (index == 0) {
        _rx.clear();
        _rxTransfer = transfer;
    }
    size_t largest = 2 * _field.density.size(); // packed, it is smaller than the field
    if (transfer != _rxTransfer || _rx.size() + part.size() > largest) return;
    _rx.insert(_rx.end(), part.begin(), part.end());
    if (count > 1 && index < count - 1) return;
    // Closes the transfer, so that a repeated part isn't added to the emptied buffer. If the bytes
    // can't be unpacked, the field stays as it was.
    _rxTransfer = -1;
    if (auto raw = TerrainDeltaCodec::Decompress(std::exchange(_rx, {}), int64_t(_field.density.size())))
        ApplyDensityBytes(*raw);
}

void TunnelTerrain::RpcResetToVirgin() {
    if (!IsServer() && _built) ResetToVirgin();
}

// A view of the live field, not a copy: it changes with the next dig.
std::span<const uint8_t> TunnelTerrain::DensityBytes() const {
    return {reinterpret_cast<const uint8_t*>(_field.density.data()), _field.density.size()};
}

// The bytes must not outnumber the field's samples, as the copy doesn't check. Both callers have
// the codec unpack to the field's size first.
void TunnelTerrain::ApplyDensityBytes(std::span<const uint8_t> raw) {
    std::copy(raw.begin(), raw.end(), _field.density.begin());
    _modified = true;
    MarkAllDirty();
}

void TunnelTerrain::ResetToVirgin() {
    BuildVirgin();
    _pendingVolume = {};
    MarkAllDirty();
}

// Works in two steps. The call copies everything it needs from the tunnels, and the returned
// function does the packing on those copies alone, so it can run later while digging goes on.
std::function<AllTunnelsSaveData()> TunnelTerrain::CaptureSaveData() {
    AllTunnelsSaveData data;
    std::vector<Bytes> densities; // empty where nobody has dug
    for (TunnelTerrain* tunnel : SavedObjects<TunnelTerrain>()) {
        std::vector<int> removed = tunnel->_deposits.GetRemovedDepositIndices();
        if (!tunnel->_built || tunnel->_saveId.empty() || (!tunnel->_modified && removed.empty())) continue;
        std::span<const uint8_t> bytes = tunnel->DensityBytes();
        // Both lists grow together, because the packing step matches them by index. A tunnel that
        // lost deposits but has untouched earth gets an empty entry.
        densities.push_back(tunnel->_modified ? Bytes(bytes.begin(), bytes.end()) : Bytes());
        data.tunnels.push_back({tunnel->_saveId, "", std::move(removed)});
    }
    return [data = std::move(data), densities = std::move(densities)]() mutable {
        for (size_t i = 0; i < densities.size(); ++i)
            data.tunnels[i].density = TerrainDeltaCodec::Pack(densities[i]);
        return data;
    };
}

void TunnelTerrain::ApplySaveData(const AllTunnelsSaveData& data) {
    if (!NetworkServer::IsActive()) return LogWarning("[TunnelTerrain] ApplySaveData with no server running");
    for (TunnelTerrain* tunnel : GameObject::FindAll<TunnelTerrain>()) {
        if (!tunnel->_built) continue;
        // Searches from the back, so the last of several entries with the same id wins. A tunnel
        // without an entry is restored from null.
        auto saved = std::find_if(data.tunnels.rbegin(), data.tunnels.rend(),
                                  [&](auto& entry) { return entry.tunnelId == tunnel->_saveId; });
        tunnel->ServerRestore(saved != data.tunnels.rend() ? &*saved : nullptr);
    }
}

// Without saved data that fits, the tunnel is full of earth again.
void TunnelTerrain::ServerRestore(const TunnelSaveData* saved) {
    SERVER_ONLY();
    std::optional<Bytes> raw;
    if (saved && !saved->density.empty()) {
        raw = TerrainDeltaCodec::UnpackBytes(saved->density, int64_t(_field.density.size()));
        if (!raw)
            SaveManager::ReportLoss(
                fmt::format("[TunnelTerrain] '{}': saved tunnel doesn't fit this grid", gameObject.name));
    }
    if (raw) {
        ApplyDensityBytes(*raw);
        // Clients get the whole density, because what they had before the load doesn't matter any
        // more.
        SendSnapshot(nullptr);
    } else if (_modified) {
        ResetToVirgin();
        Send<&TunnelTerrain::RpcResetToVirgin>();
    }
    // Earth dug before the load must not turn into pickups after it. The deposits come last, since
    // their check has to see the restored field and the saved removals. Those removals count even
    // if the density didn't fit.
    _pendingVolume = {};
    _deposits.ResetDepositStates();
    if (saved) _deposits.MarkDepositsRemoved(saved->removedDeposits);
    _deposits.CheckAllDeposits();
}
