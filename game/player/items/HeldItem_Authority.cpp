// Decides which peer moves a free item. Its network transform sends the owner's pose to the others, bit-exact at rest.
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/NetworkTransform.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Rigidbody.h"
#include "game/player/items/HeldItem.h"

void HeldItem::OnServerStart() { ServerGiveToHost(); }

void HeldItem::SuspendInterpolation() {
    if (itemRigidbody) itemRigidbody->interpolate = false;
}

void HeldItem::RestoreInterpolation() {
    if (itemRigidbody) itemRigidbody->interpolate = _authoredInterpolation;
}

void HeldItem::ServerGiveToHost() {
    SERVER_ONLY();
    if (Owner() == NetworkServer::OwnClient()) return;
    Vector3 position = transform.Position();
    Quaternion rotation = transform.Rotation();
    bool wasMovedElsewhere = Owner() != nullptr;
    NetworkServer::SetOwner(gameObject, NetworkServer::OwnClient());
    if (!itemRigidbody || holder || !wasMovedElsewhere) return;
    itemRigidbody->SetKinematic(!DropsWithPhysics() || HeldInPlace());
    itemRigidbody->Teleport(position, rotation);
}

void HeldItem::ServerBeginReclaim() {
    SERVER_ONLY();
    _reclaim.Stop();
    _reclaim = StartRoutine(Reclaim());
}

Routine HeldItem::Reclaim() {
    constexpr float Timeout = 2, SettleSeconds = 0.25f, SettleDistance = 0.01f;
    constexpr float FirstNews = 1; // until its owner reports how it flies, it doesn't move here
    Vector3 last = transform.Position();
    float settled = 0;
    for (float elapsed = 0; elapsed < Timeout && settled < SettleSeconds; elapsed += Time::FixedDelta) {
        co_await PhysicsStep{};
        if (holder) co_return;
        Vector3 now = transform.Position();
        bool isStill = elapsed > FirstNews && Distance(now, last) < SettleDistance;
        settled = isStill ? settled + Time::FixedDelta : 0;
        last = now;
    }
    if (!holder) ServerGiveToHost();
}

bool HeldItem::ServerReclaimNow() {
    SERVER_ONLY(false);
    if (holder) return false;
    _reclaim.Stop();
    ServerGiveToHost();
    return true;
}

void HeldItem::EnableNetworkTransform(Vector3 position, Quaternion rotation) {
    if (!_mover) return;
    transform.SetPose(position, rotation);
    _mover->SetEnabled(true);
    _mover->Reset();
    transform.SetPose(position, rotation);
}

void HeldItem::ServerEnsureNetworkTransform() {
    SERVER_ONLY();
    if (!_mover || holder) return;
    EnableNetworkTransform(transform.Position(), transform.Rotation());
    Send<&HeldItem::RpcEnsureNetworkTransform>(transform.Position(), transform.Rotation());
}

void HeldItem::RpcEnsureNetworkTransform(Vector3 position, Quaternion rotation) {
    if (!IsServer() && !holder) EnableNetworkTransform(position, rotation);
}

void HeldItem::ServerPutBack(Connection& client) {
    SERVER_ONLY();
    Send<&HeldItem::TargetPutBack>(client, transform.Position(), transform.Rotation());
}

void HeldItem::ServerRecoverTo(Vector3 position, Quaternion rotation) {
    SERVER_ONLY();
    if (holder) return;
    ServerGiveToHost();
    if (_mover)
        _mover->Teleport(position, rotation);
    else
        transform.SetPose(position, rotation);
    if (!itemRigidbody) return;
    itemRigidbody->Teleport(position, rotation);
    if (itemRigidbody->IsKinematic()) return;
    itemRigidbody->SetVelocity({});
    itemRigidbody->SetAngularVelocity({});
}
