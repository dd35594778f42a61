// How everything is kept in order: each connection has one reliable stream, and everything is written to it
// the moment it happens, except for state changes, which collect until the end of the frame. An object's
// pending changes are written before any call on it, its end or a new owner.
//
// While an object's OnServerStart runs, all connections hold back what is written to them. The object is sent
// first, in the state that the hook left, then everything held back. The same happens to a connection whose
// player is being added: it is sent the whole world first.
#include "engine/net/ServerObjects.h"

#include "engine/base/Log.h"
#include "engine/data/Wire.h"
#include "engine/net/Blocks.h"
#include "engine/net/ClientObjects.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkReferences.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/SessionMessages.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"

#include <deque>

struct ServerObjects::Spawned {
    NetworkIdentity* identity;
    ByteBuffer bytes = {}; // the same for all clients; written once one needs them
};

struct ServerObjects::State {
    // Sorted by net id, which is the order of spawning, so a joining client is sent the world in
    // that order.
    std::map<uint32_t, NetworkIdentity*> spawned;
    uint32_t lastNetId = 0;
    // Objects with changes still to be sent. Remove puts null in place of an object and doesn't
    // erase it, so a loop by index keeps its position; readers must skip nulls.
    std::vector<NetworkIdentity*> changed;
    int spawning = 0; // the number of OnServerStart hooks running inside each other
    // Inner spawns are added before the outer one that caused them; SendSpawned sorts them.
    std::vector<Spawned> justSpawned;
    bool isEnding = false;

    // What clients may not know yet: objects that were removed, and those that one of them no longer owns.
    struct News {
        uint32_t netId;
        const Connection* formerOwner; // null: it was removed
        double time;
    };
    // Oldest first, since Tell appends with the current time. That is why it can drop old entries
    // from the front alone.
    std::deque<News> news;
    void Tell(uint32_t netId, const Connection* formerOwner);
    bool MayNotKnow(const Connection& client, uint64_t netId) const;
};
PeerLocal<ServerObjects::State> ServerObjects::s_state;

// Notes something that a client may learn of late. Old entries are dropped only here: one from
// second 10 goes with the first call after second 13, and may stay longer if nothing else happens.
void ServerObjects::State::Tell(uint32_t netId, const Connection* formerOwner) {
    constexpr double TravelsFor = 3; // seconds, over a bad line
    double now = Time::Unscaled();
    while (!news.empty() && news.front().time < now - TravelsFor) news.pop_front();
    news.push_back({netId, formerOwner, now});
}

// A removal excuses each client, a lost ownership only the former owner. The id is compared in 64
// bits, as it was read, so 2^32 + 5 doesn't pass for 5. The former owner is compared by address
// and never followed.
bool ServerObjects::State::MayNotKnow(const Connection& client, uint64_t netId) const {
    return std::any_of(news.begin(), news.end(), [&](const News& each) {
        return each.netId == netId && (!each.formerOwner || each.formerOwner == &client);
    });
}

// Starts a message about one object: the message id, then the net id. The caller appends the rest.
static WireWriter Message(MessageId id, const NetworkIdentity& identity) {
    WireWriter writer;
    writer.references = &NetworkReferences();
    writer.Fixed16(id);
    writer.VarUint(identity.NetId());
    return writer;
}

const std::map<uint32_t, NetworkIdentity*>& ServerObjects::All() { return s_state->spawned; }

NetworkIdentity* ServerObjects::Find(uint32_t netId) {
    auto found = s_state->spawned.find(netId);
    return found == s_state->spawned.end() ? nullptr : found->second;
}

