// How the server keeps its promises of order: each connection has one reliable stream, and everything is
// written into it at the moment when it happens, except changes of state, which collect until the end of the
// frame. Before a call on an object, its end or a new owner is written, so are the changes it still has.
//
// While an object's OnServerStart runs, all connections hold back what is written. The object comes first,
// with the state that the hook left, then what was held back. The same happens to a connection whose player
// is being added: first it is sent the whole world.
#include "engine/net/NetworkServer.h"

#include "engine/base/Log.h"
#include "engine/data/Wire.h"
#include "engine/net/ConnectionTraffic.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkClock.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkManager.h"
#include "engine/net/NetworkReferences.h"
#include "engine/net/OwnClientQueue.h"
#include "engine/net/SessionMessages.h"
#include "engine/objects/FrameOrder.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/transport/Transport.h"

#include <unordered_map>

namespace {

constexpr double ShortestBlock = 1.0 / 60; // above 60 frames a second, a block holds several

// What the transport told since the last frame.
struct Notice {
    enum Kind { Connected, Data, Disconnected } kind;
    int connection;
    std::string address = {};
    ByteBuffer bytes = {};
    int channel = 0;
};

struct MessageHandler {
    Hears hears;
    std::function<std::function<void()>(Connection&, WireReader&)> read;
};
}

struct NetworkServer::SpawnedObject {
    NetworkIdentity* identity;
    ByteBuffer bytes = {}; // the same for all clients; written when one needs them
};

struct ServerState {
    bool active = false;
    Transport* transport = nullptr;
    std::vector<Notice> notices;
    double lastBlock = 0;

    std::vector<Connection*> connections;
    Connection* ownClient = nullptr;
    std::vector<std::unique_ptr<Connection>> all; // ended ones too: code may still be inside them
    Event<Connection&> disconnected;
    std::unordered_map<MessageId, std::shared_ptr<MessageHandler>> handlers;

    bool changingScene = false;
    std::string scene; // that clients must load; "" for none

    std::map<uint32_t, NetworkIdentity*> spawned;
    uint32_t lastNetId = 0;
    std::vector<NetworkIdentity*> changed;
    int spawning = 0; // OnServerStart hooks that run, one inside the other
    std::vector<NetworkServer::SpawnedObject> justSpawned;
};
static PeerLocal<ServerState> s_server;

static WireWriter Message(MessageId id, uint32_t netId) {
    WireWriter writer;
    writer.references = &NetworkReferences();
    writer.Fixed16(id);
    writer.VarUint(netId);
    return writer;
}

bool NetworkServer::IsActive() { return s_server->active; }

bool NetworkServer::IsListening() { return s_server->transport && s_server->transport->ServerActive(); }

const std::vector<Connection*>& NetworkServer::Connections() { return s_server->connections; }

Connection* NetworkServer::FindConnection(int id) {
    for (Connection* connection : s_server->connections)
        if (connection->id == id) return connection;
    return nullptr;
}

Connection* NetworkServer::OwnClient() { return s_server->ownClient; }

Event<Connection&>& NetworkServer::Disconnected() { return s_server->disconnected; }

const std::map<uint32_t, NetworkIdentity*>& NetworkServer::Spawned() { return s_server->spawned; }

NetworkIdentity* NetworkServer::Find(uint32_t netId) {
    auto found = s_server->spawned.find(netId);
    return found == s_server->spawned.end() ? nullptr : found->second;
}

void NetworkServer::SetHandler(MessageId id, Hears hears, Handler handler) {
    if (handler)
        s_server->handlers[id] = std::make_shared<MessageHandler>(hears, std::move(handler));
    else
        s_server->handlers.erase(id);
}

bool NetworkServer::Require(const char* function) {
    if (IsActive()) return true;
    LogWarning("[Server] function '{}' called when server was not active", function);
    return false;
}

// Objects

