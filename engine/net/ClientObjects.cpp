#include "engine/net/ClientObjects.h"

#include "engine/base/Log.h"
#include "engine/data/Wire.h"
#include "engine/net/Blocks.h"
#include "engine/net/MovingPoses.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkReferences.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/NetworkTemplates.h"
#include "engine/net/SceneObjects.h"
#include "engine/net/SessionMessages.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Scene.h"
#include "engine/objects/World.h"

#include <chrono>

namespace {
using Clock = std::chrono::steady_clock;

struct State {
    std::map<uint32_t, NetworkIdentity*> spawned;
    NetworkIdentity* localPlayer = nullptr;
    bool expected = false; // their scene is loaded
    bool ready = false;
};
PeerLocal<State> s_state;
}

const std::map<uint32_t, NetworkIdentity*>& ClientObjects::All() { return s_state->spawned; }

NetworkIdentity* ClientObjects::Find(uint32_t netId) {
    auto found = s_state->spawned.find(netId);
    return found == s_state->spawned.end() ? nullptr : found->second;
}

NetworkIdentity* ClientObjects::LocalPlayer() { return s_state->localPlayer; }

bool ClientObjects::AreThere() { return s_state->ready; }

void ClientObjects::Expect() {
    s_state->expected = true;
    s_state->ready = false;
}

bool ClientObjects::Receive(MessageId id, WireReader& reader) {
    if (id == SessionMessage::Call) return ReceiveCall(reader), true;
    if (id == SessionMessage::Poses) return MovingPoses::Receive(reader), true;
    if (id == SessionMessage::Spawn || id == SessionMessage::Start) return ReceiveObjects(reader), true;
    if (id != SessionMessage::State && id != SessionMessage::Owner && id != SessionMessage::Destroy)
        return false;

    auto netId = uint32_t(reader.VarUint());
    NetworkIdentity* identity = Find(netId);
    if (identity && id == SessionMessage::State)
        identity->ReadChanges(reader);
    else if (identity && id == SessionMessage::Owner)
        SetOwned(*identity, reader.Bool());
    else if (identity && !identity->IsLoose())
        throw WireError(fmt::format("'{}' is there for good", identity->gameObject.name));
    else if (identity)
        Destroy(identity->gameObject);
    else if (id == SessionMessage::Owner && !NetworkServer::IsActive())
        LogWarning("[NetworkClient] dropped the ownership of unknown object {}", netId);
    return true;
}

static bool HasEnoughOf(const GameObject& original) {
    int most = original.Get<NetworkIdentity>()->most;
    return most && std::ranges::count_if(s_state->spawned, [&](const auto& each) {
                       return each.second->Template() == &original;
                   }) >= most;
}

// Creates an object that the server has spawned, or takes the one that waits in the scene. Objects that
// aren't loose stay as the scene has them.
static NetworkIdentity* MakeObject(WireReader& reader, NetworkIdentity* known) {
    uint64_t sceneId = reader.Fixed64();
    uint32_t assetId = reader.Fixed32();
    Vector3 position, scale;
    Quaternion rotation;
    TypeOf<Vector3>().Read(reader, &position);
    TypeOf<Quaternion>().Read(reader, &rotation);
    TypeOf<Vector3>().Read(reader, &scale);
    if (known) return known;

    auto place = [&](NetworkIdentity& identity) {
        identity.transform.SetPose(IsInWorld(position) ? position : Vector3(), rotation);
        constexpr float Largest = 10; // anything larger would touch the whole world
        identity.transform.SetLocalScale(scale.Length() < Largest ? scale : Vector3(1, 1, 1));
    };
    if (sceneId) {
        Ref<NetworkIdentity> identity = SceneObjects::Wake(sceneId);
        if (identity && identity->IsLoose()) place(*identity);
        if (identity) return identity.Get();
    } else if (const GameObject* original = NetworkTemplates::Find(assetId);
               original && !HasEnoughOf(*original)) {
        GameObject& object = World::CopyAsleep(*original, nullptr, false);
        World::Current().PlaceInScene(object, &Scenes::Active());
        place(*object.Get<NetworkIdentity>());
        World::Current().UpdateActivity({&object});
        return object.Get<NetworkIdentity>(); // null if its Awake has destroyed it
    }
    LogError("[NetworkClient] the server spawned an object that is unknown here, or too many: scene id {}, "
             "asset id {}",
             sceneId, assetId);
    return nullptr;
}

// Each new object takes longer, the more there are around it: with enough of them in one message, a modified
// server could keep this frame from ever ending. An honest world has a few hundred, created within a second.
static bool IsTooMuch(Clock::time_point begin) {
    constexpr size_t MostObjects = 4000;
    constexpr auto Longest = std::chrono::seconds(30);
    if (NetworkServer::IsActive()) return false;
    return s_state->spawned.size() > MostObjects ||
           (Peer::Current().options.realTime && Clock::now() - begin > Longest);
}

