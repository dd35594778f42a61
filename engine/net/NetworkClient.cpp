#include "engine/net/NetworkClient.h"

#include "engine/base/Log.h"
#include "engine/data/Wire.h"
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

#include <deque>
#include <unordered_map>

namespace {

struct Notice {
    enum Kind { Connected, Data, Disconnected } kind;
    ByteBuffer bytes = {};
    int channel = 0;
};

struct MessageHandler {
    Hears hears;
    std::function<std::function<void()>(WireReader&)> read;
};

struct ClientState {
    Transport* transport = nullptr; // none on the host
    std::vector<Notice> notices;
    std::deque<ByteBuffer> waiting; // messages that arrived while a scene loads

    std::unique_ptr<Connection> server;
    std::vector<std::unique_ptr<Connection>> ended; // code may still be inside them
    bool connected = false;
    bool ready = false;
    bool loadingScene = false;

    std::map<uint32_t, NetworkIdentity*> spawned;
    NetworkIdentity* localPlayer = nullptr;
    std::unordered_map<MessageId, std::shared_ptr<MessageHandler>> handlers;
};
PeerLocal<ClientState> s_client;
}

bool NetworkClient::IsActive() { return s_client->server != nullptr; }

bool NetworkClient::IsConnected() { return s_client->connected; }

bool NetworkClient::IsReady() {
    Connection* own = NetworkServer::OwnClient();
    return s_client->ready && (!own || own->IsReady());
}

bool NetworkClient::IsLoadingScene() { return s_client->loadingScene; }

Connection& NetworkClient::Server() {
    if (!s_client->server) throw std::logic_error("there is no connection to a server");
    return *s_client->server;
}

NetworkIdentity* NetworkClient::LocalPlayer() {
    Connection* own = NetworkServer::OwnClient();
    return own ? own->Player() : s_client->localPlayer;
}

const std::map<uint32_t, NetworkIdentity*>& NetworkClient::Spawned() { return s_client->spawned; }

NetworkIdentity* NetworkClient::Find(uint32_t netId) {
    auto found = s_client->spawned.find(netId);
    return found == s_client->spawned.end() ? nullptr : found->second;
}

void NetworkClient::SetHandler(MessageId id, Hears hears, Handler handler) {
    if (handler)
        s_client->handlers[id] = std::make_shared<MessageHandler>(hears, std::move(handler));
    else
        s_client->handlers.erase(id);
}

// What the server sends

void NetworkClient::Receive(ByteSpan message) {
    ClientState& client = *s_client;
    if (!client.server) return;
    WireReader reader(message, &NetworkReferences());
    try {
        MessageId id = reader.Fixed16();
        if (id == SessionMessage::Ping || id == SessionMessage::Pong)
            return NetworkClock::Receive(*client.server, id, reader);
        if (id == SessionMessage::Call) return ReceiveCall(reader);
        if (id == SessionMessage::Spawn || id == SessionMessage::Start) return ReceiveObjects(reader);
        if (id == SessionMessage::Scene) return ReceiveScene(reader);
        if (id == SessionMessage::State || id == SessionMessage::Owner || id == SessionMessage::Destroy) {
            auto netId = uint32_t(reader.VarUint());
            NetworkIdentity* identity = Find(netId);
            if (identity && id == SessionMessage::State)
                identity->ReadChanges(reader);
            else if (identity && id == SessionMessage::Owner)
                SetOwned(*identity, reader.Bool());
            else if (identity)
                Destroy(identity->gameObject);
            else if (id == SessionMessage::Owner && !NetworkServer::IsActive())
                LogWarning("[NetworkClient] dropped the ownership of unknown object {}", netId);
            return;
        }

        auto found = client.handlers.find(id);
        if (found == client.handlers.end()) {
            LogWarning("[NetworkClient] dropped {}: nobody handles it", NameOfMessage(id));
            return;
        }
        std::shared_ptr<MessageHandler> handler = found->second; // held: it may remove itself
        if (!client.server->_authenticated && handler->hears != Hears::Everyone) {
            LogWarning("[NetworkClient] dropped {}: not authenticated", NameOfMessage(id));
            return;
        }
        std::function<void()> handle = handler->read(reader);
        if (reader.Remaining()) throw WireError("bytes are left at the end");
        Peer::Current().Run(NameOfMessage(id).c_str(), nullptr, handle);
    } catch (const WireError& error) {
        if (client.server) client.server->CountMalformed(error.what());
    }
}

