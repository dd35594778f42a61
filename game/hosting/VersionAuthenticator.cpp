/*
 * Registers handlers for a short exchange that decides whether a client may join. The client sends
 * its version when it has to authenticate; the host runs it through RefusalFor and answers with a
 * refusal key, or with the game mode followed by an acceptance. The client's handlers then set the
 * mode and accept, or store the reason and reject.
 */
#include "game/hosting/VersionAuthenticator.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkServer.h"
#include "game/hosting/MyNetworkManager.h"
#include "game/session/Version.h"
#include "game/words/ShownName.h"

COMPONENT_CLASS(VersionAuthenticator) { FIELDS(_rejectDelay); }
DESCRIBE_RECORD(VersionAuthenticator::VersionRequest, version)
DESCRIBE_RECORD(VersionAuthenticator::VersionResponse, accepted, reasonKey)
DESCRIBE_RECORD(VersionAuthenticator::ModeMessage, mode)

void VersionAuthenticator::OnStartServer() {
    // Hears::Everyone is needed because the request comes before its sender is authenticated.
    NetworkServer::OnMessage<VersionRequest>(
        [this](Connection& client, const VersionRequest& request) { OnVersionRequest(client, request); },
        Hears::Everyone);
}

// The handler holds this, so it must not outlive the component.
void VersionAuthenticator::OnStopServer() { NetworkServer::StopHearing<VersionRequest>(); }

void VersionAuthenticator::OnStartClient() {
    NetworkClient::OnMessage<VersionResponse>(
        [this](const VersionResponse& response) { OnVersionResponse(response); }, Hears::Everyone);
    NetworkClient::OnMessage<ModeMessage>([](const ModeMessage& message) { GameMode::Set(message.mode); },
                                          Hears::Everyone);
}

void VersionAuthenticator::OnStopClient() {
    NetworkClient::StopHearing<VersionResponse>();
    NetworkClient::StopHearing<ModeMessage>();
}

void VersionAuthenticator::OnClientAuthenticate() {
    NetworkClient::Send(VersionRequest{ApplicationVersion()});
}

// Returns the key of the first reason that applies, or null to accept. The order decides what the
// player reads: a kicked client with a different version gets Error_Kicked, not
// Error_VersionMismatch.
const char* VersionAuthenticator::RefusalFor(Connection& client, const std::string& version) const {
    if (MyNetworkManager::WasKicked(client)) {
        LogWarning("[VersionAuthenticator] refused connection {}: kicked earlier this session", client.id);
        return "Error_Kicked";
    }
    if (MyNetworkManager::ClosedToNewPlayers()) {
        LogWarning("[VersionAuthenticator] refused connection {}: closed to new players", client.id);
        return "Error_GameClosed";
    }
    if (MyNetworkManager::IsStoryOverFor(client)) {
        LogWarning("[VersionAuthenticator] refused connection {}: the game is ending", client.id);
        return "Error_StoryOver";
    }
    if (MyNetworkManager::HasTooManyWaiting(client)) {
        LogWarning("[VersionAuthenticator] refused connection {}: others from its address aren't playing yet",
                   client.id);
        return "Error_LobbyFull";
    }
    if (version != ApplicationVersion()) {
        LogWarning("[VersionAuthenticator] refused connection {}: client '{}', host '{}'", client.id,
                   ShownName(version), ApplicationVersion());
        return "Error_VersionMismatch";
    }
    return nullptr;
}

void VersionAuthenticator::OnVersionRequest(Connection& client, const VersionRequest& request) {
    // A repeated request must not be decided again once the connection is accepted or on its way
    // out.
    if (client.IsEnding() || client.IsAuthenticated()) return;
    if (const char* reason = RefusalFor(client, request.version)) {
        client.Send(VersionResponse{false, reason});
        return ServerReject(client, _rejectDelay); // the reason must arrive first
    }
    // Sent before the acceptance, so that the client has set its mode by the time ClientAccept
    // runs.
    client.Send(ModeMessage{GameMode::Current()});
    client.Send(VersionResponse{true, std::nullopt});
    ServerAccept(client);
}

void VersionAuthenticator::OnVersionResponse(const VersionResponse& response) {
    if (response.accepted) return ClientAccept();
    // Stored before ClientReject, so the reason is already there when the rejection is handled.
    MyNetworkManager::SetDisconnectReason(response.reasonKey.value_or(""));
    ClientReject();
}