// Within a batch, all objects exist with their state before the first change hook runs, and all change hooks
// run before the first OnClientStart.
void ClientObjects::ReceiveObjects(WireReader& reader) {
    State& state = *s_state;
    if (!state.expected) throw WireError("objects without a scene");
    std::vector<Starting> objects;
    std::vector<ByteSpan> states;
    Clock::time_point begin = Clock::now();
    while (reader.Remaining()) {
        if (IsTooMuch(begin)) {
            Connection& server = NetworkClient::Server();
            if (!server.IsEnding())
                LogError("[NetworkClient] left: the server has more objects than any world");
            return server.Disconnect();
        }
        auto netId = uint32_t(reader.VarUint());
        bool owned = reader.Bool(), isPlayer = reader.Bool();
        if (NetworkServer::IsActive()) { // the host already has its objects
            if (NetworkIdentity* identity = NetworkServer::Find(netId))
                objects.push_back({identity, owned, isPlayer});
            continue;
        }
        NetworkIdentity* identity = MakeObject(reader, Find(netId));
        ByteSpan itsState = reader.Raw(reader.VarUint() - 1);
        if (identity) identity->WakeAll();
        if (!identity || !identity->IsAlive()) continue; // its Awake can have destroyed it
        // If it were known by two ids, only one of them would be removed with it.
        if (identity->_spawned) state.spawned.erase(identity->_netId);
        identity->_netId = netId;
        identity->_spawned = true;
        state.spawned[netId] = identity;
        if (isPlayer) state.localPlayer = identity;
        objects.push_back({identity, owned, isPlayer});
        states.push_back(itsState);
    }

    // The first batch is the whole world, so anything left of an earlier scene has ended in the meantime.
    if (!state.ready && !NetworkServer::IsActive() && state.spawned.size() > objects.size())
        for (auto& [netId, identity] : std::map(state.spawned))
            if (std::none_of(objects.begin(), objects.end(),
                             [&](auto& object) { return object.identity == identity; }))
                Destroy(identity->gameObject);
    if (!std::exchange(state.ready, true) && !NetworkServer::IsActive()) SceneObjects::WakeTheRest();

    NetworkIdentity::WaitingHooks hooks;
    for (size_t i = 0; i < states.size(); ++i) {
        if (!objects[i].identity) continue;
        WireReader itsState(states[i], reader.references);
        try {
            objects[i].identity->ReadState(itsState, hooks);
        } catch (const WireError& error) {
            LogError("[NetworkClient] the state of '{}' cannot be read: {}",
                     objects[i].identity->gameObject.name, error.what());
        }
    }
    NetworkIdentity::RunHooks(hooks);
    StartObjects(objects);
}

void ClientObjects::StartObjects(const std::vector<Starting>& objects) {
    // Hooks can destroy some, or end the session.
    auto isThere = [](const Starting& object) { return object.identity && object.identity->_spawned; };
    for (const Starting& object : objects)
        if (isThere(object)) s_state->spawned[object.identity->_netId] = object.identity.Get();
    for (const Starting& object : objects) {
        if (!isThere(object)) continue;
        bool isNew = !std::exchange(object.identity->_started, true);
        if (isNew) object.identity->CallEach("OnClientStart", &NetworkComponent::OnClientStart);
        if (isThere(object)) SetOwned(*object.identity, object.owned);
        if (isNew && object.isPlayer && isThere(object))
            object.identity->CallEach("OnLocalPlayerStart", &NetworkComponent::OnLocalPlayerStart);
    }
}

void ClientObjects::SetOwned(NetworkIdentity& identity, bool owned) {
    if (identity._owned == owned) return;
    identity._owned = owned;
    if (!NetworkServer::IsActive()) identity.CallEach("OnOwnerChanged", &NetworkComponent::OnOwnerChanged);
    if (owned)
        identity.CallEach("OnAuthorityGained", &NetworkComponent::OnAuthorityGained);
    else
        identity.CallEach("OnAuthorityLost", &NetworkComponent::OnAuthorityLost);
}

// The object is about to be destroyed, or the session is ending.
void ClientObjects::Remove(NetworkIdentity& identity) {
    State& state = *s_state;
    if (std::exchange(identity._started, false))
        identity.CallEach("OnClientStop", &NetworkComponent::OnClientStop);
    state.spawned.erase(identity._netId);
    if (state.localPlayer == &identity) state.localPlayer = nullptr;
    identity._owned = false;
    if (!NetworkServer::IsActive()) identity._spawned = false;
}

void ClientObjects::SendCommand(NetworkComponent& component, const Call& call, const void* const* arguments) {
    NetworkIdentity& identity = component.Identity();
    const char* reason = !NetworkClient::IsReady()                                  ? "not ready"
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
    NetworkClient::Server().Write(writer.bytes,
                                  call.options & Call::Unreliable ? Channel::Unreliable : Channel::Reliable);
}

void ClientObjects::ReceiveCall(WireReader& reader) {
    NetworkIdentity* identity = Find(uint32_t(reader.VarUint()));
    if (!identity) return; // it has been removed here, or an unreliable call overtook it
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
    call.Run(*target, NetworkClient::Server(), reader);
}

void ClientObjects::RemoveAll() {
    State& state = *s_state;
    state.expected = state.ready = false;
    if (NetworkServer::IsActive()) return;
    NetworkIdentity::EndAll(state.spawned);
    state.spawned.clear();
}