void NetworkClient::ReceiveCall(WireReader& reader) {
    NetworkIdentity* identity = Find(uint32_t(reader.VarUint()));
    if (!identity) return; // it has ended here, or an unreliable call overtook it
    size_t component = reader.Byte(), number = reader.Byte();
    Ref<NetworkComponent> target;
    if (component < identity->_components.size()) target = identity->_components[component];
    if (!target) {
        LogWarning("[NetworkClient] dropped a call to '{}': missing component {}", identity->gameObject.name,
                   component);
        return;
    }
    const Call& call = target->FindCall(number);
    if (call.kind == Call::Command) {
        LogError("Command {} called on client.", call.name);
        return;
    }
    call.Run(*target, *s_client->server, reader);
}

// Objects

// Makes an object that the server has spawned, or takes the one that waits in the scene. Its Awake runs.
static NetworkIdentity* MakeObject(WireReader& reader, NetworkIdentity* known) {
    bool active = reader.Bool();
    uint64_t sceneId = reader.Fixed64();
    uint32_t assetId = reader.Fixed32();
    Vector3 position, scale;
    Quaternion rotation;
    TypeOf<Vector3>().Read(reader, &position);
    TypeOf<Quaternion>().Read(reader, &rotation);
    TypeOf<Vector3>().Read(reader, &scale);

    World& world = World::Current();
    GameObject* object = known ? &known->gameObject : nullptr;
    if (!object && sceneId) {
        if (NetworkIdentity* waiting = SceneObjects::Take(sceneId)) object = &waiting->gameObject;
    } else if (const GameObject* original = object ? nullptr : NetworkTemplates::Find(assetId)) {
        object = &World::CopyAsleep(*original, nullptr, false);
        world.PlaceInScene(*object, &Scenes::Active());
    }
    if (!object) {
        LogError(
            "[NetworkClient] the server spawned an object that is unknown here: scene id {}, asset id {}",
            sceneId, assetId);
        return nullptr;
    }
    object->transform.SetPose(position, rotation);
    object->transform.SetLocalScale(scale);
    if (object->IsActiveSelf() == active)
        world.UpdateActivity({object});
    else
        object->SetActive(active);
    return object->Get<NetworkIdentity>();
}

// In a batch, all objects exist with their state before the first change hook, and all change hooks run
// before the first OnClientStart.
void NetworkClient::ReceiveObjects(WireReader& reader) {
    ClientState& client = *s_client;
    std::vector<StartingObject> objects;
    std::vector<ByteSpan> states;
    while (reader.Remaining()) {
        auto netId = uint32_t(reader.VarUint());
        bool owned = reader.Bool(), isPlayer = reader.Bool();
        if (NetworkServer::IsActive()) { // the host has its objects already
            if (NetworkIdentity* identity = NetworkServer::Find(netId))
                objects.push_back({identity, owned, isPlayer});
            continue;
        }
        NetworkIdentity* identity = MakeObject(reader, Find(netId));
        ByteSpan state = reader.Raw(reader.VarUint() - 1);
        if (!identity) continue;
        identity->_netId = netId;
        identity->_spawned = true;
        client.spawned[netId] = identity;
        if (isPlayer) client.localPlayer = identity;
        objects.push_back({identity, owned, isPlayer});
        states.push_back(state);
    }

    // The first batch is the whole world: what else is left of an earlier scene has ended meanwhile.
    if (!client.ready && !NetworkServer::IsActive() && client.spawned.size() > objects.size())
        for (auto& [netId, identity] : std::map(client.spawned))
            if (std::none_of(objects.begin(), objects.end(),
                             [&](auto& object) { return object.identity == identity; }))
                Destroy(identity->gameObject);
    client.ready = true;

    NetworkIdentity::WaitingHooks hooks;
    for (size_t i = 0; i < states.size(); ++i) {
        if (!objects[i].identity) continue;
        WireReader state(states[i], reader.references);
        try {
            objects[i].identity->ReadState(state, hooks);
        } catch (const WireError& error) {
            LogError("[NetworkClient] the state of '{}' cannot be read: {}",
                     objects[i].identity->gameObject.name, error.what());
        }
    }
    NetworkIdentity::RunHooks(hooks);
    StartObjects(objects);
}

