/*
 * Runs the server's side of a session: one frame hook handles what the transport has reported,
 * another sends changes and messages. The transport's callbacks only queue notices, which
 * ReceiveAll works through in order. A new connection passes through Add, the manager's
 * Authenticate and Accept, and is then told which scene to load; its Loaded message leads to
 * OnServerReady. Remove ends a connection, and Stop removes all of them before it clears the state
 * that these functions share.
 */
#include "engine/net/NetworkServer.h"

#include "engine/base/Log.h"
#include "engine/data/Wire.h"
#include "engine/net/ClientAllowance.h"
#include "engine/net/ConnectionTraffic.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkClock.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkManager.h"
#include "engine/net/NetworkReferences.h"
#include "engine/net/OwnClientQueue.h"
#include "engine/net/ServerObjects.h"
#include "engine/net/SessionMessages.h"
#include "engine/objects/FrameOrder.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/transport/Transport.h"

#include <algorithm>
#include <chrono>
#include <unordered_map>

namespace {

constexpr double ShortestBlock = 1.0 / 60; // above 60 frames a second, a block holds several frames

// Something that the transport has reported since the last frame.
struct ServerNotice {
    enum Kind { Connected, Data, Disconnected } kind;
    int connection;
    std::string address = {};
    // A copy, since the callback gets only a span and the notice waits for ReceiveAll.
    ByteBuffer bytes = {};
    int channel = 0;
};

struct ServerHandler {
    Hears hears;
    // Reads the message and returns the function that acts on it, so nothing happens before the
    // whole message has proved readable.
    std::function<std::function<void()>(Connection&, WireReader&)> read;
};

struct ServerState {
    bool active = false;
    Transport* transport = nullptr;
    std::vector<ServerNotice> notices;
    double lastBlock = 0;

    // Those that haven't ended. The pointers don't own; `all` does.
    std::vector<Connection*> connections;
    Connection* ownClient = nullptr;
    std::vector<std::unique_ptr<Connection>> all; // including ended ones, as code may still be inside them
    Event<Connection&> disconnected;
    std::unordered_map<MessageId, std::shared_ptr<ServerHandler>> handlers;

    // How much of the server each client can use. The game's own clients stay far below this.
    ClientAllowance messages{600, 1800}, bytes{256 << 10, 768 << 10}, seconds{0.25, 0.75};

    // True from BeginSceneChange to EndSceneChange. Meanwhile Accept sends no scene and Loaded
    // messages are ignored.
    bool changingScene = false;
    std::string scene; // the one that clients have to load; "" for none
};
PeerLocal<ServerState> s_server;
}

bool NetworkServer::IsActive() { return s_server->active; }

// False for a host that was started with `listen` off, as it has no transport.
bool NetworkServer::IsListening() { return s_server->transport && s_server->transport->ServerActive(); }

const std::vector<Connection*>& NetworkServer::Connections() { return s_server->connections; }

bool NetworkServer::HasGuests() {
    // Also false without any connections, as all_of is true for an empty list.
    return !std::ranges::all_of(Connections(), [](const Connection* each) { return each->IsLocal(); });
}

Connection* NetworkServer::FindConnection(int id) {
    for (Connection* connection : s_server->connections)
        if (connection->id == id) return connection;
    return nullptr;
}

Connection* NetworkServer::OwnClient() { return s_server->ownClient; }

Event<Connection&>& NetworkServer::Disconnected() { return s_server->disconnected; }

void NetworkServer::SetHandler(MessageId id, Hears hears, Handler handler) {
    // Replacing a handler makes a new object, so one that is running at the moment keeps its own
    // through the pointer in Receive.
    if (handler)
        s_server->handlers[id] = std::make_shared<ServerHandler>(hears, std::move(handler));
    else
        s_server->handlers.erase(id);
}

bool NetworkServer::Require(const char* function) {
    if (IsActive()) return true;
    LogWarning("[Server] function '{}' called when server was not active", function);
    return false;
}

// Objects

const std::map<uint32_t, NetworkIdentity*>& NetworkServer::Spawned() { return ServerObjects::All(); }

NetworkIdentity* NetworkServer::Find(uint32_t netId) { return ServerObjects::Find(netId); }

