/*
 * Takes what the transport reports and works through it once a frame: the callbacks store notices,
 * and ReceiveAll turns them into messages that pass through Handle and HandleNow to Receive.
 * Messages that can't run yet, because a scene is loading or earlier ones took too long, queue up
 * and are handled later in their order. SendAll flushes what was written and carries out a planned
 * disconnect. The state belongs to the current peer; without a transport, as on the host, both
 * frame steps return early.
 */
#include "engine/net/NetworkClient.h"

#include "engine/base/Lifeline.h"
#include "engine/base/Log.h"
#include "engine/data/Wire.h"
#include "engine/net/ClientObjects.h"
#include "engine/net/ConnectionTraffic.h"
#include "engine/net/NetworkClock.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkManager.h"
#include "engine/net/NetworkReferences.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/NetworkTemplates.h"
#include "engine/net/OwnClientQueue.h"
#include "engine/net/SceneObjects.h"
#include "engine/net/SessionMessages.h"
#include "engine/objects/FrameOrder.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Scene.h"
#include "engine/objects/Time.h"
#include "engine/objects/World.h"
#include "engine/transport/Transport.h"

#include <chrono>
#include <deque>
#include <unordered_map>

namespace {

struct ClientNotice {
    enum Kind { Connected, Data, Disconnected } kind;
    ByteBuffer bytes = {};
    int channel = 0;
};

// Reading is separate from running, so that Receive can reject a message with bytes left over
// before its handler sees it.
struct ClientHandler {
    Hears hears;
    std::function<std::function<void()>(WireReader&)> read;
};

using Clock = std::chrono::steady_clock;

struct ClientState {
    Transport* transport = nullptr; // null on the host
    std::vector<ClientNotice> notices;
    std::deque<ByteBuffer> waiting; // messages for later
    // The sum of size plus Overhead over the queue. Handle adds and HandleWaiting subtracts the
    // same amount; if they differed, the limit would drift.
    size_t waitingBytes = 0;
    Clock::time_point busySince;  // when this frame started to handle them
    Clock::time_point restsUntil; // after a frame that they made too long
    bool wasAway = false;         // in the last frame

    std::unique_ptr<Connection> server;
    std::vector<std::unique_ptr<Connection>> ended; // code may still be inside them
    bool connected = false;
    // Stop leaves it alone, so that it can still be read afterwards; the next Connect sets it
    // back.
    ClientFault fault = ClientFault::Other;
    bool loadingScene = false;
    std::unordered_map<MessageId, std::shared_ptr<ClientHandler>> handlers;
};
PeerLocal<ClientState> s_client;
}

bool NetworkClient::IsActive() { return s_client->server != nullptr; }

bool NetworkClient::IsConnected() { return s_client->connected; }

ClientFault NetworkClient::Fault() { return s_client->fault; }

bool NetworkClient::IsReady() {
    Connection* own = NetworkServer::OwnClient();
    return ClientObjects::AreThere() && (!own || own->IsReady());
}

bool NetworkClient::IsLoadingScene() { return s_client->loadingScene; }

Connection& NetworkClient::Server() {
    if (!s_client->server) throw std::logic_error("there is no connection to a server");
    return *s_client->server;
}

NetworkIdentity* NetworkClient::LocalPlayer() {
    Connection* own = NetworkServer::OwnClient();
    return own ? own->Player() : ClientObjects::LocalPlayer();
}

const std::map<uint32_t, NetworkIdentity*>& NetworkClient::Spawned() { return ClientObjects::All(); }

NetworkIdentity* NetworkClient::Find(uint32_t netId) { return ClientObjects::Find(netId); }

// An empty function removes the handler, which is what StopHearing passes. Replacing one makes a
// new ClientHandler, so one that is just running stays as it is.
void NetworkClient::SetHandler(MessageId id, Hears hears, Handler handler) {
    if (handler)
        s_client->handlers[id] = std::make_shared<ClientHandler>(hears, std::move(handler));
    else
        s_client->handlers.erase(id);
}

// Messages from the server

void NetworkClient::Receive(ByteSpan message) {
    ClientState& client = *s_client;
    if (!client.server) return;
    WireReader reader(message, &NetworkReferences());
    try {
        MessageId id = reader.Fixed16();
        if (id == SessionMessage::Ping || id == SessionMessage::Pong)
            return NetworkClock::Receive(*client.server, id, reader);
        if (id == SessionMessage::Scene) return ReceiveScene(reader);
        if (ClientObjects::Receive(id, reader)) return;

        auto found = client.handlers.find(id);
        if (found == client.handlers.end()) {
            LogWarning("[NetworkClient] dropped {}: nobody handles it", NameOfMessage(id));
            return;
        }
        std::shared_ptr<ClientHandler> handler = found->second; // kept alive, since it can remove itself
        if (!client.server->_authenticated && handler->hears != Hears::Everyone) {
            LogWarning("[NetworkClient] dropped {}: not authenticated", NameOfMessage(id));
            return;
        }
        // The returned function refers to the one stored in the handler, so the shared pointer has
        // to outlive the call below, even if that call removes or replaces the handler.
        std::function<void()> handle = handler->read(reader);
        if (reader.Remaining()) throw WireError("bytes are left at the end");
        Peer::Current().Run(NameOfMessage(id).c_str(), nullptr, handle);
    } catch (const WireError& error) {
        if (client.server) client.server->CountMalformed(error.what());
    }
}

