/*
 * Carries a piece from flight to rest. On the server, each physics step first lets the subclass
 * act through ServerPhysicsStep, then advances the timers and asks ServerIsSettled. Once that
 * agrees, ServerFreeze fixes the pose and the id, sends them to the clands, and runs FreezeLocal
 * itself, which clients run when the message arrives.
 */
#include "game/pickups/PhysicsPickup.h"

#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Rigidbody.h"
#include "game/effects/LyingShadow.h"
#include "game/facility/RigidbodyFallProtection.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/ResourcePickupManager.h"

COMPONENT_CLASS(PhysicsPickup) {
    PRIVATE_FIELDS(maxLifetime);
    RPC(RpcFreeze);
}

// After this many lifetimes, a piece is frozen whatever it is doing.
static constexpr float HardLifetimeFactor = 3;

void PhysicsPickup::Awake() {
    _rb = gameObject.Get<Rigidbody>();
    _fallProtection = gameObject.Get<RigidbodyFallProtection>();
    // A rescued piece gets a fresh lifetime, but `_totalTimer` runs on, so that repeated rescues
    // can't keep it moving forever.
    if (_fallProtection) _fallProtection->Recovered.Add(this, [this] { _settleTimer = _aliveTimer = 0; });
}

void PhysicsPickup::OnServerReload() { Destroy(gameObject); }

void PhysicsPickup::SetVisual(GameObject& visual, bool worldPositionStays) {
    _visualGO = visual;
    visual.transform.SetParent(&transform, worldPositionStays);
    LyingShadow::EnsureOn(visual); // already in flight, or it would pop up when the piece has come to rest
}

void PhysicsPickup::ApplyForce(float speed) {
    if (_rb) _rb->AddForce(_outward.Get() * speed, ForceMode::VelocityChange);
}

void PhysicsPickup::FixedUpdate() {
    if (!IsServer() || _frozen) return;
    ServerPhysicsStep();
    // The step may have destroyed this object, as PickupSettler does once its pickup has been
    // taken. Such a piece must not be frozen.
    if (!IsAlive()) return;
    _aliveTimer += Time::FixedDelta;
    _totalTimer += Time::FixedDelta;
    if (ServerIsSettled()) ServerFreeze();
}

bool PhysicsPickup::ServerIsSettled() {
    // With the default lifetime of 10 seconds this is after 30, even for a piece that is still
    // stuck in terrain.
    if (_totalTimer >= _maxLifetime * HardLifetimeFactor) return true;
    if (_aliveTimer < _maxLifetime) {
        // By default the speed must stay at or below 0.5 (0.25 squared) for 0.8 seconds on end;
        // one faster step starts the count again. After `_maxLifetime` neither speed nor place
        // matters.
        if ((_rb && _rb->Velocity().SqrLength() > SettleSpeedSq()) || !CanSettleHere()) {
            _settleTimer = 0;
            return false;
        }
        _settleTimer += Time::FixedDelta;
        if (_settleTimer < SettleDelay()) return false;
    }
    // Pieces inside terrain are pushed out first.
    if (_aliveTimer < 2 * _maxLifetime && _fallProtection && _fallProtection->HoldOffSettling()) {
        _settleTimer = 0;
        return false;
    }
    return true;
}

int PhysicsPickup::AllocatePickupId() {
    ResourcePickupManager* manager = ResourcePickupManager::Instance();
    return manager ? manager->NextId() : -1;
}

// Clients turn the visual into a pickup before its body is removed.
void PhysicsPickup::ServerFreeze() {
    // Set first, so that a further FixedUpdate can't freeze the piece twice.
    _frozen = true;
    Vector3 position = transform.Position();
    Quaternion rotation = transform.Rotation();
    int pickupId = AllocatePickupId();
    Send<&PhysicsPickup::RpcFreeze>(position, rotation, pickupId);
    FreezeLocal(position, rotation, pickupId);
    OnFreezeComplete(pickupId);
    Destroy(gameObject);
}

void PhysicsPickup::RpcFreeze(Vector3 position, Quaternion rotation, int pickupId) {
    // A host has already done this in ServerFreeze.
    if (!IsServer()) FreezeLocal(position, rotation, pickupId);
}

void PhysicsPickup::FreezeLocal(Vector3 position, Quaternion rotation, int pickupId) {
    if (!_visualGO) return;
    GameObject& visual = *_visualGO;
    // The body takes the server's pose while the visual is still its child, and only then lets go
    // of it.
    transform.SetPose(position, rotation);
    ResourcePickupManager* manager = ResourcePickupManager::Instance();
    visual.transform.SetParent(manager ? &manager->transform : nullptr);
    OnPreparePickupCollider(visual);
    ResourcePickup* pickup = visual.Get<ResourcePickup>();
    if (!pickup) pickup = &visual.Add<ResourcePickup>();
    // Before Register, which expects units and scale to be set.
    ConfigurePickup(*pickup);
    if (pickupId >= 0 && manager) manager->Register(pickupId, *pickup, GetResourceType(), GetSourceId());
}
