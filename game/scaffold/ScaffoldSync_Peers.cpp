/*
 * Carries scaffold changes from the server to the clients: the server-only methods send an Rpc,
 * and its handler repeats the change on the receiving peer's ScaffoldManager. The handlers leave
 * early where IsServer() holds, because the host has made the change already and would otherwise
 * make it twice. A client that needs everything at once gets the save data as one snapshot of
 * bytes.
 */
#include "engine/net/Connection.h"
#include "engine/net/NetworkServer.h"
#include "game/flight/FlightVolume.h"
#include "game/scaffold/ScaffoldManager.h"
#include "game/scaffold/ScaffoldSync.h"

void ScaffoldSync::BroadcastRemove(int pieceId) {
    SERVER_ONLY();
    Send<&ScaffoldSync::RpcRemove>(pieceId);
}

// The host's own client uses the server's scaffold.

void ScaffoldSync::RpcPlace(int pieceId, PieceType type, Vector3Int cell, uint8_t rotation) {
    if (!IsServer()) _manager->ApplyPlaceWithId(pieceId, type, cell, rotation);
}
void ScaffoldSync::RpcPlacePreBuilt(int pieceId, PieceType type, Vector3Int cell, uint8_t rotation) {
    if (IsServer()) return;
    _manager->ApplyPlaceWithId(pieceId, type, cell, rotation);
    // The bolts are not sent one by one: each client fills all slots of the definition itself, at
    // tightness 1. A type without a definition gets no bolts.
    const ScaffoldPieceDefinition* definition = _manager->Grid().GetDefinition(type);
    for (int i = 0; definition && i < definition->BoltedSlotCount(); ++i)
        _manager->ApplyPlaceBolt(pieceId, i, 1, false);
}
void ScaffoldSync::RpcRemove(int pieceId) {
    if (!IsServer()) _manager->ApplyRemove(pieceId);
}
void ScaffoldSync::RpcPlaceBolt(int pieceId, int boltIndex, float initialTightness) {
    if (!IsServer()) _manager->ApplyPlaceBolt(pieceId, boltIndex, initialTightness, true);
}
void ScaffoldSync::RpcUnplaceBolt(int pieceId, int boltIndex) {
    if (!IsServer()) _manager->ApplyUnplaceBolt(pieceId, boltIndex, true);
}
void ScaffoldSync::RpcSetBolt(int pieceId, int boltIndex, float tightness, bool playSound) {
    if (!IsServer()) _manager->ApplySetBolt(pieceId, boltIndex, tightness, playSound);
}

void ScaffoldSync::SyncToClient(Connection& client) {
    SERVER_ONLY();
    ScaffoldSaveData data = _manager->GetSaveData();
    // With no pieces nothing is sent, so this call alone does not clear a client that still has
    // some. BroadcastReset does that.
    if (!client.IsLocal() && !data.pieces.empty())
        Send<&ScaffoldSync::TargetLoadSnapshot>(client, data.ToBytes());
}
void ScaffoldSync::TargetLoadSnapshot(Connection&, std::vector<uint8_t> data) {
    _manager->LoadFromSnapshot(ScaffoldSaveData::FromBytes(data));
}

void ScaffoldSync::BroadcastReset() {
    SERVER_ONLY();
    // The server empties its own scaffold here, since RpcResetScaffold skips it.
    _manager->LoadFromSnapshot({});
    if (FlightVolume* air = FlightVolume::Instance()) air->Restart();
    Send<&ScaffoldSync::RpcResetScaffold>();
}
void ScaffoldSync::RpcResetScaffold() {
    if (!IsServer()) _manager->LoadFromSnapshot({});
}