void NetworkServer::Spawn(GameObject& object, Connection* owner) {
    SERVER_ONLY();
    ServerObjects::Spawn(object, owner);
}

void NetworkServer::AddPlayer(Connection& connection, GameObject& player) {
    SERVER_ONLY();
    ServerObjects::AddPlayer(connection, player);
}

void NetworkServer::SetReady(Connection& connection) {
    SERVER_ONLY();
    ServerObjects::SetReady(connection);
}

void NetworkServer::SetOwner(GameObject& object, Connection* owner) {
    SERVER_ONLY();
    ServerObjects::SetOwner(object, owner);
}

void NetworkServer::BeginReload() {
    SERVER_ONLY();
    ServerObjects::BeginReload();
}

// Messages from clients

void NetworkServer::Receive(Connection& sender, ByteSpan message) {
    ServerState& server = *s_server;
    WireReader reader(message, &NetworkReferences());
    try {
        MessageId id = reader.Fixed16();
        bool isPing = id == SessionMessage::Ping || id == SessionMessage::Pong;
        auto found = server.handlers.find(id);
        std::shared_ptr<ServerHandler> handler; // kept alive, since it can remove itself
        if (found != server.handlers.end()) handler = found->second;
        // Until it is authenticated, a client gets through only with pings and with messages whose
        // handler hears everyone. Calls and Loaded are refused.
        if (!sender._authenticated && !isPing && !(handler && handler->hears == Hears::Everyone))
            return sender.Refuse(NameOfMessage(id), "not authenticated");
        // Checked ahead of all handling, so pings count too. Time is asked about with 0, since how
        // long a message takes is known only afterwards; ReceiveAll charges it then.
        if (!server.messages.Take(sender) || !server.bytes.Take(sender, double(message.size())) ||
            !server.seconds.Take(sender, 0))
            return sender.Refuse(NameOfMessage(id), "it sends more than a player can");
        if (isPing) return NetworkClock::Receive(sender, id, reader);
        if (id == SessionMessage::Call) return ServerObjects::ReceiveCommand(sender, reader);
        if (id == SessionMessage::Loaded) {
            if (server.changingScene) return; // it will load the next scene too
            Peer::Current().Run("OnServerReady", &NetworkManager::Instance(),
                                [&] { NetworkManager::Instance().OnServerReady(sender); });
            return;
        }
        // An unknown type counts as malformed, while a known one that has no handler is refused by
        // name below.
        if (!IsMessage(id)) throw WireError("an unknown type");
        if (!handler) return sender.Refuse(NameOfMessage(id), "nobody handles it");
        std::function<void()> handle = handler->read(sender, reader);
        // Checked before `handle` runs, so a message with extra bytes has no effect apart from
        // being counted as malformed.
        if (reader.Remaining()) throw WireError("bytes are left at the end");
        Peer::Current().Run(NameOfMessage(id).c_str(), nullptr, handle);
    } catch (const WireError& error) {
        sender.CountMalformed(error.what());
    }
}

// Connections

void NetworkServer::Add(std::unique_ptr<Connection> added) {
    ServerState& server = *s_server;
    Connection& connection = *added;
    // Stored and listed before authentication: without an authenticator, Authenticate accepts at
    // once, and OnServerConnect must already find the connection.
    server.all.push_back(std::move(added));
    server.connections.push_back(&connection);
    NetworkManager::Instance().Authenticate(connection);
}

