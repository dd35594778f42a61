/*
 * Connects a component with the NetworkIdentity above it, which provides its id, roles and owner,
 * and hands outgoing calls to ClientObjects or ServerObjects. Until the identity has gathered the
 * component, it reports no id, no role and no owner.
 */
#include "engine/net/NetworkComponent.h"

#include "engine/base/Log.h"
#include "engine/data/Wire.h"
#include "engine/net/ClientObjects.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/ServerObjects.h"
#include "engine/objects/GameObject.h"

COMPONENT_CLASS(NetworkComponent) {}

// The identity numbers its components once. One that comes later gets neither a number nor an
// _identity.
NetworkComponent::NetworkComponent() {
    auto* identity = gameObject.GetInParents<NetworkIdentity>(true);
    if (identity && identity->_gathered)
        LogError("[NetworkComponent] one added to '{}' after its NetworkIdentity woke up is not networked",
                 gameObject.name);
}

NetworkIdentity& NetworkComponent::Identity() const {
    if (_identity) return *_identity;
    // Reached before the identity has gathered: Components() does that now and sets _identity, so
    // that the next call returns at once.
    auto* identity = gameObject.GetInParents<NetworkIdentity>(true);
    if (!identity) throw std::logic_error(fmt::format("'{}' has no NetworkIdentity", gameObject.name));
    identity->Components();
    return *identity;
}

uint32_t NetworkComponent::NetId() const { return _identity ? _identity->NetId() : 0; }

bool NetworkComponent::IsServer() const { return _identity && _identity->IsServer(); }

bool NetworkComponent::IsClient() const { return _identity && _identity->IsClient(); }

bool NetworkComponent::IsOwner() const { return _identity && _identity->IsOwner(); }

bool NetworkComponent::IsLocalPlayer() const { return _identity && _identity->IsLocalPlayer(); }

Connection* NetworkComponent::Owner() const { return _identity ? _identity->Owner() : nullptr; }

void NetworkComponent::OnServerReload() {
    if (Identity().SceneId() != 0) StopRoutines();
}

void SendCall(NetworkComponent& component, const Call* call, Connection* target,
              const void* const* arguments) {
    const char* type = component.GetClass().name;
    if (!call) throw std::logic_error(fmt::format("{} sends a function that is in no class's table", type));
    // Commands are sorted out before the server check, so on the host they go through
    // ClientObjects as well.
    if (call->kind == Call::Command) return ClientObjects::SendCommand(component, *call, arguments);
    if (NetworkServer::IsActive()) return ServerObjects::SendCall(component, *call, target, arguments);
    LogError("[{}] only the server can send {}", type, call->name);
}

const Call& NetworkComponent::FindCall(size_t number) {
    if (!_calls) _calls = CallTable::Find(GetClass());
    // A class without a table has no calls, so there every number throws.
    if (!_calls || number >= _calls->calls.size()) throw WireError("an unknown call");
    return *_calls->calls[number];
}