void NetworkClient::StartObjects(const std::vector<StartingObject>& objects) {
    for (const StartingObject& object : objects)
        if (object.identity) s_client->spawned[object.identity->_netId] = object.identity.Get();
    for (const StartingObject& object : objects) {
        if (!object.identity) continue; // a hook has destroyed it
        bool isNew = !std::exchange(object.identity->_started, true);
        if (isNew) object.identity->CallEach("OnClientStart", &NetworkComponent::OnClientStart);
        if (object.identity) SetOwned(*object.identity, object.owned);
        if (isNew && object.isPlayer && object.identity)
            object.identity->CallEach("OnLocalPlayerStart", &NetworkComponent::OnLocalPlayerStart);
    }
}

void NetworkClient::SetOwned(NetworkIdentity& identity, bool owned) {
    if (identity._owned == owned) return;
    identity._owned = owned;
    if (!NetworkServer::IsActive()) identity.CallEach("OnOwnerChanged", &NetworkComponent::OnOwnerChanged);
    if (owned)
        identity.CallEach("OnAuthorityGained", &NetworkComponent::OnAuthorityGained);
    else
        identity.CallEach("OnAuthorityLost", &NetworkComponent::OnAuthorityLost);
}

// The object is about to be destroyed, or the session ends.
void NetworkClient::Remove(NetworkIdentity& identity) {
    ClientState& client = *s_client;
    if (std::exchange(identity._started, false))
        identity.CallEach("OnClientStop", &NetworkComponent::OnClientStop);
    client.spawned.erase(identity._netId);
    if (client.localPlayer == &identity) client.localPlayer = nullptr;
    identity._owned = false;
    if (!NetworkServer::IsActive()) identity._spawned = false;
}

void NetworkClient::SendCommand(NetworkComponent& component, const Call& call, const void* const* arguments) {
    NetworkIdentity& identity = component.Identity();
    const char* reason = !IsReady()                                                 ? "not ready"
                         : !identity._spawned                                       ? "object not spawned"
                         : !(call.options & Call::AnyClient) && !identity.IsOwner() ? "without authority"
                                                                                    : nullptr;
    if (reason) {
        LogWarning("[NetworkClient] {} to '{}' not sent: {}", call.name, identity.gameObject.name, reason);
        return;
    }
    WireWriter writer;
    writer.references = &NetworkReferences();
    writer.Fixed16(SessionMessage::Call);
    writer.VarUint(identity._netId);
    call.Write(writer, component, arguments);
    Server().Write(writer.bytes, call.options & Call::Unreliable ? Channel::Unreliable : Channel::Reliable);
}

// Scenes

void NetworkClient::ReceiveScene(WireReader& reader) {
    std::string name;
    reader.Text(name);
    s_client->ready = false;
    if (!NetworkServer::IsActive()) {
        s_client->loadingScene = !name.empty();
        if (!name.empty()) return Scenes::LoadSoon(name);
        SceneObjects::Hide(Scenes::Active());
    }
    FinishScene();
}

// Plain objects of the scene have had their Start before the server hears that the scene is there.
void NetworkClient::FinishScene() {
    s_client->loadingScene = false;
    World::Current().RunStarts();
    WireWriter writer;
    writer.Fixed16(SessionMessage::Loaded);
    Server().Write(writer.bytes);
}

// The session