// Scenes

void NetworkClient::ReceiveScene(WireReader& reader) {
    // With a name, a remote client starts loading and returns without FinishScene, so loadingScene
    // holds back the messages that follow. With an empty name, or on the host, nothing is loaded
    // and the server gets its answer at once.
    std::string name = reader.Text();
    if (!NetworkServer::IsActive() && !NetworkManager::Instance().MayPlayIn(name))
        throw WireError("a scene that is not for sessions");
    ClientObjects::Expect();
    if (!NetworkServer::IsActive()) {
        s_client->loadingScene = !name.empty();
        if (!name.empty()) return Scenes::LoadSoon(name);
        SceneObjects::Hide(Scenes::Active());
    }
    FinishScene();
}

// Plain objects in the scene have had their Start before the server is told that it is loaded.
void NetworkClient::FinishScene() {
    s_client->loadingScene = false;
    World::Current().RunStarts();
    WireWriter writer;
    writer.Fixed16(SessionMessage::Loaded);
    Server().Write(writer.bytes);
}

// The session

void NetworkClient::Connect(Transport& transport, const std::string& address) {
    // The callbacks keep a reference to this peer's state instead of asking s_client, whose answer
    // depends on the peer that is current when they are called.
    ClientState& client = *s_client;
    client.server = std::make_unique<Connection>(Connection::ToServer, 0, address, false);
    client.transport = &transport;
    transport.onClientConnected = [&client] { client.notices.push_back({ClientNotice::Connected}); };
    transport.onClientData = [&client](ByteSpan bytes, int channel) {
        client.notices.push_back({ClientNotice::Data, ByteBuffer(bytes.begin(), bytes.end()), channel});
    };
    transport.onClientDisconnected = [&client] { client.notices.push_back({ClientNotice::Disconnected}); };
    client.fault = ClientFault::Other;
    transport.onClientError = [&client](ClientFault fault, const std::string& reason) {
        client.fault = fault;
        LogWarning("[NetworkClient] {}", reason);
    };
    // Comes last, since the transport may report something during this very call, and by then the
    // callbacks and the reset fault have to be in place.
    transport.ClientConnect(address);
}

// Leaves the transport null, by which ReceiveAll and SendAll know that they have no network to
// serve.
void NetworkClient::ConnectToOwnServer() {
    s_client->server = std::make_unique<Connection>(Connection::ToServer, 0, "localhost", true);
}

void NetworkClient::Connected() {
    s_client->connected = true;
    NetworkManager::Instance().AuthenticateClient();
}

// Can be called again: the exchange lets OnClientConnect run once per connection. Until then,
// Receive drops messages whose handlers hear only an authenticated server.
void NetworkClient::Accept() {
    if (std::exchange(Server()._authenticated, true)) return;
    Peer::Current().Run("OnClientConnect", nullptr, [] { NetworkManager::Instance().OnClientConnect(); });
}

void NetworkClient::Stop() {
    ClientState& client = *s_client;
    if (!client.server) return;
    if (client.transport) client.transport->ClientDisconnect();
    // The connection is still in place here, so IsActive is true for any code that runs as the
    // objects go.
    ClientObjects::RemoveAll();
    client.server->EndLife();
    // Stop can be called from a handler, while Receive and ReceiveAll still use the connection. So
    // it is only put aside, and the next ReceiveAll destroys it.
    client.ended.push_back(std::move(client.server));
    client.transport = nullptr;
    client.connected = client.loadingScene = false;
    // Comes after ClientDisconnect, during which the transport may add a last notice that must not
    // reach the next session.
    client.notices.clear();
    client.waiting.clear();
    client.waitingBytes = 0;
    client.restsUntil = {};
    client.handlers.clear();
    NetworkClock::Reset();
}

