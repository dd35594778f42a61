// Shows a limp body on the peers that don't simulate it: its bones follow the owner's updates, 20 times a second, and
// it gets up once the player's object has reached the place where it is lying.
#pragma once

#include "engine/math/Quaternion.h"
#include "engine/net/NetworkComponent.h"

#include <vector>

class RagdollCorpseClone;
class RagdollStateController;
class Rigidbody;

class NetworkRagdollSync : public NetworkComponent {
    COMPONENT(NetworkRagdollSync, NetworkComponent);

public:
    float sendRate = 20;
    float interpolationDelay = 0.05f;

    bool IsRagdolled() const { return _isRagdolled; }
    void NotifyGoRagdoll(); // called by the owner
    void NotifyRecover();

protected:
    void Awake() override;
    void Update() override;

private:
    struct BoneSnapshot {
        double timestamp = 0; // when it arrived
        std::vector<Vector3> positions;
        std::vector<Quaternion> rotations;
    };

    void CmdSetRagdollState(bool ragdolled) { _isRagdolled = ragdolled; }
    void CmdSendBoneSnapshot(std::vector<Vector3> positions, std::vector<Quaternion> rotations);
    void RpcReceiveBoneSnapshot(std::vector<Vector3> positions, std::vector<Quaternion> rotations);
    void OnRagdollStateChanged();

    const std::vector<Ref<Rigidbody>>& Bones() const; // those that the others see
    BoneSnapshot TakeSnapshot() const;
    void SendSnapshots();
    void FollowSnapshots();
    void GetUpOnceThere();

    Sync<bool> _isRagdolled{this, &NetworkRagdollSync::OnRagdollStateChanged};
    Ref<RagdollStateController> _controller;
    Ref<RagdollCorpseClone> _corpse;

    bool _ownerIsSending = false;
    double _nextSend = 0;
    BoneSnapshot _sent;

    BoneSnapshot _older, _newer;
    double _recoveredAt = 0; // when the owner reported getting up
};