void NetworkClient::Connect(Transport& transport, const std::string& address) {
    ClientState& client = *s_client;
    client.server = std::make_unique<Connection>(Connection::ToServer, 0, address, false);
    client.transport = &transport;
    transport.onClientConnected = [&client] { client.notices.push_back({Notice::Connected}); };
    transport.onClientData = [&client](ByteSpan bytes, int channel) {
        client.notices.push_back({Notice::Data, ByteBuffer(bytes.begin(), bytes.end()), channel});
    };
    transport.onClientDisconnected = [&client] { client.notices.push_back({Notice::Disconnected}); };
    transport.onClientError = [](const std::string& reason) { LogWarning("[NetworkClient] {}", reason); };
    transport.ClientConnect(address);
}

void NetworkClient::ConnectToOwnServer() {
    s_client->server = std::make_unique<Connection>(Connection::ToServer, 0, "localhost", true);
}

void NetworkClient::Connected() {
    s_client->connected = true;
    NetworkManager::Instance().AuthenticateClient();
}

void NetworkClient::Accept() {
    if (std::exchange(Server()._authenticated, true)) return;
    Peer::Current().Run("OnClientConnect", nullptr, [] { NetworkManager::Instance().OnClientConnect(); });
}

void NetworkClient::Stop() {
    ClientState& client = *s_client;
    if (!client.server) return;
    if (client.transport) client.transport->ClientDisconnect();
    if (!NetworkServer::IsActive()) {
        // Objects of the scene go with it; those made by the server end now.
        while (!client.spawned.empty()) {
            NetworkIdentity& identity = *client.spawned.begin()->second;
            if (identity.SceneId()) {
                Remove(identity);
                identity._netId = 0;
            } else {
                Destroy(identity.gameObject);
            }
        }
    }
    client.server->EndLife();
    client.ended.push_back(std::move(client.server));
    client.transport = nullptr;
    client.connected = client.ready = client.loadingScene = false;
    client.notices.clear();
    client.waiting.clear();
    client.handlers.clear();
    NetworkClock::Reset();
}

void NetworkClient::ReceiveAll() {
    ClientState& client = *s_client;
    if (!client.transport) return;
    client.transport->ClientEarlyUpdate();
    HandleWaiting();
    std::vector<Notice> notices;
    notices.swap(client.notices);
    for (Notice& notice : notices) {
        if (!client.server) return;
        if (notice.kind == Notice::Connected) {
            Peer::Current().Run("network", nullptr, &Connected);
        } else if (notice.kind == Notice::Disconnected) {
            client.loadingScene = false; // what was sent before the end still counts, such as its reason
            HandleWaiting();
            Peer::Current().Run("network", nullptr, [] { NetworkManager::Instance().StopClient(); });
        } else {
            try {
                ByteBuffer block;
                if (notice.channel == Transport::Unreliable)
                    ForEachMessage(notice.bytes, &Handle);
                else if (client.server->_traffic->inbox.Add(notice.bytes, block))
                    ForEachMessage(block, &Handle);
            } catch (const WireError& error) {
                if (client.server) client.server->CountMalformed(error.what());
            }
        }
    }
}

// Each message is a piece of game code by itself. While a scene loads, all others wait.
void NetworkClient::Handle(ByteSpan message) {
    if (s_client->loadingScene)
        s_client->waiting.emplace_back(message.begin(), message.end());
    else
        Peer::Current().Run("network", nullptr, [&] { Receive(message); });
}

void NetworkClient::HandleWaiting() {
    std::deque<ByteBuffer>& waiting = s_client->waiting;
    while (!waiting.empty() && !s_client->loadingScene) {
        ByteBuffer message = std::move(waiting.front());
        waiting.pop_front();
        Handle(message);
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
    double disconnectAt = client.server->_disconnectAt;
    if (disconnectAt >= 0 && disconnectAt <= Time::Unscaled())
        Peer::Current().Run("network", nullptr, [] { NetworkManager::Instance().StopClient(); });
}

struct ClientFrame {
    static void Receive() { NetworkClient::ReceiveAll(); }
    static void Send() { NetworkClient::SendAll(); }
};
static FrameHook s_receive(FrameStep::Receive, "Network: client", &ClientFrame::Receive, 1);
static FrameHook s_send(FrameStep::Send, "Network: client", &ClientFrame::Send, 1);
