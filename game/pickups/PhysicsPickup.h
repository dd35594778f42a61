// The base of loose pieces that fly, roll and come to rest. The server moves them. At rest, each peer turns the piece's
// visual into a ResourcePickup, with the pose and id that the server sends, and the body around it is removed.
//
// A piece that never rests is frozen after its lifetime, or later if it is caught in the terrain.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "game/words/ResourceType.h"

class ResourcePickup;
class Rigidbody;
class RigidbodyFallProtection;

class PhysicsPickup : public NetworkComponent {
    COMPONENT(PhysicsPickup, NetworkComponent);

public:
    Rigidbody* Rb() const { return _rb.Get(); }

    // The piece itself, which becomes a child. It is what remains.
    void SetVisual(GameObject& visual, bool worldPositionStays = true);
    void ApplyForce(float speed); // along `_outward`, whatever the mass

protected:
    // What each kind of piece decides.
    virtual float SettleSpeedSq() const { return 0.25f; } // slower ones come to rest
    virtual float SettleDelay() const { return 0.8f; }    // after this many seconds
    virtual void ConfigurePickup(ResourcePickup&) {}      // sets its units and scale
    virtual ResourceType GetResourceType() const { return ResourceType::EggShell; }
    virtual int GetSourceId() const { return -1; }
    virtual void OnPreparePickupCollider(GameObject& /*visual*/) {} // before it is frozen
    virtual int AllocatePickupId();
    virtual void OnFreezeComplete(int /*pickupId*/) {}
    virtual void ServerPhysicsStep() {}
    virtual bool CanSettleHere() const { return true; }
    virtual void FreezeLocal(Vector3 position, Quaternion rotation, int pickupId);

    void Awake() override;
    void FixedUpdate() override;
    void OnServerReload() override;

    float _maxLifetime = 10;
    Sync<Vector3> _outward{this}; // the direction in which it was thrown
    Ref<Rigidbody> _rb;
    Ref<GameObject> _visualGO;

private:
    bool ServerIsSettled();
    void ServerFreeze();
    void RpcFreeze(Vector3 position, Quaternion rotation, int pickupId);

    Ref<RigidbodyFallProtection> _fallProtection;
    float _settleTimer = 0, _aliveTimer = 0, _totalTimer = 0; // a rescue restarts the first two
    bool _frozen = false;
};