void NetworkClient::ReceiveAll() {
    ClientState& client = *s_client;
    client.ended.clear();
    if (!client.transport) {
        // The first frame at home takes down the other player's world, which can be too much as well.
        if (!std::exchange(client.wasAway, false)) Lifeline::LetGo();
        return;
    }
    client.wasAway = true;
    if (Peer::Current().options.realTime) Lifeline::Hold();
    client.transport->ClientEarlyUpdate();
    client.busySince = Clock::now();
    HandleWaiting();
    std::vector<ClientNotice> notices;
    notices.swap(client.notices);
    // A handler can end the session, and even start another, for which the rest isn't meant.
    Connection* server = client.server.get();
    // Compared for each message, since one block can hold several. The address identifies the
    // session: Stop keeps the old connection until the next ReceiveAll, so a new one can't get the
    // same address before that.
    auto handle = [&](ByteSpan message) {
        if (client.server.get() == server) Handle(message);
    };
    for (ClientNotice& notice : notices) {
        if (client.server.get() != server) return;
        server->_heardAt = Time::Unscaled();
        if (notice.kind == ClientNotice::Connected) {
            Peer::Current().Run("network", nullptr, &Connected);
        } else if (notice.kind == ClientNotice::Disconnected) {
            // Messages sent before the end still count, such as the reason for it; but not objects without
            // their scene.
            if (std::exchange(client.loadingScene, false)) ClientObjects::RemoveAll();
            // Moving both to now ends a rest and gives the waiting messages a full second of their
            // own. If they use that up too, a new rest begins and the remaining ones stay in the
            // queue.
            client.busySince = client.restsUntil = Clock::now();
            HandleWaiting();
            client.connected = false;
            server->EndLife(); // anything sent from now on goes nowhere
            Peer::Current().Run("network", nullptr, [] { NetworkManager::Instance().OnServerGone(); });
        } else {
            // Unreliable bytes are split into messages as they came. Others go through the inbox,
            // and messages are read from the block only when Add returns true. A malformed notice
            // is counted, and the loop goes on with the next.
            try {
                ByteBuffer block;
                if (notice.channel == Transport::Unreliable)
                    ForEachMessage(notice.bytes, handle);
                else if (server->_traffic->inbox.Add(notice.bytes, block))
                    ForEachMessage(block, handle);
            } catch (const WireError& error) {
                server->CountMalformed(error.what());
            }
        }
    }
}

// While a scene loads, all messages wait.
static bool MustWait() { return s_client->loadingScene || Clock::now() < s_client->restsUntil; }

// Each message is a piece of game code of its own. A modified server could send so many, or such slow ones,
// that one frame would last for hours, or each for seconds. So the rest waits for as long as these took,
// which lets the player leave. On a virtual clock this time doesn't count.
void NetworkClient::HandleNow(ByteSpan message) {
    constexpr auto Longest = std::chrono::seconds(1);
    Peer::Current().Run("network", nullptr, [&] { Receive(message); });
    Clock::time_point now = Clock::now();
    // Counted from the start of the frame's handling, not per message. Of three that take 0.4
    // seconds each, the third passes the limit at 1.2 seconds, and the queue then rests for
    // another 1.2.
    Clock::duration took = now - s_client->busySince;
    if (Peer::Current().options.realTime && took > Longest) s_client->restsUntil = now + took;
}

constexpr size_t MostWaitingBytes = 16 * LargestFromServer; // as much as the largest block
constexpr size_t Overhead = 64;                             // of a waiting message

void NetworkClient::Handle(ByteSpan message) {
    ClientState& client = *s_client;
    // A message runs at once only if none is waiting, or it would overtake the older ones.
    if (client.waiting.empty() && !MustWait()) return HandleNow(message);
    if (client.server->IsEnding()) return;
    client.waiting.emplace_back(message.begin(), message.end());
    client.waitingBytes += message.size() + Overhead;
    if (client.waitingBytes <= MostWaitingBytes) return;
    LogError("[NetworkClient] left: the server sends more than can be handled");
    client.server->Disconnect();
}

void NetworkClient::HandleWaiting() {
    std::deque<ByteBuffer>& waiting = s_client->waiting;
    // MustWait is asked again before each message, since the last one may have begun to load a
    // scene or used up the frame's second.
    while (!waiting.empty() && !MustWait()) {
        // Taken out before it is handled: its handler can call Stop, which clears the queue and
        // would destroy the bytes that are being read.
        ByteBuffer message = std::move(waiting.front());
        waiting.pop_front();
        s_client->waitingBytes -= message.size() + Overhead;
        HandleNow(message);
    }
}

void NetworkClient::SendAll() {
    ClientState& client = *s_client;
    if (!client.transport) return;
    if (client.connected)
        client.server->_traffic->outbox.Flush(*client.transport, [&](ByteSpan bytes, int channel) {
            client.transport->ClientSend(bytes, channel);
        });
    client.transport->ClientLateUpdate();
    // A negative value means that no disconnect is planned. It is looked at after the flush, so
    // that the last messages are handed to the transport before StopClient.
    double disconnectAt = client.server->_disconnectAt;
    if (disconnectAt >= 0 && disconnectAt <= Time::Unscaled())
        Peer::Current().Run("network", nullptr, [] { NetworkManager::Instance().StopClient(); });
}

struct ClientFrame {
    static void Receive() { NetworkClient::ReceiveAll(); }
    static void Send() { NetworkClient::SendAll(); }
};
static FrameHook s_clientReceive(FrameStep::Receive, "Network: client", &ClientFrame::Receive, 1);
static FrameHook s_clientSend(FrameStep::Send, "Network: client", &ClientFrame::Send, 1);
