// The base of components that the peers of a session share: state that the server writes, and calls between
// them. Their object has a NetworkIdentity, itself or a parent. All peers must count the same components, so they
// come with the object's template: one that is added later takes no part, and says so.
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
// What happens to one object arrives in the order in which server code did it. All that the server did in one
// frame arrives together.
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
    uint8_t Number() const { return _index; } // among the networked components of its object

    // These are false while the object is not spawned. On the host it is on both sides.
    bool IsServer() const;
    bool IsClient() const;
    bool IsOwner() const; // the object belongs to this peer's client
    bool IsLocalPlayer() const;
    Connection* Owner() const; // on the server; none when no client owns the object

    // How many seconds the server collects changes of state before it sends them. A call on the object takes
    // them along earlier.
    float sendInterval = 0;

    // Sends a call. To a command's function that begins with a Connection&, the sender is supplied.
    template <auto Function, class... Arguments>
    void Send(Arguments&&... arguments) {
        (void)CallSlot<Function>::expected;
        CallOf<Function>::Send(*this, nullptr, std::forward<Arguments>(arguments)...);
    }
    // A target call to that client. Without one it goes to the owner.
    template <auto Function, class... Arguments>
    requires CallOf<Function>::takesConnection void Send(Connection& target, Arguments&&... arguments) {
        (void)CallSlot<Function>::expected;
        CallOf<Function>::Send(*this, &target, std::forward<Arguments>(arguments)...);
    }

protected:
    // For COMMAND, RPC and TARGET.
    static constexpr int AnyClient = Call::AnyClient; // the command may come from others than the owner
    static constexpr int ExcludeOwner = Call::ExcludeOwner;
    static constexpr int Unreliable = Call::Unreliable;

    // Before the first of these, the component is awake, also on an inactive object.
    virtual void OnServerStart() {} // inside Spawn, before clients hear of the object
    virtual void OnServerStop() {}  // the object still counts as alive
    // Another state takes the place of the running world. What a scene's objects are about to do ends, by default with
    // all their routines; components whose routines may go on, or that keep more of it than these, say so.
    virtual void OnServerReload();
    virtual void OnClientStart() {} // the object's state is there, and its change hooks have run
    virtual void OnClientStop() {}
    virtual void OnAuthorityGained() {} // this peer's client owns the object from now on
    virtual void OnAuthorityLost() {}
    virtual void OnLocalPlayerStart() {}

    // For engine modules: comes inside a change of owner, on the server and the clients concerned.
    virtual void OnOwnerChanged() {}

private:
    friend class ClientObjects;
    friend class NetworkIdentity;
    friend class ServerObjects;
    friend class SyncCollection;
    friend class SyncField;

    const Call& FindCall(size_t number); // throws WireError when there is none

    NetworkIdentity* _identity = nullptr; // none until the identity has looked for its components
    const CallTable* _calls = nullptr;
    uint8_t _index = 0; // among the identity's components

    std::vector<SyncField*> _fields; // in declared order, those of the base class first
    std::vector<SyncCollection*> _collections;
    uint64_t _changedFields = 0;
    uint64_t _changedCollections = 0;
    double _lastSent = -1e9;
};

#include "engine/net/Sync.h"
#include "engine/net/SyncList.h"
#include "engine/net/SyncMap.h"
#include "engine/net/SyncSet.h"