void NetworkServer::Spawn(GameObject& object, Connection* owner) {
    SERVER_ONLY();
    auto* identity = object.Get<NetworkIdentity>();
    if (!identity)
        throw std::logic_error(fmt::format("'{}' cannot be spawned without a NetworkIdentity", object.name));
    if (identity->_spawned) {
        LogWarning("[NetworkServer] '{}' is already spawned, as {}", object.name, identity->_netId);
        return;
    }
    ServerState& server = *s_server;
    identity->Components();
    identity->_spawned = true;
    identity->_netId = ++server.lastNetId;
    server.spawned[identity->_netId] = identity;
    if (owner && owner->IsAlive()) {
        identity->_owner = owner;
        owner->_owned.push_back(identity);
    }

    if (server.spawning++ == 0)
        for (Connection* connection : server.connections) connection->_holding = true;
    identity->CallEach("OnServerStart", &NetworkComponent::OnServerStart);
    if (identity->_spawned) {
        // Clients get the state of this moment; what changes from now on follows it in order.
        SpawnedObject& spawned = server.justSpawned.emplace_back(SpawnedObject{identity});
        bool anyoneElse =
            std::any_of(server.connections.begin(), server.connections.end(),
                        [](Connection* connection) { return connection->_ready && !connection->IsLocal(); });
        if (anyoneElse) spawned.bytes = WriteObject(*identity);
    }
    if (--server.spawning == 0) SendSpawned();
}

// What a client needs to make the object; nothing when its state cannot be written. The flags for that client
// come before.
ByteBuffer NetworkServer::WriteObject(NetworkIdentity& identity) {
    const Transform& transform = identity.transform;
    if (!identity.SceneId() && !identity.AssetId()) {
        LogError("[NetworkServer] clients will not see '{}': it was not made from a template",
                 identity.gameObject.name);
        return {};
    }
    WireWriter writer;
    writer.references = &NetworkReferences();
    writer.Bool(identity.gameObject.IsActiveSelf());
    writer.Fixed64(identity.SceneId());
    writer.Fixed32(identity.AssetId());
    Vector3 position = transform.Position(),
            scale = identity.SceneId() ? transform.LocalScale() : transform.WorldScale();
    Quaternion rotation = transform.Rotation();
    TypeOf<Vector3>().Write(writer, &position);
    TypeOf<Quaternion>().Write(writer, &rotation);
    TypeOf<Vector3>().Write(writer, &scale);

    WireWriter state;
    state.references = writer.references;
    try {
        identity.WriteState(state);
    } catch (const WireError& error) {
        LogError("[NetworkServer] clients will not see '{}': {}", identity.gameObject.name, error.what());
        return {};
    }
    writer.ByteArray(state.bytes);
    return std::move(writer.bytes);
}

// Sends objects with their state to a client. The host's own client has them already.
void NetworkServer::SendObjects(Connection& connection, std::vector<SpawnedObject>& objects) {
    WireWriter writer;
    for (SpawnedObject& object : objects) {
        if (!connection.IsLocal()) {
            if (object.bytes.empty()) object.bytes = WriteObject(*object.identity);
            if (object.bytes.empty()) continue;
        }
        writer.VarUint(object.identity->_netId);
        writer.Bool(object.identity->_owner == &connection);
        writer.Bool(connection._player == object.identity);
        if (!connection.IsLocal()) writer.Raw(object.bytes);
    }
    WireWriter message;
    message.Fixed16(connection.IsLocal() ? SessionMessage::Start : SessionMessage::Spawn);
    message.Raw(writer.bytes);
    connection.WriteNow(message.bytes);
}

// Sends the objects that were spawned since the outermost Spawn began, then what waited for them.
void NetworkServer::SendSpawned() {
    ServerState& server = *s_server;
    std::vector<SpawnedObject> objects;
    objects.swap(server.justSpawned);
    std::sort(objects.begin(), objects.end(),
              [](auto& a, auto& b) { return a.identity->_netId < b.identity->_netId; });
    for (Connection* connection : std::vector(server.connections)) {
        if (connection->_ready && !objects.empty()) SendObjects(*connection, objects);
        connection->_holding = false;
        connection->Release();
        if (connection->_joining) SetReady(*connection);
    }
}

void NetworkServer::SetReady(Connection& connection) {
    SERVER_ONLY();
    if (connection._ready || !connection.IsAlive()) return;
    ServerState& server = *s_server;
    connection._joining = true;
    if (server.spawning > 0) return; // SendSpawned goes on from here

    // The state that is written now already holds all changes: the others must get theirs before.
    for (size_t i = 0; i < server.changed.size(); ++i)
        if (server.changed[i]) SendChanges(*server.changed[i], true);
    std::vector<SpawnedObject> world;
    for (auto& [netId, identity] : server.spawned) world.push_back({identity});
    SendObjects(connection, world);
    connection._ready = true;
    connection._joining = false;
    connection.Release();
}

void NetworkServer::AddPlayer(Connection& connection, GameObject& player) {
    SERVER_ONLY();
    if (connection._player) {
        LogWarning("[NetworkServer] client {} already has a player object", connection.id);
        return;
    }
    connection._player = player.Get<NetworkIdentity>();
    connection._joining = !connection._ready; // what the player's OnServerStart sends comes after the world
    Spawn(player, &connection);
    SetReady(connection);
}

