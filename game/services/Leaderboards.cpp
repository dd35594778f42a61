/*
 * Sends scores, times and the request to sync totals from the server to the players' clients, and
 * keeps nothing itself.
 */
#include "game/services/Leaderboards.h"

#include "engine/net/NetworkServer.h"
#include "game/services/Achievements.h"
#include "game/session/SessionMessages.h"

static void SendToCrew(const auto& message) {
    if (!NetworkServer::IsActive()) return;
    // A copy, so that the list may change during sending.
    for (Connection* connection : std::vector(NetworkServer::Connections())) connection->Send(message);
}

void Leaderboards::ServerSubmitBest(uint64_t steamId, const std::string& board, int score) {
    Connection* connection = Achievements::FindConnection(steamId);
    // The connection is null if the person isn't playing or this peer isn't the server.
    if (score > 0 && connection) connection->Send(LeaderboardScoreMessage{board, score, false, {}});
}

void Leaderboards::ServerSubmitSpeedrunCrew(const std::string& board, int milliseconds,
                                            std::vector<int32_t> details) {
    if (milliseconds > 0) SendToCrew(LeaderboardScoreMessage{board, milliseconds, true, std::move(details)});
}

void Leaderboards::ServerSyncLifetimeCrew() { SendToCrew(LeaderboardSyncMessage{}); }
