// Makes an object known to all peers in a session, with its number, its owner, and the networked components
// on it and its children. Children that have their own identity are separate.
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
    // Appears, moves and disappears during a session, like everything with a NetworkTransform. Objects that
    // aren't loose belong to their scene: guests have them as in the scene's file, whatever a modified host
    // makes up, and their code relies on that.
    bool loose = false;
    bool IsLoose() const;
    // For templates of objects that are costly in large numbers: clients have no more of them than this at
    // once. 0: no limit.
    int most = 0;

    uint32_t NetId() const { return _netId; }     // 0 while the object is not spawned; never reused
    uint64_t SceneId() const { return _sceneId; } // for a scene's objects, the same in every run; otherwise 0
    uint32_t AssetId() const; // of the template that the object was made from; 0 without one
    const GameObject* Template() const;

    bool IsServer() const;
    bool IsClient() const;
    bool IsOwner() const;
    bool IsLocalPlayer() const;
    Connection* Owner() const { return _owner.Get(); } // on the server; null if no client owns the object

    // By their numbers on the wire. Null for any that was destroyed on its own.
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

    // Writes part of a component, and has it sent again when an object that it refers to is spawned later:
    // clients that read null for that object then get a reference to it as soon as they have it.
    static void WriteNames(WireWriter& writer, NetworkComponent& component,
                           const std::function<void()>& write, const std::function<void()>& sendAgain);
    void WriteField(WireWriter& writer, SyncField& field);
    void SendAwaited();
    void WriteState(WireWriter& writer);
    void ReadState(WireReader& reader, WaitingHooks& hooks);

    // Changes since the last call, for components that are due or for all. False if there are none.
    bool WriteChanges(WireWriter& writer, bool all);
    void ReadChanges(WireReader& reader);
    bool HasChanges() const;
    std::vector<NetworkComponent*> ReadComponents(WireReader& reader);
    void ReadFields(NetworkComponent& component, uint64_t mask, WireReader& reader, WaitingHooks& hooks);
    void NoteChange();

    void WakeAll();
    void CallEach(const char* name, void (NetworkComponent::*hook)());

    // The session is ending. Objects in the scene are removed with it; those created at run time are
    // destroyed now.
    static void EndAll(const std::map<uint32_t, NetworkIdentity*>& spawned);

    std::vector<Ref<NetworkComponent>> _components;
    bool _gathered = false;
    bool _spawned = false;
    uint32_t _netId = 0; // still readable in OnDestroy
    uint64_t _sceneId = 0;
    bool _activeInScene = true;

    // On the server.
    Ref<Connection> _owner;
    bool _tracked = false; // clients have its state, so changes must be sent
    bool _listed = false;  // among those with changes
    bool _stopping = false;
    struct Awaiting {
        Ref<NetworkComponent> component;
        std::function<void()> sendAgain;
    };
    std::vector<Awaiting> _awaited; // what refers to this object, and had to be sent before it

    // On the client side.
    bool _started = false; // OnClientStart has run
    bool _owned = false;   // OnAuthorityGained has run
};

// A reference to an identity is sent as one to its object.
const Type& DescribeType(const Ref<NetworkIdentity>*);