void NetworkServer::Accept(Connection& connection) {
    // An authenticator can answer late or twice. A second call doesn't repeat OnServerConnect, and
    // a connection that has ended isn't accepted.
    if (connection._authenticated || !connection.IsAlive()) return;
    connection._authenticated = true;
    // The host's own client is unknown to the transport, so there is nothing to tell it.
    if (s_server->transport && !connection.IsLocal()) s_server->transport->ServerTrust(connection.id);
    Peer::Current().Run("OnServerConnect", nullptr,
                        [&] { NetworkManager::Instance().OnServerConnect(connection); });
    // During a scene change EndSceneChange sends it, to this connection as well.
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
    // Taken off the lists first, so that the handlers and hooks below no longer find it among the
    // connections. The loop in Stop also relies on the list getting shorter.
    std::erase(server.connections, &connection);
    if (server.ownClient == &connection) server.ownClient = nullptr;

    // The event comes first: anything that its handlers give to others outlives the connection.
    server.disconnected.Raise(connection);
    Peer::Current().Run("OnServerDisconnect", nullptr,
                        [&] { NetworkManager::Instance().OnServerDisconnect(connection); });
    // OnServerDisconnect can be overridden to keep objects; these go on without an owner. The loop
    // uses a copy because SetOwner can change the list.
    for (NetworkIdentity* identity : std::vector(connection._owned))
        if (identity->Owner() == &connection) ServerObjects::SetOwner(identity->gameObject, nullptr);
    connection._ready = connection._joining = false;
    // Only marks the end. The object itself stays in `all` until a later ReceiveAll, for callers
    // that still hold it.
    connection.EndLife();
}

void NetworkServer::ConnectOwnClient() {
    auto connection = std::make_unique<Connection>(Connection::ToClient, 0, "localhost", true);
    // Set before Add, whose hooks can already ask for OwnClient.
    s_server->ownClient = connection.get();
    Add(std::move(connection));
}

// Scenes

void NetworkServer::BeginSceneChange(const std::string& name) {
    ServerState& server = *s_server;
    server.changingScene = true;
    server.scene = name;
    for (Connection* connection : server.connections)
        connection->_ready = false; // they aren't told about any more objects
}

bool NetworkServer::IsChangingScene() { return s_server->changingScene; }

void NetworkServer::EndSceneChange() {
    ServerState& server = *s_server;
    // Cleared before anything is sent, since Receive drops Loaded messages as long as it is set.
    server.changingScene = false;
    // Connections that aren't authenticated yet get the scene from Accept later.
    for (Connection* connection : std::vector(server.connections))
        if (connection->_authenticated) SendScene(*connection);
}

// The session

void NetworkServer::Start(Transport* transport) {
    ServerState& server = *s_server;
    server.active = true;
    server.transport = transport;
    // Without a transport, the session has just the host's own client, and no notices arrive.
    if (!transport) return;
    // The callbacks do no more than queue, so connections and game code aren't touched from inside
    // the transport.
    transport->onServerConnected = [&server](int id, const std::string& address) {
        server.notices.push_back({ServerNotice::Connected, id, address});
    };
    transport->onServerData = [&server](int id, ByteSpan bytes, int channel) {
        server.notices.push_back(
            {ServerNotice::Data, id, {}, ByteBuffer(bytes.begin(), bytes.end()), channel});
    };
    transport->onServerDisconnected = [&server](int id) {
        server.notices.push_back({ServerNotice::Disconnected, id});
    };
    transport->onServerError = [](int id, const std::string& reason) {
        LogWarning("[NetworkServer] connection {}: {}", id, reason);
    };
    // Started last, so that the callbacks are in place for whatever it reports first.
    transport->ServerStart();
}

void NetworkServer::Stop() {
    ServerState& server = *s_server;
    if (server.transport) {
        CloseBlocks(); // sends the last messages, such as why the session ends
        server.transport->ServerLateUpdate();
    }
    while (!server.connections.empty()) Remove(*server.connections.back());
    // Objects go after the connections, whose hooks still work with them. The session counts as
    // active until both are done, so functions that need a server can be called from those hooks.
    ServerObjects::RemoveAll();
    if (server.transport) server.transport->ServerStop();
    server.active = false;
    server.transport = nullptr;
    server.notices.clear();
    // Handlers last for one session. They have to be set again for the next, for instance in
    // OnStartServer, which runs after Start.
    server.handlers.clear();
    server.scene.clear();
    server.changingScene = false;
    OwnClientQueue::Clear();
}

