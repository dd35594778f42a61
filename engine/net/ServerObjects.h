// The objects that the server shares with its clients, and everything it sends about them. Game code uses
// NetworkServer instead.
#pragma once

#include "engine/objects/Peer.h"

#include <cstdint>
#include <map>
#include <vector>

class Connection;
class GameObject;
class NetworkComponent;
class NetworkIdentity;
class WireReader;
struct Call;

class ServerObjects {
public:
    static const std::map<uint32_t, NetworkIdentity*>& All();
    // Null if no object with this id is spawned.
    static NetworkIdentity* Find(uint32_t netId);

    // The owner may be null. Runs game hooks, which can destroy the object before this returns.
    static void Spawn(GameObject& object, Connection* owner);
    // Makes the connection the owner and then ready, so SetReady needn't be called as well.
    static void AddPlayer(Connection& connection, GameObject& player);
    static void SetReady(Connection& connection);
    // A null owner takes the object away from its present one.
    static void SetOwner(GameObject& object, Connection* owner);
    static void Remove(NetworkIdentity& identity); // it is about to be destroyed
    // Ends the objects and clears the state for the next session.
    static void RemoveAll();
    static void BeginReload();

    static void NoteChange(NetworkIdentity& identity);
    static void SendChanges();
    // Without a target, a target call goes to the owner; a null target otherwise means the
    // connections that are ready or joining.
    static void SendCall(NetworkComponent& component, const Call& call, Connection* target,
                         const void* const* arguments);
    static void ReceiveCommand(Connection& sender, WireReader& reader);

private:
    struct Spawned;
    struct State;
    static PeerLocal<State> s_state;

    static std::vector<uint8_t> WriteObject(NetworkIdentity& identity);
    static void SendObjects(Connection& connection, std::vector<Spawned>& objects);
    static void SendSpawned();
    // With all set, sends everything pending, and otherwise only what is due.
    static void SendChanges(NetworkIdentity& identity, bool all);
};
