#include "game/player/ragdoll/NetworkRagdollSync.h"

#include "engine/net/MovingPoses.h"
#include "engine/net/NetworkClock.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Rigidbody.h"
#include "game/player/ragdoll/RagdollCorpseClone.h"
#include "game/player/ragdoll/RagdollStateController.h"

#include <algorithm>

COMPONENT_CLASS(NetworkRagdollSync) {
    FIELDS(sendRate, interpolationDelay);
    COMMAND(CmdSetRagdollState);
    COMMAND(CmdSendBoneSnapshot, Unreliable);
    RPC(RpcReceiveBoneSnapshot, ExcludeOwner | Unreliable);
}

namespace {
constexpr double RestInterval = 0.5; // between snapshots of a body that is lying still
constexpr float StillDistance = 0.01f;
constexpr float ArmsLength = 1.6f;       // from a lying body's hips to where it gets up
constexpr double LongestGettingUp = 0.5; // how long a peer waits for the player's object

bool AreInWorld(const std::vector<Vector3>& positions) {
    return std::all_of(positions.begin(), positions.end(), &IsInWorld);
}
}

void NetworkRagdollSync::Awake() {
    _controller = gameObject.Get<RagdollStateController>();
    _corpse = gameObject.Get<RagdollCorpseClone>();
}

const std::vector<Ref<Rigidbody>>& NetworkRagdollSync::Bones() const {
    return _corpse->HasCorpse() ? _corpse->CorpseBones() : _controller->Bones();
}

void NetworkRagdollSync::Update() {
    if (IsOwner()) return SendSnapshots();
    if (_isRagdolled)
        FollowSnapshots();
    else
        GetUpOnceThere();
}

// On the owner's peer

void NetworkRagdollSync::NotifyGoRagdoll() {
    if (!IsOwner()) return;
    _ownerIsSending = true;
    _nextSend = 0;
    Send<&NetworkRagdollSync::CmdSetRagdollState>(true);
}

void NetworkRagdollSync::NotifyRecover() {
    if (!IsOwner() || _corpse->HasCorpse()) return; // players out of their body can fall and get up
    _ownerIsSending = false;
    Send<&NetworkRagdollSync::CmdSetRagdollState>(false);
}

NetworkRagdollSync::BoneSnapshot NetworkRagdollSync::TakeSnapshot() const {
    BoneSnapshot snapshot{Network::Time()};
    for (const auto& bone : Bones()) {
        snapshot.positions.push_back(bone->Position());
        snapshot.rotations.push_back(bone->Rotation());
    }
    return snapshot;
}

void NetworkRagdollSync::SendSnapshots() {
    double now = Time::Unscaled();
    if (!_ownerIsSending || now < _nextSend) return;
    BoneSnapshot snapshot = TakeSnapshot();
    bool isStill = std::equal(snapshot.positions.begin(), snapshot.positions.end(), _sent.positions.begin(),
                              _sent.positions.end(),
                              [](Vector3 a, Vector3 b) { return Distance(a, b) < StillDistance; });
    _nextSend = now + (isStill ? RestInterval : 1 / double(sendRate));
    Send<&NetworkRagdollSync::CmdSendBoneSnapshot>(snapshot.positions, snapshot.rotations);
    _sent = std::move(snapshot);
}

// On the server

void NetworkRagdollSync::CmdSendBoneSnapshot(std::vector<Vector3> positions,
                                             std::vector<Quaternion> rotations) {
    size_t count = Bones().size();
    if (positions.size() != count || rotations.size() != count || !AreInWorld(positions)) return;
    Send<&NetworkRagdollSync::RpcReceiveBoneSnapshot>(positions, rotations);
}

// On all other peers

void NetworkRagdollSync::OnRagdollStateChanged() {
    if (IsOwner()) return;
    _recoveredAt = Time::Now();
    if (!_isRagdolled) return;
    _controller->GoRagdoll(true);
    for (const auto& bone : _controller->Bones()) bone->SetKinematic(true);
    _older = {};
    _newer = TakeSnapshot(); // it stays still until the first one arrives
}

void NetworkRagdollSync::RpcReceiveBoneSnapshot(std::vector<Vector3> positions,
                                                std::vector<Quaternion> rotations) {
    if (IsOwner() || positions.size() != _controller->Bones().size() ||
        positions.size() != rotations.size() || !AreInWorld(positions))
        return;
    _older = std::move(_newer);
    _newer = {Network::Time(), std::move(positions), std::move(rotations)};
}

void NetworkRagdollSync::FollowSnapshots() {
    const std::vector<Ref<Rigidbody>>& bones = _controller->Bones();
    if (_newer.positions.size() != bones.size()) return;
    bool hasBoth = _older.positions.size() == bones.size() && _newer.timestamp > _older.timestamp;
    double shown = Network::Time() - double(interpolationDelay) - _older.timestamp;
    float way = hasBoth ? Clamp01(float(shown / (_newer.timestamp - _older.timestamp))) : 1;
    const BoneSnapshot& from = hasBoth ? _older : _newer;
    for (size_t i = 0; i < bones.size(); ++i)
        bones[i]->transform.SetPose(Lerp(from.positions[i], _newer.positions[i], way),
                                    Slerp(from.rotations[i], _newer.rotations[i], way));
}

// This call can arrive before the pose in which the player stands up, and the body would fly there and back.
void NetworkRagdollSync::GetUpOnceThere() {
    const Transform* hips = _controller->Hips();
    if (!hips) return;
    bool isThere = Distance(hips->Position(), transform.Position()) < ArmsLength;
    if (isThere || Time::Now() - _recoveredAt > LongestGettingUp) return _controller->ForceRecover();
    FollowSnapshots(); // even while its object is moving there
}
