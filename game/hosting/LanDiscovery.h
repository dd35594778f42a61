// Finds games hosted on the local network, and lets this one be found. A search broadcasts a request every few
// seconds, and hosts answer with their address. Both datagrams begin with the same number, so that strangers' are
// ignored.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Event.h"
#include "engine/transport/LanBroadcast.h"
#include "engine/transport/Uri.h"

#include <vector>

class MultiInterfaceDiscovery : public Component {
    COMPONENT(MultiInterfaceDiscovery, Component);

public:
    struct Response {
        int64_t serverId = 0;
        Uri uri; // with the address that the answer came from
        bool wasJoined = false;

        bool HasAnswered() const { return serverId != 0; } // otherwise it might not be there
        std::string Address() const;                       // as players write it
        bool operator==(const Response&) const = default;
    };

    void StartDiscovery();
    void AdvertiseServer();
    void StopDiscovery();
    bool IsSearching() const { return _client.IsOpen(); }
    bool IsAdvertising() const { return _server.IsOpen(); }

    std::string broadcastAddress; // asked too, besides those of all interfaces
    Event<const Response&> OnServerFound;

protected:
    void Awake() override;
    void Update() override;
    void OnDestroy() override { StopDiscovery(); }

private:
    void BroadcastDiscoveryRequest();
    std::vector<std::string> Destinations() const;
    void AnswerRequests();
    void ReadResponses();

    int _listenPort = 47777;
    float _interval = 3;
    int64_t _handshake = 0x4567677368696674; // builds need the same value to find each other
    int64_t _serverId = 0;
    double _nextRequest = 0;
    LanBroadcast _client, _server;
};

class LANDiscovery : public Component {
    COMPONENT(LANDiscovery, Component);

public:
    using Response = MultiInterfaceDiscovery::Response;

    std::vector<Response> DiscoveredServers; // in the order in which they were first found
    Event<> OnServersUpdated;
    // Each search starts with the last one, and with one that was only tried: its host may be ready now.
    static void Remember(const std::string& address);

    void StartSearching();
    void StopSearching();
    void JoinLAN(Response server);
    void JoinAddress(std::string address); // remembers the address once it has led into a game
    void JoinFirst(); // joins the first that answers; players who get tired of waiting can return to the menu
    void HostLAN();

    // "192.168.1.255" for a machine at 192.168.1.37, whatever its netmask.
    static std::string GetBroadcastAddress();

protected:
    void Awake() override;

private:
    void Found(const Response& response);
    Routine FindAndJoin();
    Routine RememberOnceInGame(std::string address);
    Routine Join(Response server);
    Routine Host();

    Ref<MultiInterfaceDiscovery> _networkDiscovery;
    std::string _tried;         // an address
    bool _isConnecting = false; // a host or join step is running; others are ignored
};
