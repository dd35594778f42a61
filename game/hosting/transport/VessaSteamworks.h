// Connects players over their platform, without any network address: clients join by the host's id, and only members
// of the host's lobby get in. Settings and logs call it "steam".
#pragma once

#include "engine/objects/Component.h"
#include "engine/services/PlayersPlatform.h"
#include "engine/transport/Transport.h"

#include <map>

class IClient;
class IServer;

class VessaSteamworks : public Component, public Transport {
    COMPONENT(VessaSteamworks, Component);

public:
    using PacketKind = PlayersPlatform::PacketKind;

    int Timeout = 25;                      // seconds that a client waits for the host
    bool UseNextGenSteamNetworking = true; // otherwise old-style packets, which use the next two
    bool AllowSteamRelay = true;           // whether packets can take detours
    std::vector<PacketKind> Channels = {PacketKind::Reliable, PacketKind::UnreliableNoDelay};

    bool Available() override;
    int GetMaxPacketSize(int channel) override;

    void ClientConnect(const std::string& address) override; // the host's id
    void ClientConnect(const Uri& uri) override;
    bool ClientConnected() override;
    void ClientSend(Bytes message, int channel) override;
    void ClientDisconnect() override;
    std::optional<Digest> ClientLine() override { return std::nullopt; } // the platform vouches for its users

    void ServerStart() override;
    bool ServerActive() override { return _server != nullptr; }
    Uri ServerUri() override;
    void ServerSend(int connection, Bytes message, int channel) override;
    void ServerDisconnect(int connection) override;
    void ServerTrust(int connection) override { _strangers.erase(connection); }
    std::string ServerGetClientAddress(int connection) override;
    std::optional<Digest> ServerLine(int) override { return std::nullopt; }
    void ServerStop() override;

    void ClientEarlyUpdate() override;
    void ServerEarlyUpdate() override;
    void ClientLateUpdate() override;
    void ServerLateUpdate() override;
    void Shutdown() override;

    // For the two ends: whether a user has entered the lobby hosted here, and a notice that they have connected.
    static bool IsInvited(uint64_t user);
    void Welcome(int connection, uint64_t user);

protected:
    void OnDestroy() override;

private:
    void HearPlatform(PlayersPlatform& steam);
    void RefuseConnect(const std::string& reason);
    void EndSilentStrangers();

    // Notices can end these while they are running, so each call holds on to them.
    std::shared_ptr<IClient> _client;
    std::shared_ptr<IServer> _server;
    bool _hearsPlatform = false;
    std::map<int, double> _strangers; // connections that the session doesn't know about yet, and since when
};