void NetworkServer::SetOwner(GameObject& object, Connection* owner) {
    SERVER_ONLY();
    auto* identity = object.Get<NetworkIdentity>();
    if (!identity || !identity->_spawned) {
        LogWarning("[NetworkServer] '{}' gets no owner, since it is not spawned", object.name);
        return;
    }
    if (identity->_owner == owner) return;
    Connection* old = std::exchange(identity->_owner, owner);
    if (old) std::erase(old->_owned, identity);
    if (owner) owner->_owned.push_back(identity);
    identity->CallEach("OnOwnerChanged", &NetworkComponent::OnOwnerChanged);

    SendChanges(*identity, true);
    for (Connection* connection : {old, owner}) {
        if (!connection || !(connection->_ready || connection->_joining)) continue;
        WireWriter writer = Message(SessionMessage::Owner, identity->_netId);
        writer.Bool(connection == owner);
        connection->Write(writer.bytes);
    }
}

// The object is about to be destroyed, or the session ends.
void NetworkServer::Remove(NetworkIdentity& identity) {
    if (!identity._spawned) return;
    ServerState& server = *s_server;
    identity.CallEach("OnServerStop", &NetworkComponent::OnServerStop);
    if (!identity._spawned) return; // a hook was faster
    NetworkClient::Remove(identity);
    SendChanges(identity, true);
    WireWriter message = Message(SessionMessage::Destroy, identity._netId);
    for (Connection* connection : server.connections)
        if (connection->_ready && !connection->IsLocal()) connection->Write(message.bytes);

    identity._spawned = identity._tracked = false;
    server.spawned.erase(identity._netId);
    std::replace(server.changed.begin(), server.changed.end(), &identity,
                 static_cast<NetworkIdentity*>(nullptr));
    std::erase_if(server.justSpawned, [&](auto& spawned) { return spawned.identity == &identity; });
    if (identity._owner) std::erase(identity._owner->_owned, &identity);
    for (Connection* connection : server.connections)
        if (connection->_player == &identity) connection->_player = nullptr;
}

// State and calls

void NetworkServer::NoteChange(NetworkIdentity& identity) { s_server->changed.push_back(&identity); }

void NetworkServer::SendChanges(NetworkIdentity& identity, bool all) {
    if (!identity._listed) return;
    WireWriter writer = Message(SessionMessage::State, identity._netId);
    try {
        if (!identity.WriteChanges(writer, all)) return;
    } catch (const WireError& error) {
        LogError("[NetworkServer] a change of '{}' cannot be sent: {}", identity.gameObject.name,
                 error.what());
        return;
    }
    for (Connection* connection : s_server->connections)
        if (connection->_ready && !connection->IsLocal()) connection->Write(writer.bytes);
}

void NetworkServer::SendCall(NetworkComponent& component, const Call& call, Connection* target,
                             const void* const* arguments) {
    NetworkIdentity& identity = component.Identity();
    if (!identity._spawned) {
        LogWarning("[NetworkServer] {} not sent: '{}' is not spawned", call.name, identity.gameObject.name);
        return;
    }
    if (call.kind == Call::TargetCall) {
        if (!target) target = identity._owner;
        if (!target || !(target->_ready || target->_joining)) {
            LogWarning("[NetworkServer] {} of '{}' not sent: client not ready", call.name,
                       identity.gameObject.name);
            return;
        }
    }

    Channel channel = call.options & Call::Unreliable ? Channel::Unreliable : Channel::Reliable;
    if (channel == Channel::Reliable) SendChanges(identity, true);
    WireWriter writer = Message(SessionMessage::Call, identity._netId);
    call.Write(writer, component, arguments);
    if (target) return target->Write(writer.bytes, channel);
    for (Connection* connection : s_server->connections) {
        if (!connection->_ready && !connection->_joining) continue;
        if (call.options & Call::ExcludeOwner && connection == identity._owner) continue;
        connection->Write(writer.bytes, channel);
    }
}

// What clients send

