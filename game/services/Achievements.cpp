/*
 * Turns what players have earned on the server into messages to their own connections. The
 * overloads that take a steamId look the connection up and pass it on, null included, so the
 * checks sit in the overloads that take a connection. Grants and batched amounts leave a trace in
 * s_given under the person's id, so that it still applies when the same person comes back on
 * another connection.
 */
#include "game/services/Achievements.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/player/PlayerController.h"
#include "game/session/SessionMessages.h"

#include <map>
#include <set>

namespace {

using Key = std::pair<uint64_t, std::string>; // a person's id, and an achievement or a stat

struct Given {
    std::set<Key> sent;
    std::map<Key, float> carry; // batched amounts that don't make a whole number yet
};
PeerLocal<Given> s_given;

// NaN fails the last comparison too, so it can't get into a carry and stay there.
bool MayCount(const Connection* connection, float amount) {
    return NetworkServer::IsActive() && connection && connection->Player() && amount > 0;
}
}

Connection* Achievements::FindConnection(uint64_t steamId) {
    // An id of 0 stands for one that isn't known yet. Searching for it would find the first player
    // who has none.
    if (steamId == 0 || !NetworkServer::IsActive()) return nullptr;
    for (Connection* connection : NetworkServer::Connections())
        if (const PlayerController* player = PlayerController::Of(connection);
            player && player->steamId == steamId)
            return connection;
    return nullptr;
}

void Achievements::ServerGrant(Connection* connection, std::string_view id) {
    if (!NetworkServer::IsActive() || !connection) return;
    const PlayerController* player = PlayerController::Of(connection);
    const char* missing = !connection->Player()   ? "no player object"
                          : !player               ? "no PlayerController"
                          : player->steamId == 0u ? "steamId not known yet"
                                                  : nullptr;
    // Returns before anything is noted in `sent`, so the same grant can still succeed once the
    // player is complete.
    if (missing)
        return LogError("[Achievements] '{}' not sent to connection {}: {}", id, connection->id, missing);
    // The insertion fails if this person already has this id, and then nothing is sent.
    if (!s_given->sent.insert({player->steamId, std::string(id)}).second) return;
    connection->Send(AchievementMessage{std::string(id)});
}

void Achievements::ServerGrant(uint64_t steamId, std::string_view id) {
    ServerGrant(FindConnection(steamId), id);
}

void Achievements::ServerGrantCrew(std::string_view id) {
    if (!NetworkServer::IsActive()) return;
    // Loops over a copy, so that a connection lost or added during sending can't invalidate the
    // loop.
    for (Connection* connection : std::vector(NetworkServer::Connections())) {
        // Without this test, ServerGrant would log an error about the missing player object.
        bool isEmptySeat = connection->IsLocal() && !connection->Player(); // nobody plays on the host itself
        if (!isEmptySeat) ServerGrant(connection, id);
    }
}

void Achievements::ServerAddStat(Connection* connection, std::string_view stat, int32_t amount) {
    if (MayCount(connection, float(amount))) connection->Send(StatMessage{std::string(stat), amount, false});
}

void Achievements::ServerAddStat(uint64_t steamId, std::string_view stat, int32_t amount) {
    ServerAddStat(FindConnection(steamId), stat, amount);
}

// Needs no test for an empty seat, because MayCount silently drops connections without a player.
void Achievements::ServerAddStatCrew(std::string_view stat, int32_t amount) {
    if (!NetworkServer::IsActive()) return;
    for (Connection* connection : std::vector(NetworkServer::Connections()))
        ServerAddStat(connection, stat, amount);
}

void Achievements::ServerAddStatBatched(Connection* connection, std::string_view stat, float amount) {
    if (!MayCount(connection, amount)) return;
    const PlayerController* player = PlayerController::Of(connection);
    // With an id of 0, different people would share one carry.
    if (!player || player->steamId == 0u) return;
    float& carry = s_given->carry[{player->steamId, std::string(stat)}];
    // The carry starts at 0 and keeps what is left below 1. Three amounts of 0.4 make 0.4, 0.8 and
    // 1.2: the third sends 1 and leaves about 0.2.
    float total = carry + amount;
    int32_t whole = FloorToInt(total);
    carry = total - float(whole);
    if (whole >= 1) connection->Send(StatMessage{std::string(stat), whole, true});
}

void Achievements::ServerAddStatBatched(uint64_t steamId, std::string_view stat, float amount) {
    ServerAddStatBatched(FindConnection(steamId), stat, amount);
}

void Achievements::ServerAddFloatStat(Connection* connection, std::string_view stat, float amount) {
    if (MayCount(connection, amount)) connection->Send(FloatStatMessage{std::string(stat), amount});
}

void Achievements::ServerAddFloatStat(uint64_t steamId, std::string_view stat, float amount) {
    ServerAddFloatStat(FindConnection(steamId), stat, amount);
}

void Achievements::ServerSetStatBits(uint64_t steamId, std::string_view maskStat, std::string_view countStat,
                                     int32_t bits) {
    Connection* connection = FindConnection(steamId);
    // Negative bits pass, since the top bit is a bit like the others.
    if (bits == 0 || !connection) return;
    connection->Send(StatBitsMessage{std::string(maskStat), std::string(countStat), bits});
}
