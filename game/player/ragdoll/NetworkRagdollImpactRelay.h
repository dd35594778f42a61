// Plays a limp body's impacts on all peers. Only the peer that simulates it gets its contacts; it tells the others,
// where the bone then hits whatever is nearby.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/physics/Listeners.h"

class Rigidbody;

class NetworkRagdollImpactRelay : public NetworkComponent {
    COMPONENT(NetworkRagdollImpactRelay, NetworkComponent);

public:
    float remoteHitLookupRadius = 0.25f; // within which a peer looks for what was hit

    void ReportLocalBoneImpact(const Rigidbody& bone, Vector3 point, Vector3 normal,
                               Vector3 relativeVelocity);

private:
    void CmdRelayBoneImpact(uint8_t bone, Vector3 point, Vector3 normal, Vector3 relativeVelocity);
    void RpcPlayBoneImpact(uint8_t bone, Vector3 point, Vector3 normal, Vector3 relativeVelocity);
};

// On each bone that makes sounds.
class BoneImpactForwarder : public Component, public ContactListener {
    COMPONENT(BoneImpactForwarder, Component);

public:
    float minIntervalBetweenSends = 0.05f, minRelativeVelocity = 0.5f;

    void OnContactBegin(const Contact& contact) override;
    bool IsDue(float interval); // since the last one

private:
    double _lastSendTime = -10;
};
