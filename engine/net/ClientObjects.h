// The objects that the server has spawned on this client, and what it tells about them. Game code reaches
// them through NetworkClient.
#pragma once

#include "engine/net/Message.h"
#include "engine/net/NetworkIdentity.h"

#include <map>
#include <vector>

class ClientObjects {
public:
    static const std::map<uint32_t, NetworkIdentity*>& All();
    static NetworkIdentity* Find(uint32_t netId);
    static NetworkIdentity* LocalPlayer(); // of a client that is no host

    static bool AreThere(); // the server has sent the world
    static void Expect();   // it will send another one

    static bool Receive(MessageId id, WireReader& reader); // false when the message is about something else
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
