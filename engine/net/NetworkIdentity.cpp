/*
 * Numbers the networked components of an object and its children, and uses these numbers to write
 * their state and read it back. WriteState writes everything, and from then on changes are tracked
 * and WriteChanges writes just what is marked. ReadState and ReadChanges go through the data in
 * exactly the writer's order, so each pair has to be changed together. Hooks of changed fields are
 * collected while reading, and RunHooks calls them afterwards.
 */
#include "engine/net/NetworkIdentity.h"

#include "engine/base/Log.h"
#include "engine/data/Wire.h"
#include "engine/net/ClientObjects.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkReferences.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/NetworkTemplates.h"
#include "engine/net/NetworkTransform.h"
#include "engine/net/ServerObjects.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/objects/World.h"

#include <bit>

COMPONENT_CLASS(NetworkIdentity) {
    FIELDS(loose, most);
    type.order = -10000; // awake before game code can change the tree
}

bool NetworkIdentity::IsLoose() const { return loose || gameObject.Get<NetworkTransform>(); }

const GameObject* NetworkIdentity::Template() const { return gameObject.Template(); }

uint32_t NetworkIdentity::AssetId() const { return Template() ? NetworkTemplates::IdOf(*Template()) : 0; }

bool NetworkIdentity::IsServer() const { return _netId != 0 && NetworkServer::IsActive(); }

bool NetworkIdentity::IsClient() const { return _netId != 0 && NetworkClient::IsActive(); }

// On the server, the owner is a connection, and it has to be the local one, of the host's own
// client. On other peers, the flag _owned decides.
bool NetworkIdentity::IsOwner() const {
    return _netId != 0 && (NetworkServer::IsActive() ? _owner && _owner->IsLocal() : _owned);
}

bool NetworkIdentity::IsLocalPlayer() const { return _netId != 0 && NetworkClient::LocalPlayer() == this; }

const std::vector<Ref<NetworkComponent>>& NetworkIdentity::Components() {
    if (_gathered) return _components;
    _gathered = true;
    // Goes depth first, an object's own components before its children's. Two peers get the same
    // numbers only if their trees are alike at the first call; later additions are not noticed.
    auto gather = [&](auto& self, GameObject& object) -> void {
        if (&object != &gameObject && object.Get<NetworkIdentity>()) return;
        for (NetworkComponent* component : object.GetAll<NetworkComponent>()) {
            component->_identity = this;
            component->_index = uint8_t(_components.size());
            _components.push_back(component);
        }
        for (Transform* child : object.transform.Children()) self(self, child->gameObject);
    };
    gather(gather, gameObject);
    // The masks are 64 bits wide with one bit per component, so the numbers can go from 0 to 63.
    if (_components.size() > 64)
        throw std::logic_error(fmt::format("'{}' has more than 64 networked components", gameObject.name));
    return _components;
}

void NetworkIdentity::OnDestroying() {
    if (!_spawned) return;
    if (NetworkServer::IsActive())
        ServerObjects::Remove(*this);
    else
        ClientObjects::Remove(*this);
}

void NetworkIdentity::EndAll(const std::map<uint32_t, NetworkIdentity*>& spawned) {
    std::vector<Ref<NetworkIdentity>> all; // hooks can destroy some
    for (auto& [netId, identity] : spawned) all.push_back(identity);
    for (Ref<NetworkIdentity>& identity : all) {
        if (identity && !identity->SceneId()) Destroy(identity->gameObject);
        if (identity) identity->OnDestroying(); // it stays with the scene, or is being destroyed right now
        if (!identity) continue;
        // What is left counts as unspawned again, so IsServer and IsClient turn false. This comes
        // after the hooks, which may still ask for the id.
        identity->_netId = 0;
        identity->_owner = nullptr;
    }
}

// Components on inactive objects too: they are part of the session from now on.
void NetworkIdentity::WakeAll() {
    Components();
    // Waking can run game code that destroys other components, so each is fetched from its Ref
    // right before use.
    for (size_t i = 0; i < _components.size(); ++i)
        if (NetworkComponent* component = _components[i].Get()) World::Wake(*component);
}

void NetworkIdentity::CallEach(const char* name, void (NetworkComponent::*hook)()) {
    for (size_t i = 0; i < _components.size(); ++i)
        if (NetworkComponent* component = _components[i].Get())
            Peer::Current().Run(name, component, [&] { (component->*hook)(); });
}

