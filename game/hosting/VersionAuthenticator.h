// Lets a client join if it has the host's version, unless it was kicked or the session is closed. A refused client is
// told why before it is disconnected; an accepted one is first told the game mode.
#pragma once

#include "engine/net/Authenticator.h"
#include "game/session/GameMode.h"

class VersionAuthenticator : public Authenticator {
    COMPONENT(VersionAuthenticator, Authenticator);

public:
    struct VersionRequest {
        std::string version;
        RECORD(VersionRequest);
    };
    struct VersionResponse {
        bool accepted = false;
        std::optional<std::string> reasonKey; // empty if accepted
        RECORD(VersionResponse);
    };
    struct ModeMessage {
        GameModeKind mode = GameModeKind::Story;
        RECORD(ModeMessage);
    };

    void OnStartServer() override;
    void OnStopServer() override;
    void OnStartClient() override;
    void OnStopClient() override;
    void OnServerAuthenticate(Connection&) override {} // waits for the client's request
    void OnClientAuthenticate() override;

private:
    void OnVersionRequest(Connection& client, const VersionRequest& request);
    void OnVersionResponse(const VersionResponse& response);
    const char* RefusalFor(Connection& client, const std::string& version) const;

    float _rejectDelay = 1; // real seconds between refusing a client and closing its connection
};
