/*
 * Carries an impact from the peer that simulates the body to the others. A forwarder on the bone
 * filters the contacts, the relay on the player sends the bone's index to the server, and the
 * server passes it on to everyone but the owner. There each peer finds the bone by that index,
 * looks for something it could have hit, and queues the effect.
 */
#include "game/player/ragdoll/NetworkRagdollImpactRelay.h"

#include "engine/effects/ImpactEffects.h"
#include "engine/effects/ImpactObject.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "game/player/ragdoll/RagdollStateController.h"

COMPONENT_CLASS(NetworkRagdollImpactRelay) {
    FIELDS(remoteHitLookupRadius);
    COMMAND(CmdRelayBoneImpact);
    // The owner is left out because the contact itself took place there.
    RPC(RpcPlayBoneImpact, ExcludeOwner);
}
COMPONENT_CLASS(BoneImpactForwarder) { FIELDS(minIntervalBetweenSends, minRelativeVelocity); }

void BoneImpactForwarder::OnContactBegin(const Contact& contact) {
    const Rigidbody* bone = contact.own.Body();
    auto* relay = gameObject.GetInParents<NetworkRagdollImpactRelay>();
    // A kinematic bone is moved by something other than physics, so its contacts are no impacts of
    // a limp body.
    if (!relay || !bone || bone->IsKinematic() || contact.points.empty()) return;
    // IsDue comes last because asking it uses up the interval. The other way round, a faint touch
    // could silence a hard blow right after it.
    if (contact.relativeVelocity.Length() < minRelativeVelocity || !IsDue(minIntervalBetweenSends)) return;
    relay->ReportLocalBoneImpact(*bone, contact.points[0].point, contact.points[0].normal,
                                 contact.relativeVelocity);
}

bool BoneImpactForwarder::IsDue(float interval) {
    // A refusal leaves the time alone, so a steady stream of contacts still gets one through per
    // interval. The starting value of -10 lets the first one pass at once.
    if (Time::Now() - _lastSendTime < double(interval)) return false;
    _lastSendTime = Time::Now();
    return true;
}

static const std::vector<Ref<Rigidbody>>& BonesOf(const GameObject& player) {
    return player.Get<RagdollStateController>()->Bones();
}

void NetworkRagdollImpactRelay::ReportLocalBoneImpact(const Rigidbody& bone, Vector3 point, Vector3 normal,
                                                      Vector3 relativeVelocity) {
    const std::vector<Ref<Rigidbody>>& bones = BonesOf(gameObject);
    auto found = std::find(bones.begin(), bones.end(), &bone);
    // A pointer means nothing to another peer, so the bone travels as its place in the list. This
    // relies on the list having the same order everywhere. Bodies owned by others report nothing,
    // whatever contacts they have here.
    if (IsOwner() && found != bones.end())
        Send<&NetworkRagdollImpactRelay::CmdRelayBoneImpact>(uint8_t(found - bones.begin()), point, normal,
                                                             relativeVelocity);
}

void NetworkRagdollImpactRelay::CmdRelayBoneImpact(uint8_t bone, Vector3 point, Vector3 normal,
                                                   Vector3 relativeVelocity) {
    const std::vector<Ref<Rigidbody>>& bones = BonesOf(gameObject);
    // The index comes from the network, so it is checked before use. One outside the list, or a
    // bone without a forwarder, is dropped.
    auto* forwarder = bone < bones.size() ? bones[bone]->gameObject.Get<BoneImpactForwarder>() : nullptr;
    // A modified client could report thousands. Those of an honest one can arrive a little closer together than they
    // were sent.
    if (forwarder && forwarder->IsDue(forwarder->minIntervalBetweenSends / 2))
        Send<&NetworkRagdollImpactRelay::RpcPlayBoneImpact>(bone, point, normal, relativeVelocity);
}

void NetworkRagdollImpactRelay::RpcPlayBoneImpact(uint8_t number, Vector3 point, Vector3 normal,
                                                  Vector3 relativeVelocity) {
    const std::vector<Ref<Rigidbody>>& bones = BonesOf(gameObject);
    if (number >= bones.size()) return;
    auto* striking = bones[number]->gameObject.Get<ImpactObject>();
    if (!striking) return;
    Collider* near[32];
    // What was struck isn't sent, so each peer searches around the point for itself. It gets up to
    // 32 colliders and takes the first that isn't part of this player, which needn't be the
    // nearest.
    size_t count = Physics::OverlapSphere(point, remoteHitLookupRadius, near, ~0u, Physics::Triggers::Ignore);
    Collider** hit =
        std::find_if(near, near + count, [&](Collider* each) { return !each->transform.IsUnder(transform); });
    // With nothing else nearby the impact is still queued, without a struck collider.
    Collider* struck = hit == near + count ? nullptr : *hit;
    ImpactEffects::Queue({.striking = striking,
                          .struck = ImpactObject::Of(struck),
                          .collider = struck,
                          .point = point,
                          .normal = normal,
                          .velocity = -relativeVelocity});
}