// State on the wire: a mask of components, their fields, then their collections. In a message with changes,
// masks precede each component's fields and collections.

template <class Visit>
static void ForEachBit(uint64_t mask, Visit&& visit) {
    // The step clears the lowest set bit: 0b10100 visits 2, then 4. The mask is a copy, so visit
    // may change the original.
    for (; mask; mask &= mask - 1) visit(size_t(std::countr_zero(mask)));
}

// Bits(3) shifts by 61 and leaves 0b111. Zero is a case of its own, since a shift by 64 is
// undefined. The count must not exceed 64.
static uint64_t Bits(size_t count) { return count ? ~0ull >> (64 - count) : 0; }

void NetworkIdentity::WriteNames(WireWriter& writer, NetworkComponent& component,
                                 const std::function<void()>& write, const std::function<void()>& sendAgain) {
    // The writing is left to FindUnspawned. Each identity that it returns remembers the component
    // and how to send this part again, until SendAwaited is called on it.
    for (NetworkIdentity* later : FindUnspawned(writer, write))
        later->_awaited.push_back({&component, sendAgain});
}

void NetworkIdentity::SendAwaited() {
    // The list is emptied first, since sending again can add new entries. The component is checked
    // before the call, because sendAgain can hold a reference to one of its fields.
    for (Awaiting& awaiting : std::exchange(_awaited, {}))
        if (awaiting.component) awaiting.sendAgain();
}

void NetworkIdentity::WriteField(WireWriter& writer, SyncField& field) {
    // The second function marks the field as changed, so that a later WriteChanges sends it once
    // more.
    WriteNames(
        writer, field._component, [&] { field._operations.type().Write(writer, field.ValueAddress()); },
        [&field] { field.Changed(); });
}

void NetworkIdentity::WriteState(WireWriter& writer) {
    uint64_t present = 0;
    for (const auto& component : Components())
        if (component) present |= 1ull << component->_index;
    writer.VarUint(present);
    ForEachBit(present, [&](size_t i) {
        for (SyncField* field : _components[i]->_fields) WriteField(writer, *field);
    });
    ForEachBit(present, [&](size_t i) {
        NetworkComponent& component = *_components[i];
        for (SyncCollection* collection : component._collections) {
            collection->WriteContents(writer);
            collection->ForgetChanges();
        }
        // The state just written contains the pending changes, so WriteChanges won't send them any
        // more. Clients that already have the object must have got them before.
        component._changedFields = component._changedCollections = 0;
    });
    // Until the first full state is written, NoteChange ignores changes, since that state will
    // contain them.
    _tracked = true;
}

void NetworkIdentity::ReadState(WireReader& reader, WaitingHooks& hooks) {
    std::vector<NetworkComponent*> components = ReadComponents(reader);
    for (NetworkComponent* component : components)
        ReadFields(*component, Bits(component->_fields.size()), reader, hooks);
    for (NetworkComponent* component : components)
        for (SyncCollection* collection : component->_collections) collection->ReadAll(reader);
}

// Empty if one is missing here, since the data after it can't be read without it.
std::vector<NetworkComponent*> NetworkIdentity::ReadComponents(WireReader& reader) {
    std::vector<NetworkComponent*> components;
    uint64_t mask = reader.VarUint();
    // A bit beyond this object's components makes the message malformed. A component that was
    // gathered but is gone merely drops the state: mask 0b101 with number 2 destroyed finds one
    // component for two bits.
    if (mask & ~Bits(Components().size())) throw WireError("the state of a component that is not there");
    for (const auto& component : _components)
        if (component && mask & 1ull << component->_index) components.push_back(component.Get());
    if (int(components.size()) == std::popcount(mask)) return components;
    LogWarning("[NetworkClient] dropped state of '{}': missing component", gameObject.name);
    return {};
}

bool NetworkIdentity::HasChanges() const {
    for (const auto& component : _components)
        if (component && (component->_changedFields || component->_changedCollections)) return true;
    return false;
}