// Wakes the object, gives it an id and an owner, and runs OnServerStart while the connections hold
// back their messages. The outermost call then has SendSpawned send what was spawned meanwhile.
// Throws if there is no NetworkIdentity, or if the object or the session is ending; a second spawn
// only logs a warning.
void ServerObjects::Spawn(GameObject& object, Connection* owner) {
    auto* identity = object.Get<NetworkIdentity>();
    if (!identity)
        throw std::logic_error(fmt::format("'{}' cannot be spawned without a NetworkIdentity", object.name));
    if (identity->_spawned) {
        LogWarning("[NetworkServer] '{}' is already spawned, as {}", object.name, identity->_netId);
        return;
    }
    State& state = *s_state;
    if (object.IsEnding() || state.isEnding)
        throw std::logic_error(fmt::format("'{}' cannot be spawned: {}", object.name,
                                           state.isEnding ? "the session is ending" : "it is destroyed"));
    identity->WakeAll();
    if (identity->_spawned || object.IsEnding()) return; // because of their Awake
    identity->_spawned = true;
    identity->_netId = ++state.lastNetId;
    state.spawned[identity->_netId] = identity;
    // An owner that is no longer alive is ignored, and the object spawns without one.
    if (owner && owner->IsAlive()) {
        identity->_owner = owner;
        // The object's _owner and that connection's _owned list must change together; SetOwner and
        // Remove do the same.
        owner->_owned.push_back(identity);
    }

    // Only the outermost spawn starts the holding. If the hook of A spawns B, the count goes 1, 2,
    // 1, 0, and the connections are released once, when A is done.
    if (state.spawning++ == 0)
        for (Connection* connection : NetworkServer::Connections()) connection->_holding = true;
    identity->CallEach("OnServerStart", &NetworkComponent::OnServerStart);
    // Its own hook may have destroyed it, and then there is nothing to send.
    if (identity->_spawned) {
        // Clients get the state as of now; later changes follow it in order.
        Spawned& spawned = state.justSpawned.emplace_back(Spawned{identity});
        bool anyoneElse =
            std::any_of(NetworkServer::Connections().begin(), NetworkServer::Connections().end(),
                        [](Connection* connection) { return connection->_ready && !connection->IsLocal(); });
        // Without a ready remote client the writing is skipped; SendObjects makes up for it if one
        // needs the bytes after all.
        if (anyoneElse) spawned.bytes = WriteObject(*identity);
    }
    // Has to run even if the object is gone by now, or the connections would go on holding.
    if (--state.spawning == 0) SendSpawned();
    if (identity->_spawned) identity->SendAwaited();
}

