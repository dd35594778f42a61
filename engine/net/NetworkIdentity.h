// What makes an object known to all peers of a session: its number, its owner, and the networked components
// on it and below it. Objects below it with an identity of their own are apart.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/References.h"

#include <functional>
#include <map>

class WireReader;
class WireWriter;

class NetworkIdentity : public Component {
    COMPONENT(NetworkIdentity, Component);

public:
    // Comes, moves and goes in the midst of a session, like all that has a NetworkTransform. What isn't loose belongs to
    // its scene: guests have it as the scene's file says, whatever a modified host makes up, and their code relies on it.
    bool loose = false;
    bool IsLoose() const;
    // In templates of what is costly where many meet: clients make no more of them at once. None: as many as come.
    int most = 0;

    uint32_t NetId() const { return _netId; }     // 0 while the object is not spawned; never used twice
    uint64_t SceneId() const { return _sceneId; } // of a scene's objects, the same in every run; else 0
    uint32_t AssetId() const; // of the template that the object was made from; 0 without one
    const GameObject* Template() const;

    bool IsServer() const;
    bool IsClient() const;
    bool IsOwner() const;
    bool IsLocalPlayer() const;
    Connection* Owner() const { return _owner.Get(); } // on the server; none when no client owns the object

    // By their numbers on the wire. One that was destroyed alone is none.
    const std::vector<Ref<NetworkComponent>>& Components();

protected:
    void Awake() override { Components(); }
    void OnDestroying() override;

private:
    friend class ClientObjects;
    friend class NetworkComponent;
    friend class ServerObjects;
    friend class SyncCollection;
    friend class SyncField;
    friend struct SceneObjects;

    // A change hook that waits until all state has been read.
    struct WaitingHook {
        Ref<NetworkComponent> component;
        SyncField* field;
        SyncField::Value old;
    };
    using WaitingHooks = std::vector<WaitingHook>;
    static void RunHooks(WaitingHooks& hooks);

    // Writes something of a component, and has it sent again when an object is spawned later that it names:
    // clients that have read none there read that object as soon as they have it.
    static void WriteNames(WireWriter& writer, NetworkComponent& component,
                           const std::function<void()>& write, const std::function<void()>& sendAgain);
    void WriteField(WireWriter& writer, SyncField& field);
    void SendAwaited();
    void WriteState(WireWriter& writer);
    void ReadState(WireReader& reader, WaitingHooks& hooks);

    // Changes since the last time, of the components that are due, or of all. False when there are none.
    bool WriteChanges(WireWriter& writer, bool all);
    void ReadChanges(WireReader& reader);
    bool HasChanges() const;
    std::vector<NetworkComponent*> ReadComponents(WireReader& reader);
    void ReadFields(NetworkComponent& component, uint64_t mask, WireReader& reader, WaitingHooks& hooks);
    void NoteChange();

    void WakeAll();
    void CallEach(const char* name, void (NetworkComponent::*hook)());

    // The session ends. Objects of the scene go with it; those made at run time end now.
    static void EndAll(const std::map<uint32_t, NetworkIdentity*>& spawned);

    std::vector<Ref<NetworkComponent>> _components;
    bool _gathered = false;
    bool _spawned = false;
    uint32_t _netId = 0; // stays readable in OnDestroy
    uint64_t _sceneId = 0;
    bool _activeInScene = true;

    // On the server.
    Ref<Connection> _owner;
    bool _tracked = false; // clients have its state, so that changes must be sent
    bool _listed = false;  // among those with changes
    bool _stopping = false;
    struct Awaiting {
        Ref<NetworkComponent> component;
        std::function<void()> sendAgain;
    };
    std::vector<Awaiting> _awaited; // what names this object, and had to travel without it

    // On the client side.
    bool _started = false; // OnClientStart has run
    bool _owned = false;   // OnAuthorityGained has run
};

// A reference to an identity travels as its object does.
const Type& DescribeType(const Ref<NetworkIdentity>*);