void NetworkServer::Receive(Connection& sender, ByteSpan message) {
    WireReader reader(message, &NetworkReferences());
    reader.refuseNonFinite = true;
    try {
        MessageId id = reader.Fixed16();
        if (id == SessionMessage::Ping || id == SessionMessage::Pong)
            return NetworkClock::Receive(sender, id, reader);

        auto found = s_server->handlers.find(id);
        std::shared_ptr<MessageHandler> handler; // held: it may remove itself
        if (found != s_server->handlers.end()) handler = found->second;
        if (!sender._authenticated && !(handler && handler->hears == Hears::Everyone)) {
            LogWarning("[NetworkServer] dropped {} of client {}: not authenticated", NameOfMessage(id),
                       sender.id);
            return;
        }
        if (id == SessionMessage::Call) return ReceiveCommand(sender, reader);
        if (id == SessionMessage::Loaded) {
            Peer::Current().Run("OnServerReady", &NetworkManager::Instance(),
                                [&] { NetworkManager::Instance().OnServerReady(sender); });
            return;
        }
        if (!handler) throw WireError("nobody handles " + NameOfMessage(id));
        std::function<void()> handle = handler->read(sender, reader);
        if (reader.Remaining()) throw WireError("bytes are left at the end");
        Peer::Current().Run(NameOfMessage(id).c_str(), nullptr, handle);
    } catch (const WireError& error) {
        sender.CountMalformed(error.what());
    }
}

void NetworkServer::ReceiveCommand(Connection& sender, WireReader& reader) {
    uint64_t netId = reader.VarUint();
    size_t component = reader.Byte(), number = reader.Byte();
    NetworkIdentity* identity = netId <= UINT32_MAX ? Find(uint32_t(netId)) : nullptr;
    if (!identity) {
        // What the host's own client sent to an object that has ended since then is nothing to tell.
        if (!sender.IsLocal())
            LogWarning("[NetworkServer] dropped a command of client {}: object {} not spawned", sender.id,
                       netId);
        return;
    }
    if (component >= identity->_components.size())
        throw WireError("a command to a component that is not there");
    Ref<NetworkComponent> target = identity->_components[component];
    if (!target) return;
    const Call& call = target->FindCall(number);
    if (call.kind != Call::Command) {
        LogError("{} {} called on server.", call.kind == Call::ClientCall ? "RPC" : "TargetRPC", call.name);
        return;
    }
    const char* reason = !sender._ready ? "client not ready"
                         : !(call.options & Call::AnyClient) && identity->_owner != &sender
                             ? "command without authority"
                             : nullptr;
    if (reason) {
        LogWarning("[NetworkServer] dropped {} of client {} to '{}': {}", call.name, sender.id,
                   identity->gameObject.name, reason);
        return;
    }
    call.Run(*target, sender, reader);
}

// Connections

void NetworkServer::Add(std::unique_ptr<Connection> added) {
    ServerState& server = *s_server;
    Connection& connection = *added;
    server.all.push_back(std::move(added));
    server.connections.push_back(&connection);
    connection._holding = server.spawning > 0;
    NetworkManager::Instance().Authenticate(connection);
}

void NetworkServer::Accept(Connection& connection) {
    if (connection._authenticated || !connection.IsAlive()) return;
    connection._authenticated = true;
    Peer::Current().Run("OnServerConnect", nullptr,
                        [&] { NetworkManager::Instance().OnServerConnect(connection); });
    if (!s_server->changingScene) SendScene(connection);
}

void NetworkServer::SendScene(Connection& connection) {
    WireWriter writer;
    writer.Fixed16(SessionMessage::Scene);
    writer.Text(s_server->scene);
    connection.Write(writer.bytes);
}

void NetworkServer::Remove(Connection& connection) {
    ServerState& server = *s_server;
    if (!connection.IsAlive()) return;
    std::erase(server.connections, &connection);
    if (server.ownClient == &connection) server.ownClient = nullptr;

    // The notice comes first: what is handed to others in it outlives the connection.
    server.disconnected.Raise(connection);
    Peer::Current().Run("OnServerDisconnect", nullptr,
                        [&] { NetworkManager::Instance().OnServerDisconnect(connection); });
    while (!connection._owned.empty()) SetOwner(connection._owned.back()->gameObject, nullptr);
    connection._ready = connection._joining = false;
    connection.EndLife();
}

void NetworkServer::ConnectOwnClient() {
    auto connection = std::make_unique<Connection>(Connection::ToClient, 0, "localhost", true);
    s_server->ownClient = connection.get();
    Add(std::move(connection));
}

// Scenes

void NetworkServer::BeginSceneChange(const std::string& name) {
    ServerState& server = *s_server;
    server.changingScene = true;
    server.scene = name;
    for (Connection* connection : server.connections)
        connection->_ready = false; // they hear of no more objects
}

bool NetworkServer::IsChangingScene() { return s_server->changingScene; }

