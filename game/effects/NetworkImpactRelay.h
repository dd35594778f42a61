// Lets all peers see and hear a networked body's collisions. Only the peer that moves the body feels them; it tells the
// others, and each of them queues the same collision with its own effects.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/physics/Listeners.h"

#include <vector>

class Collider;
class ImpactObject;
class Rigidbody;

class NetworkImpactRelay : public NetworkComponent, public ContactListener {
    COMPONENT(NetworkImpactRelay, NetworkComponent);

public:
    float minIntervalBetweenSends = 0.05f; // seconds
    float minRelativeVelocity = 0.25f;     // collisions below it aren't sent
    float remoteHitLookupRadius = 0.25f;   // in which a peer looks for what was hit

    bool IsPhysicsOwner() const;

    void OnContactBegin(const Contact& contact) override;

protected:
    void Awake() override;

private:
    void CmdRelayImpact(Vector3 point, Vector3 normal, Vector3 relativeVelocity);
    void RpcPlayImpact(Vector3 point, Vector3 normal, Vector3 relativeVelocity);
    bool IsDue(float interval); // since the last one
    Collider* FindHitCollider(Vector3 point) const;

    Ref<ImpactObject> _impactObject;
    Ref<Rigidbody> _body;
    double _lastSendTime = -10;
};
