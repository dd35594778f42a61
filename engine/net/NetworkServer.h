// The server side of the current peer's session: its connections, and the objects it shares with them. A host
// also has a client side, whose connection has the id 0.
#pragma once

#include "engine/net/Connection.h"
#include "engine/objects/Event.h"

#include <functional>
#include <map>

class GameObject;
class NetworkIdentity;
class Transport;
class WireReader;

class NetworkServer {
public:
    static bool IsActive();
    static bool IsListening(); // false for a session that nobody can join

    static const std::vector<Connection*>& Connections(); // including the host's own client
    static bool HasGuests();                              // anybody but the host's own client
    static Connection* FindConnection(int id);
    static Connection* OwnClient();
    static Event<Connection&>& Disconnected(); // the connection's objects still exist

    // Spawned objects by their net id.
    static const std::map<uint32_t, NetworkIdentity*>& Spawned();
    static NetworkIdentity* Find(uint32_t netId);

    // Makes an object known to all clients, in the state that its OnServerStart leaves it in.
    static void Spawn(GameObject& object, Connection* owner = nullptr);
    // Spawns the connection's player object, and sends the client the whole world.
    static void AddPlayer(Connection& connection, GameObject& player);
    // Only the latter, for a client without a player.
    static void SetReady(Connection& connection);
    // The owner can send commands, and moves whatever is MovedBy::Owner. Null takes the object from its
    // owner.
    static void SetOwner(GameObject& object, Connection* owner);
    // The running world is being replaced by another state: calls OnServerReload on all networked components.
    static void BeginReload();

    // Messages to every connection, ready or not.
    template <class T>
    static void SendToAll(const T& message, Channel channel = Channel::Reliable) {
        for (Connection* connection : std::vector(Connections())) connection->Send(message, channel);
    }
    // Sets the handler of a message type, until the server stops. A later one replaces it.
    template <class T>
    static void OnMessage(std::function<void(Connection& sender, const T& message)> handler,
                          Hears hears = Hears::Authenticated) {
        SetHandler(MessageIdOf<T>, hears,
                   [handler = std::move(handler)](Connection& sender, WireReader& reader) {
                       T message;
                       TypeOf<T>().Read(reader, &message);
                       return [&handler, &sender, message = std::move(message)] { handler(sender, message); };
                   });
    }
    template <class T>
    static void StopHearing() {
        SetHandler(MessageIdOf<T>, Hears::Everyone, nullptr);
    }

    // Returns whether the server is active; if not, warns that the function needs it. See SERVER_ONLY.
    static bool Require(const char* function);

private:
    friend class Authenticator;
    friend class NetworkManager;
    friend class OwnClientQueue;

    // Reads a message, and returns what then runs as game code.
    using Handler = std::function<std::function<void()>(Connection& sender, WireReader& reader)>;
    static void SetHandler(MessageId id, Hears hears, Handler handler);

    static void Start(Transport* transport); // null: nobody can join
    static void Stop();
    static void BeginSceneChange(const std::string& name);
    static void EndSceneChange(); // the new scene's objects exist
    static bool IsChangingScene();

    static void ConnectOwnClient();
    static void Add(std::unique_ptr<Connection> connection);
    static void Accept(Connection& connection);
    static void SendScene(Connection& connection);
    static void Remove(Connection& connection);

    static void ReceiveAll();
    static void Receive(Connection& sender, std::span<const uint8_t> message);
    static void SendAll();
    static void CloseBlocks();
    friend struct ServerFrame;
};

// For the start of a function that only the server can run. Elsewhere the function returns the given value.
#define SERVER_ONLY(...)                                                                                     \
    if (!NetworkServer::Require(__PRETTY_FUNCTION__)) return __VA_ARGS__
