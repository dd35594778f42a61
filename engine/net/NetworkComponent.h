// The base of components that all peers in a session share: state that the server writes, and calls between
// peers. The object or one of its parents has a NetworkIdentity. All peers must number the components alike,
// so they come with the object's template: one that is added later isn't networked, and logs a warning.
//
//     class Door : public NetworkComponent {
//         COMPONENT(Door, NetworkComponent);
//         Sync<bool> isOpen{this, &Door::OnOpenChanged};        // server → clients, with a change hook
//         SyncList<ShopStockEntry> stock{this, &Door::OnStockChanged};
//         void CmdToggle(double requestTime);                   // client → server, from the owner
//         void RpcCreak(float pitch);                           // server → clients
//         void TargetHint(Connection& target, std::string key); // server → one client
//     };
//     COMPONENT_CLASS(Door) {
//         COMMAND(CmdToggle, AnyClient);
//         RPC(RpcCreak, ExcludeOwner | Unreliable);
//         TARGET(TargetHint);
//     }
//
//     Send<&Door::CmdToggle>(Network::Time());
//
// Whatever server code does to an object arrives in that order. Everything that the server does in one frame
// arrives together.
#pragma once

#include "engine/net/Call.h"
#include "engine/net/Connection.h"
#include "engine/objects/Component.h"

class NetworkIdentity;
class SyncCollection;
class SyncField;

class NetworkComponent : public Component {
    COMPONENT(NetworkComponent, Component);

public:
    NetworkComponent();

    NetworkIdentity& Identity() const;
    uint32_t NetId() const;                   // 0 while the object is not spawned
    uint8_t Number() const { return _index; } // among its object's networked components

    // These are false while the object is not spawned. On the host both sides are true.
    bool IsServer() const;
    bool IsClient() const;
    bool IsOwner() const; // the object belongs to this peer's client
    bool IsLocalPlayer() const;
    Connection* Owner() const; // on the server; null if no client owns the object

    // How long the server collects state changes before sending them, in seconds. A call on the object sends
    // them earlier.
    float sendInterval = 0;

    // Sends a call. If a command's function starts with a Connection&, the sender is filled in.
    template <auto Function, class... Arguments>
    void Send(Arguments&&... arguments) {
        (void)CallSlot<Function>::expected;
        CallOf<Function>::Send(*this, nullptr, std::forward<Arguments>(arguments)...);
    }
    // A target call to that client. Without one, it goes to the owner.
    template <auto Function, class... Arguments>
    requires CallOf<Function>::takesConnection void Send(Connection& target, Arguments&&... arguments) {
        (void)CallSlot<Function>::expected;
        CallOf<Function>::Send(*this, &target, std::forward<Arguments>(arguments)...);
    }

protected:
    // For COMMAND, RPC and TARGET.
    static constexpr int AnyClient = Call::AnyClient; // clients other than the owner can send the command too
    static constexpr int ExcludeOwner = Call::ExcludeOwner;
    static constexpr int Unreliable = Call::Unreliable;

    // By the first of these, the component is awake, even on an inactive object.
    virtual void OnServerStart() {} // inside Spawn, before clients are told about the object
    virtual void OnServerStop() {}  // the object still counts as alive
    // The running world is being replaced by another state. Whatever a scene's objects are about to do ends,
    // which by default means all their routines. Override it if routines can continue, or if there is more to
    // end than routines.
    virtual void OnServerReload();
    virtual void OnClientStart() {} // the object's state has arrived, and its change hooks have run
    virtual void OnClientStop() {}
    virtual void OnAuthorityGained() {} // this peer's client now owns the object
    virtual void OnAuthorityLost() {}
    virtual void OnLocalPlayerStart() {}

    // For engine modules: called inside a change of owner, on the server and the clients concerned.
    virtual void OnOwnerChanged() {}

private:
    friend class ClientObjects;
    friend class NetworkIdentity;
    friend class ServerObjects;
    friend class SyncCollection;
    friend class SyncField;

    const Call& FindCall(size_t number); // throws WireError if there is none

    NetworkIdentity* _identity = nullptr; // null until the identity has looked for its components
    const CallTable* _calls = nullptr;
    uint8_t _index = 0; // among the identity's components

    std::vector<SyncField*> _fields; // in declared order, starting with the base class's
    std::vector<SyncCollection*> _collections;
    uint64_t _changedFields = 0;
    uint64_t _changedCollections = 0;
    double _lastSent = -1e9;
};

#include "engine/net/Sync.h"
#include "engine/net/SyncList.h"
#include "engine/net/SyncMap.h"
#include "engine/net/SyncSet.h"