void NetworkServer::EndSceneChange() {
    ServerState& server = *s_server;
    server.changingScene = false;
    for (Connection* connection : std::vector(server.connections))
        if (connection->_authenticated) SendScene(*connection);
}

// The session

void NetworkServer::Start(Transport* transport) {
    ServerState& server = *s_server;
    server.active = true;
    server.transport = transport;
    if (!transport) return;
    transport->onServerConnected = [&server](int id, const std::string& address) {
        server.notices.push_back({Notice::Connected, id, address});
    };
    transport->onServerData = [&server](int id, ByteSpan bytes, int channel) {
        server.notices.push_back({Notice::Data, id, {}, ByteBuffer(bytes.begin(), bytes.end()), channel});
    };
    transport->onServerDisconnected = [&server](int id) {
        server.notices.push_back({Notice::Disconnected, id});
    };
    transport->onServerError = [](int id, const std::string& reason) {
        LogWarning("[NetworkServer] connection {}: {}", id, reason);
    };
    transport->ServerStart();
}

void NetworkServer::Stop() {
    ServerState& server = *s_server;
    while (!server.connections.empty()) Remove(*server.connections.back());
    // Objects of the scene go with it; those made at run time end now.
    while (!server.spawned.empty()) {
        NetworkIdentity& identity = *server.spawned.begin()->second;
        if (identity.SceneId()) {
            Remove(identity);
            identity._netId = 0;
        } else {
            Destroy(identity.gameObject);
        }
    }
    if (server.transport) server.transport->ServerStop();
    server.active = false;
    server.transport = nullptr;
    server.notices.clear();
    server.handlers.clear();
    server.changed.clear();
    server.scene.clear();
    server.changingScene = false;
    server.lastNetId = 0;
    OwnClientQueue::Clear();
}

void NetworkServer::ReceiveAll() {
    ServerState& server = *s_server;
    if (!server.transport) return;
    server.transport->ServerEarlyUpdate();
    std::vector<Notice> notices;
    notices.swap(server.notices);
    // Each message is a piece of game code by itself: the host's own client hears what it sends right after.
    auto run = [](auto&& function) { Peer::Current().Run("network", nullptr, function); };
    for (Notice& notice : notices) {
        if (notice.kind == Notice::Connected) {
            run([&] {
                Add(std::make_unique<Connection>(Connection::ToClient, notice.connection, notice.address,
                                                 false));
            });
            continue;
        }
        Connection* connection = FindConnection(notice.connection);
        if (!connection) continue;
        if (notice.kind == Notice::Disconnected) {
            run([&] { Remove(*connection); });
            continue;
        }
        auto handle = [&](ByteSpan message) {
            if (connection->IsAlive()) run([&] { Receive(*connection, message); });
        };
        try {
            ByteBuffer block;
            if (notice.channel == Transport::Unreliable)
                ForEachMessage(notice.bytes, handle);
            else if (connection->_traffic->inbox.Add(notice.bytes, block))
                ForEachMessage(block, handle);
        } catch (const WireError& error) {
            connection->CountMalformed(error.what());
        }
    }
}

void NetworkServer::SendAll() {
    ServerState& server = *s_server;
    double now = Time::Unscaled();
    if (server.active && now - server.lastBlock > ShortestBlock - 0.001) {
        server.lastBlock = now;
        CloseBlocks();
    }
    if (server.transport) server.transport->ServerLateUpdate();
}

void NetworkServer::CloseBlocks() {
    ServerState& server = *s_server;
    std::vector<NetworkIdentity*> changed;
    changed.swap(server.changed);
    for (NetworkIdentity* identity : changed) {
        if (!identity) continue;
        SendChanges(*identity, false);
        identity->_listed = identity->HasChanges();
        if (identity->_listed) server.changed.push_back(identity);
    }

    for (Connection* connection : server.connections) {
        if (connection->IsLocal()) continue;
        connection->_traffic->outbox.Flush(*server.transport, [&](ByteSpan bytes, int channel) {
            server.transport->ServerSend(connection->id, bytes, channel);
        });
        if (connection->_disconnectAt >= 0 && connection->_disconnectAt <= Time::Unscaled())
            server.transport->ServerDisconnect(connection->id);
    }
}

struct ServerFrame {
    static void Receive() { NetworkServer::ReceiveAll(); }
    static void Send() { NetworkServer::SendAll(); }
};
static FrameHook s_receive(FrameStep::Receive, "Network: server", &ServerFrame::Receive);
static FrameHook s_send(FrameStep::Send, "Network: server", &ServerFrame::Send, 1);