// What a client needs to create the object; empty if its state can't be written. It is preceded by that
// client's flags.
ByteBuffer ServerObjects::WriteObject(NetworkIdentity& identity) {
    const Transform& transform = identity.transform;
    // A scene id is enough by itself. Without one the object needs both a template's asset id and
    // the loose flag, or a client couldn't make it.
    if (!identity.SceneId() && !(identity.AssetId() && identity.IsLoose())) {
        LogError("[NetworkServer] clients will not see '{}': it {}", identity.gameObject.name,
                 identity.AssetId() ? "isn't loose" : "was not made from a template");
        return {};
    }
    WireWriter writer;
    writer.references = &NetworkReferences();
    writer.Fixed64(identity.SceneId());
    writer.Fixed32(identity.AssetId());
    // Scale is local for an object of a scene and world scale for others. In the message only the
    // scene id, written first, tells which of the two it is.
    Vector3 position = transform.Position(),
            scale = identity.SceneId() ? transform.LocalScale() : transform.WorldScale();
    Quaternion rotation = transform.Rotation();
    TypeOf<Vector3>().Write(writer, &position);
    TypeOf<Quaternion>().Write(writer, &rotation);
    TypeOf<Vector3>().Write(writer, &scale);

    // The state gets a writer of its own, so that it goes into the message as one byte array. It
    // shares the references of the outer writer.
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

// Sends objects with their state to a client. The host's own client already has them.
void ServerObjects::SendObjects(Connection& connection, std::vector<Spawned>& objects) {
    // An entry is the net id, whether this client owns the object, whether it is its player, and
    // for remote clients the shared bytes. The own client gets only ids and flags, in a Start
    // message.
    WireWriter writer;
    for (Spawned& object : objects) {
        if (!connection.IsLocal()) {
            // Kept in the list, so the next connection reuses the bytes.
            if (object.bytes.empty()) object.bytes = WriteObject(*object.identity);
            // Left out before its id is written, so an object that can't be written leaves no half
            // entry behind.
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
    // Goes out ahead of what the connection is holding back, since those messages may be about
    // these very objects.
    connection.WriteNow(message.bytes);
}

// Sends the objects that were spawned since the outermost Spawn started, then everything that waited for
// them.
void ServerObjects::SendSpawned() {
    State& state = *s_state;
    std::vector<Spawned> objects;
    objects.swap(state.justSpawned);
    // Inner spawns finish first: if object 7 spawned 8 in its hook, the list holds 8, 7. Sorting
    // brings back the order in which they got their ids.
    std::sort(objects.begin(), objects.end(),
              [](auto& a, auto& b) { return a.identity->_netId < b.identity->_netId; });
    for (Connection* connection : std::vector(NetworkServer::Connections())) {
        // The order matters: first the objects, then what was held back, then a join that waited
        // for the spawning to end. A connection that isn't ready is skipped here, since SetReady
        // sends it these objects with the whole world.
        if (connection->_ready && !objects.empty()) SendObjects(*connection, objects);
        connection->_holding = false;
        connection->Release();
        if (connection->_joining) SetReady(*connection);
    }
}

void ServerObjects::SetReady(Connection& connection) {
    // A repeated call does nothing, so AddPlayer and SendSpawned can both end up here for one
    // connection.
    if (connection._ready || !connection.IsAlive()) return;
    State& state = *s_state;
    connection._joining = true;
    if (state.spawning > 0) return; // SendSpawned continues from here

    // The state written now already includes all changes, so the others must get those first.
    for (size_t i = 0; i < state.changed.size(); ++i)
        if (state.changed[i]) SendChanges(*state.changed[i], true);
    std::vector<Spawned> world;
    for (auto& [netId, identity] : state.spawned) world.push_back({identity});
    SendObjects(connection, world);
    // Set only after the world was sent. Release then lets out the messages held meanwhile, whose
    // objects the client now knows.
    connection._ready = true;
    connection._joining = false;
    connection.Release();
}

void ServerObjects::AddPlayer(Connection& connection, GameObject& player) {
    if (connection._player) {
        LogWarning("[NetworkServer] client {} already has a player object", connection.id);
        return;
    }
    // Set before Spawn, so that the object's entry carries the player flag.
    connection._player = player.Get<NetworkIdentity>();
    connection._joining = !connection._ready; // messages of its OnServerStart come after the world
    Spawn(player, &connection);
    // Does nothing if the connection was ready before, as the player then went out like any other
    // spawned object. For a joining one, SendSpawned may already have done this.
    SetReady(connection);
}

void ServerObjects::SetOwner(GameObject& object, Connection* owner) {
    auto* identity = object.Get<NetworkIdentity>();
    if (!identity || !identity->_spawned) {
        LogWarning("[NetworkServer] '{}' gets no owner, since it is not spawned", object.name);
        return;
    }
    // A dead owner counts as none, so the object still loses the one it had.
    if (owner && !owner->IsAlive()) owner = nullptr;
    if (identity->_owner == owner) return;
    Connection* old = identity->Owner();
    identity->_owner = owner;
    if (old) {
        std::erase(old->_owned, identity);
        // Commands that the old owner sent before hearing of this are then dropped without being
        // refused.
        s_state->Tell(identity->_netId, old);
    }
    if (owner) owner->_owned.push_back(identity);
    identity->CallEach("OnOwnerChanged", &NetworkComponent::OnOwnerChanged);

    // After the hook, so that what it changed reaches clients before the news of the owner.
    SendChanges(*identity, true);
    // Only these two are told. When an object passes from A to B, A is sent false and B true;
    // either can be null.
    for (Connection* connection : {old, owner}) {
        if (!connection || !(connection->_ready || connection->_joining)) continue;
        WireWriter writer = Message(SessionMessage::Owner, *identity);
        writer.Bool(connection == owner);
        connection->Write(writer.bytes);
    }
}

void ServerObjects::BeginReload() {
    // The hooks can destroy or spawn objects, so they are called from a list of Refs made
    // beforehand. Objects spawned by a hook aren't called.
    std::vector<Ref<NetworkIdentity>> all;
    for (auto [id, identity] : All()) all.emplace_back(identity);
    for (const Ref<NetworkIdentity>& identity : all)
        if (identity) identity->CallEach("OnServerReload", &NetworkComponent::OnServerReload);
}

// The object is about to be destroyed, or the session is ending.
void ServerObjects::Remove(NetworkIdentity& identity) {
    // A hook that destroys the object again comes back here, finds _stopping set and leaves the
    // rest to the first call.
    if (!identity._spawned || std::exchange(identity._stopping, true)) return;
    State& state = *s_state;
    // The object still counts as spawned during this hook, so its calls and changes go out before
    // the Destroy message.
    identity.CallEach("OnServerStop", &NetworkComponent::OnServerStop);
    // The own client shares the object, so its side is ended directly and the loop below skips it.
    ClientObjects::Remove(identity);
    SendChanges(identity, true);
    WireWriter message = Message(SessionMessage::Destroy, identity);
    for (Connection* connection : NetworkServer::Connections()) {
        if (!connection->_ready || connection->IsLocal()) continue;
        connection->Write(message.bytes);
        if (!identity.IsLoose())
            LogError("[NetworkServer] '{}' isn't loose: client {} keeps it", identity.gameObject.name,
                     connection->id);
    }

    // From here on it counts as not spawned; spawning it again would give it a new id.
    identity._spawned = identity._tracked = identity._listed = identity._stopping = false;
    state.spawned.erase(identity._netId);
    state.Tell(identity._netId, nullptr);
    // Blanked and not erased, because SetReady and others may hold a position in this list.
    std::replace(state.changed.begin(), state.changed.end(), &identity,
                 static_cast<NetworkIdentity*>(nullptr));
    // It may end while an OnServerStart is still running, and SendSpawned must not find a pointer
    // to it later.
    std::erase_if(state.justSpawned, [&](auto& spawned) { return spawned.identity == &identity; });
    if (identity._owner) std::erase(identity._owner->_owned, &identity);
    // Without this AddPlayer would refuse to give the client another player.
    for (Connection* connection : NetworkServer::Connections())
        if (connection->_player == &identity) connection->_player = nullptr;
}

// State and calls

void ServerObjects::NoteChange(NetworkIdentity& identity) { s_state->changed.push_back(&identity); }

void ServerObjects::SendChanges(NetworkIdentity& identity, bool all) {
    // The object stays in the list of changed ones after this; the pass at the end of the frame
    // decides whether it remains there.
    if (!identity._listed) return;
    WireWriter writer = Message(SessionMessage::State, identity);
    try {
        // With all set, writes everything pending, otherwise only what is due. If nothing was
        // written, the message with its header is dropped.
        if (!identity.WriteChanges(writer, all)) return;
    } catch (const WireError& error) {
        LogError("[NetworkServer] a change to '{}' cannot be sent: {}", identity.gameObject.name,
                 error.what());
        return;
    }
    for (Connection* connection : NetworkServer::Connections())
        if (connection->_ready && !connection->IsLocal()) connection->Write(writer.bytes);
}

void ServerObjects::SendCall(NetworkComponent& component, const Call& call, Connection* target,
                             const void* const* arguments) {
    NetworkIdentity& identity = component.Identity();
    if (!identity._spawned) {
        LogWarning("[NetworkServer] {} not sent: '{}' is not spawned", call.name, identity.gameObject.name);
        return;
    }
    if (call.kind == Call::TargetCall) {
        // A target call without a target goes to the object's owner.
        if (!target) target = identity.Owner();
        // A joining client is accepted too, since its messages are held until it has the world.
        if (!target || !(target->_ready || target->_joining)) {
            LogWarning("[NetworkServer] {} of '{}' not sent: client not ready", call.name,
                       identity.gameObject.name);
            return;
        }
    }

    Channel channel = call.options & Call::Unreliable ? Channel::Unreliable : Channel::Reliable;
    // The handler must see the state as it was at the call: a value set just before an RPC arrives
    // before it. An unreliable call has no such order to keep.
    if (channel == Channel::Reliable) SendChanges(identity, true);
    WireWriter writer = Message(SessionMessage::Call, identity);
    call.Write(writer, component, arguments);
    if (target) return target->Write(writer.bytes, channel);
    for (Connection* connection : NetworkServer::Connections()) {
        if (!connection->_ready && !connection->_joining) continue;
        // The arguments were written once, and the same bytes go to each connection, the host's
        // own client included.
        if (call.options & Call::ExcludeOwner && connection == identity._owner) continue;
        connection->Write(writer.bytes, channel);
    }
}

void ServerObjects::ReceiveCommand(Connection& sender, WireReader& reader) {
    // Read in 64 bits and checked before it is narrowed, or 2^32 + 5 would reach object 5.
    uint64_t netId = reader.VarUint();
    size_t component = reader.Byte(), number = reader.Byte();
    NetworkIdentity* identity = netId <= UINT32_MAX ? Find(uint32_t(netId)) : nullptr;
    if (!identity) {
        // A command can cross with the news that its object was removed. Then it is dropped
        // quietly; otherwise the sender is refused.
        if (!s_state->MayNotKnow(sender, netId))
            sender.Refuse(fmt::format("a command to object {}", netId), "not spawned");
        return;
    }
    if (component >= identity->_components.size())
        throw WireError("a command to a component that is not there");
    // The component may be gone although its place in the list remains, and then the command is
    // ignored.
    Ref<NetworkComponent> target = identity->_components[component];
    if (!target) return;
    const Call& call = target->FindCall(number);
    if (call.kind != Call::Command) {
        LogError("{} {} called on server.", call.kind == Call::ClientCall ? "RPC" : "TargetRPC", call.name);
        return;
    }
    // Readiness comes first. Then only the owner may send a command, unless it is marked
    // AnyClient.
    const char* reason = !sender._ready ? "client not ready"
                         : !(call.options & Call::AnyClient) && identity->_owner != &sender
                             ? "command without authority"
                             : nullptr;
    if (reason) {
        // A client that lost the object moments ago is excused, but one that isn't ready never is.
        if (!sender._ready || !s_state->MayNotKnow(sender, netId))
            sender.Refuse(fmt::format("{} to '{}'", call.name, identity->gameObject.name), reason);
        return;
    }
    call.Run(*target, sender, reader);
}

// Those that are due.
void ServerObjects::SendChanges() {
    // Swapped out first, so that objects listed again below join a new list and not the one being
    // walked.
    std::vector<NetworkIdentity*> changed;
    changed.swap(s_state->changed);
    for (NetworkIdentity* identity : changed) {
        if (!identity) continue;
        SendChanges(*identity, false);
        // Changes that weren't due yet keep the object listed for a later frame.
        identity->_listed = identity->HasChanges();
        if (identity->_listed) s_state->changed.push_back(identity);
    }
}

void ServerObjects::RemoveAll() {
    State& state = *s_state;
    // Makes Spawn throw from here on.
    state.isEnding = true; // hooks that spawn more objects would never end
    NetworkIdentity::EndAll(state.spawned);
    // Ids start at 1 again, but the count of running spawns is kept. If a hook ends the session,
    // the Spawn around it still counts down afterwards: from 1 to 0, where a cleared count would
    // go to -1.
    state = {.spawning = state.spawning};
}