bool NetworkIdentity::WriteChanges(WireWriter& writer, bool all) {
    double now = Time::Unscaled();
    uint64_t changed = 0;
    for (const auto& component : _components) {
        if (!component || !(component->_changedFields || component->_changedCollections)) continue;
        // A component that was sent less than sendInterval ago keeps its marks: sent at 5.0 with
        // an interval of 0.1, it is skipped at 5.05 and goes out at 5.2. With all set, it doesn't
        // wait.
        if (!all && now < component->_lastSent + double(component->sendInterval)) continue;
        component->_lastSent = now;
        changed |= 1ull << component->_index;
    }
    if (!changed) return false;

    writer.VarUint(changed);
    ForEachBit(changed, [&](size_t i) {
        NetworkComponent& component = *_components[i];
        writer.VarUint(component._changedFields);
        // The marks are cleared before the fields are written, so that one set during the writing
        // stays for the next message.
        ForEachBit(std::exchange(component._changedFields, 0),
                   [&](size_t f) { WriteField(writer, *component._fields[f]); });
    });
    ForEachBit(changed, [&](size_t i) {
        NetworkComponent& component = *_components[i];
        // Written even if it is 0, because ReadChanges expects this mask from each component in
        // the message.
        writer.VarUint(component._changedCollections);
        ForEachBit(std::exchange(component._changedCollections, 0),
                   [&](size_t c) { component._collections[c]->WriteChanges(writer); });
    });
    return true;
}

void NetworkIdentity::ReadFields(NetworkComponent& component, uint64_t mask, WireReader& reader,
                                 WaitingHooks& hooks) {
    if (mask & ~Bits(component._fields.size())) throw WireError("a change to a field that is not there");
    ForEachBit(mask, [&](size_t i) {
        SyncField& field = *component._fields[i];
        const Type& type = field._operations.type();
        if (!field._callHook) return type.Read(reader, field.ValueAddress());
        // The hook needs the old value, but runs only after everything has been read. If the new
        // value is equal, no hook is noted.
        SyncField::Value old = field._operations.clone(field.ValueAddress());
        type.Read(reader, field.ValueAddress());
        if (!type.Equal(old.get(), field.ValueAddress()))
            hooks.push_back({&component, &field, std::move(old)});
    });
}

// An update is applied in three passes, so that change hooks see all of it: fields, collections, hooks.
void NetworkIdentity::ReadChanges(WireReader& reader) {
    WaitingHooks hooks;
    std::vector<NetworkComponent*> components = ReadComponents(reader);
    for (NetworkComponent* component : components) ReadFields(*component, reader.VarUint(), reader, hooks);
    for (NetworkComponent* component : components) {
        uint64_t mask = reader.VarUint();
        if (mask & ~Bits(component->_collections.size()))
            throw WireError("a change to a list that is not there");
        ForEachBit(mask, [&](size_t i) { component->_collections[i]->ReadChanges(reader); });
    }
    RunHooks(hooks);
}

void NetworkIdentity::RunHooks(WaitingHooks& hooks) {
    for (WaitingHook& hook : hooks) {
        // An earlier hook can have destroyed the component, and with it the field that this entry
        // points to.
        if (!hook.component) continue;
        // The hook gets a copy, since it may itself change the field or destroy the component
        // while it uses the value.
        SyncField::Value now = hook.field->_operations.clone(hook.field->ValueAddress());
        hook.field->RunHook(hook.old.get(), now.get());
    }
}

void NetworkIdentity::NoteChange() {
    if (_listed || !_tracked) return;
    _listed = true;
    ServerObjects::NoteChange(*this);
}

// References to identities.

const Type& DescribeType(const Ref<NetworkIdentity>*) {
    using Reference = Ref<NetworkIdentity>;
    static const Type& type =
        MakeReferenceType("reference", sizeof(Reference),
                          {[](const void* ref) -> Object* {
                               NetworkIdentity* identity = static_cast<const Reference*>(ref)->Get();
                               return identity ? &identity->gameObject : nullptr;
                           },
                           [](void* ref, Object* object) {
                               // Both the game object and the identity itself are accepted here,
                               // though the function above hands out the game object.
                               auto* found = dynamic_cast<GameObject*>(object);
                               NetworkIdentity* identity = found ? found->Get<NetworkIdentity>()
                                                                 : dynamic_cast<NetworkIdentity*>(object);
                               *static_cast<Reference*>(ref) = identity;
                               // Null is a valid reference. An object without an identity is not:
                               // the reference becomes null and the result is false.
                               return identity || !object;
                           },
                           false});
    return type;
}
