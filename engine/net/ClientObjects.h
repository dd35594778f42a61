// The objects that the server has spawned on this client, and the news it sends about them. Game code uses
// NetworkClient instead.
#pragma once

#include "engine/net/Message.h"
#include "engine/net/NetworkIdentity.h"

#include <map>
#include <vector>

class ClientObjects {
public:
    static const std::map<uint32_t, NetworkIdentity*>& All();
    static NetworkIdentity* Find(uint32_t netId);
    static NetworkIdentity* LocalPlayer(); // of a client that isn't the host

    static bool AreThere(); // whether the server has sent the world
    static void Expect();   // the server will send another world

    static bool Receive(MessageId id, WireReader& reader); // false if the message is about something else
    static void SendCommand(NetworkComponent& component, const Call& call, const void* const* arguments);
    static void Remove(NetworkIdentity& identity); // it is about to be destroyed
    static void RemoveAll();

private:
    struct Starting {
        Ref<NetworkIdentity> identity;
        bool owned, isPlayer;
    };
    static void ReceiveObjects(WireReader& reader);
    static void StartObjects(const std::vector<Starting>& objects);
    static void ReceiveCall(WireReader& reader);
    static void SetOwned(NetworkIdentity& identity, bool owned);
};