void NetworkServer::ReceiveAll() {
    ServerState& server = *s_server;
    // Ended connections are freed here, before any message of this frame is handled, and even
    // without a transport. A connection that ends further down therefore remains usable until the
    // next call.
    std::erase_if(server.all, [](const auto& connection) { return !connection->IsAlive(); });
    if (!server.transport) return;
    server.transport->ServerEarlyUpdate();
    std::vector<ServerNotice> notices;
    // Taken out as a whole: notices that arrive while handlers run go into the emptied list and
    // wait for the next frame, and the loop's own list doesn't change.
    notices.swap(server.notices);
    // Each message is a piece of game code of its own: the host's own client gets what it sends right after.
    auto run = [](auto&& function) { Peer::Current().Run("network", nullptr, function); };
    for (ServerNotice& notice : notices) {
        if (!server.active) return; // a handler has ended the session
        if (notice.kind == ServerNotice::Connected) {
            run([&] {
                Add(std::make_unique<Connection>(Connection::ToClient, notice.connection, notice.address,
                                                 false));
            });
            continue;
        }
        Connection* connection = FindConnection(notice.connection);
        // Notices can remain for a connection that an earlier one in this list has ended. They are
        // dropped.
        if (!connection) continue;
        if (notice.kind == ServerNotice::Disconnected) {
            run([&] { Remove(*connection); });
            continue;
        }
        connection->_heardAt = Time::Unscaled();
        auto handle = [&](ByteSpan message) {
            // Several messages can come in one piece. If one of them ends the connection, those
            // after it are skipped.
            if (connection->IsAlive()) run([&] { Receive(*connection, message); });
        };
        // On a virtual clock, a run always gives the same result, so the time that messages take doesn't
        // count.
        auto begin = std::chrono::steady_clock::now();
        try {
            ByteBuffer block;
            // An unreliable piece is complete in itself. Others go through the inbox, and there
            // are messages to handle only when it returns a block.
            if (notice.channel == Transport::Unreliable)
                ForEachMessage(notice.bytes, handle);
            else if (connection->_traffic->inbox.Add(notice.bytes, block))
                ForEachMessage(block, handle);
        } catch (const WireError& error) {
            connection->CountMalformed(error.what());
        }
        // Covers unpacking as well as handling, and is charged even if the data was malformed. The
        // client's next message meets the result in Receive.
        if (Peer::Current().options.realTime)
            server.seconds.Take(
                *connection, std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count());
    }
}

void NetworkServer::SendAll() {
    ServerState& server = *s_server;
    double now = Time::Unscaled();
    // The millisecond of slack is for frames that come a little early: at 60 a second they are
    // 16.7 ms apart, and 15.7 ms suffice. At 144 a second, 6.9 ms apart, the third frame is the
    // first past the limit, at 20.8 ms.
    bool closes = server.active && now - server.lastBlock > ShortestBlock - 0.001;
    if (closes) {
        server.lastBlock = now;
        CloseBlocks();
    }
    if (!server.transport) return;
    // Called in each frame of a session with a transport, whether or not a block was closed.
    server.transport->ServerLateUpdate();
    // Connections that are due to end wait for a frame that closes a block, so that their last
    // messages go out before them. A negative _disconnectAt means that no end is planned.
    if (!closes) return;
    for (Connection* connection : server.connections) // everything that was sent to them has gone out
        if (connection->_disconnectAt >= 0 && connection->_disconnectAt <= now)
            server.transport->ServerDisconnect(connection->id);
}

void NetworkServer::CloseBlocks() {
    ServerState& server = *s_server;
    // Comes before the flush, so that this frame's changes are part of the block.
    ServerObjects::SendChanges();
    for (Connection* connection : server.connections) {
        // Besides having no use for the transport, the own client is the only connection when
        // there is none, so the null pointer below is never followed.
        if (connection->IsLocal()) continue;
        connection->_traffic->outbox.Flush(*server.transport, [&](ByteSpan bytes, int channel) {
            server.transport->ServerSend(connection->id, bytes, channel);
        });
    }
}

// Both run without a session too: with no transport they return early, and SendAll closes no block
// unless the server is active.
struct ServerFrame {
    static void Receive() { NetworkServer::ReceiveAll(); }
    static void Send() { NetworkServer::SendAll(); }
};
static FrameHook s_serverReceive(FrameStep::Receive, "Network: server", &ServerFrame::Receive);
static FrameHook s_serverSend(FrameStep::Send, "Network: server", &ServerFrame::Send, 1);
