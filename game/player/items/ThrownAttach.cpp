#include "game/player/items/ThrownAttach.h"

#include "engine/animation/Animator.h"
#include "engine/data/Format.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Collider.h"
#include "engine/render/SkinnedMeshRenderer.h"
#include "game/player/Player.h"
#include "game/player/items/HeldItem.h"

namespace {
constexpr HumanBone RideBones[] = {
    HumanBone::Hips,          HumanBone::Spine,         HumanBone::Chest,         HumanBone::UpperChest,
    HumanBone::Neck,          HumanBone::Head,          HumanBone::LeftShoulder,  HumanBone::LeftUpperArm,
    HumanBone::LeftLowerArm,  HumanBone::LeftHand,      HumanBone::RightShoulder, HumanBone::RightUpperArm,
    HumanBone::RightLowerArm, HumanBone::RightHand,     HumanBone::LeftUpperLeg,  HumanBone::LeftLowerLeg,
    HumanBone::LeftFoot,      HumanBone::RightUpperLeg, HumanBone::RightLowerLeg, HumanBone::RightFoot};

const Animator* AnimatorOf(const Player& player) { return player.gameObject.GetInChildren<Animator>(); }

void RideOn(SurfaceAttachment& place, HumanBone bone, Transform* transform) {
    place.boneIndex = int(bone);
    place.follow = transform;
}

bool RideAbove(SurfaceAttachment& place, const Animator& animator, const Transform* part) {
    for (; part; part = part->Parent())
        for (HumanBone bone : RideBones)
            if (animator.Bone(bone) == part) {
                RideOn(place, bone, animator.Bone(bone));
                return true;
            }
    return false;
}

void RideNearest(SurfaceAttachment& place, const Animator& animator) {
    float nearest = std::numeric_limits<float>::infinity();
    for (HumanBone bone : RideBones) {
        Transform* transform = animator.Bone(bone);
        float distance = transform ? (transform->Position() - place.point).SqrLength() : nearest;
        if (distance >= nearest) continue;
        nearest = distance;
        RideOn(place, bone, transform);
    }
}

// Bodies are hit at their skin, not at the capsule around them.
bool ProbeSkin(SurfaceAttachment& place, const Player& victim, const Animator& animator, Vector3 origin,
               Vector3 direction, float distance) {
    bool hits = false;
    for (const auto* part : victim.gameObject.GetAllInChildren<SkinnedMeshRenderer>()) {
        SkinnedMeshRenderer::Hit hit;
        if (!part->Raycast(origin, direction, hit, distance) || !RideAbove(place, animator, hit.bone))
            continue;
        hits = true;
        distance = hit.distance;
        place.point = hit.point;
        place.normal = hit.normal;
    }
    return hits;
}

// Limp bodies have solid parts.
bool ProbeBody(SurfaceAttachment& place, const Player& victim, const Animator& animator, Vector3 origin,
               Vector3 direction, float distance, float radius, uint32_t mask) {
    auto isVictim = [&](const RaycastHit& each) {
        return each.collider->gameObject.GetInParents<Player>() == &victim;
    };
    RaycastHit hit;
    if (!Physics::SphereCast(origin, radius, direction, hit, distance, mask, Physics::Triggers::Ignore,
                             isVictim) ||
        !RideAbove(place, animator, &hit.collider->transform))
        return false;
    place.point = hit.point;
    place.normal = hit.normal;
    if (place.normal.SqrLength() <= 1e-6f) place.normal = (hit.point - place.follow->Position()).Normalized();
    if (place.normal.SqrLength() <= 1e-6f) place.normal = -direction;
    return true;
}

std::string PathTo(const Transform& root, const Transform& part) {
    std::string path;
    for (const Transform* at = &part; at != &root; at = at->Parent()) {
        if (!at) return "";
        path = std::to_string(at->SiblingIndex()) + (path.empty() ? "" : "/" + path);
    }
    return path;
}

Transform* AlongPath(Transform& root, std::string_view path) {
    Transform* at = &root;
    while (!path.empty()) {
        size_t end = std::min(path.find('/'), path.size());
        auto index = Parse<uint32_t>(path.substr(0, end));
        if (!index || *index >= at->Children().size()) return &root;
        at = at->Children()[*index];
        path.remove_prefix(std::min(end + 1, path.size()));
    }
    return at;
}
}

bool ThrownAttach::Sweep(const HeldItem& self, const Player* ignored, Vector3 origin, Vector3 direction,
                         float distance, float radius, uint32_t mask, RaycastHit& hit) {
    auto counts = [&](const RaycastHit& each) {
        const GameObject& object = each.collider->gameObject;
        return object.GetInParents<HeldItem>() != &self &&
               !(ignored && object.GetInParents<Player>() == ignored);
    };
    return Physics::SphereCast(origin, radius, direction, hit, distance, mask, Physics::Triggers::Ignore,
                               counts);
}

SurfaceAttachment ThrownAttach::Resolve(const RaycastHit& hit, Vector3 sweepOrigin, Vector3 direction,
                                        uint32_t bodyMask, float bodyProbeDistance, float bodyProbeRadius) {
    SurfaceAttachment place{.point = hit.point, .normal = hit.normal};
    GameObject& object = hit.collider->gameObject;
    if (const Player* victim = object.GetInParents<Player>()) {
        place.targetNetId = victim->NetId();
        const Animator* animator = AnimatorOf(*victim);
        float reach = hit.distance + bodyProbeDistance;
        if (animator && !ProbeSkin(place, *victim, *animator, sweepOrigin, direction, reach) &&
            !ProbeBody(place, *victim, *animator, sweepOrigin, direction, reach, bodyProbeRadius, bodyMask)) {
            RideNearest(place, *animator);
            if (place.follow) // from where it passes the body
                ProbeSkin(place, *victim, *animator, place.point, place.follow->Position() - place.point,
                          bodyProbeDistance);
        }
    } else if (const auto* identity = object.GetInParents<NetworkIdentity>()) {
        place.targetNetId = identity->NetId();
        place.follow = &object.transform;
        place.followPath = PathTo(identity->transform, object.transform);
    }
    return place;
}

Transform* ThrownAttach::ResolveFollow(uint32_t targetNetId, int boneIndex, const std::string& followPath) {
    NetworkIdentity* identity = targetNetId != 0 ? NetworkClient::Find(targetNetId) : nullptr;
    if (!identity && targetNetId != 0) identity = NetworkServer::Find(targetNetId);
    if (!identity) return nullptr;
    if (boneIndex < 0) return AlongPath(identity->transform, followPath);
    const Player* player = identity->gameObject.Get<Player>();
    const Animator* animator = player ? AnimatorOf(*player) : nullptr;
    bool isRideBone =
        std::find(std::begin(RideBones), std::end(RideBones), HumanBone(boneIndex)) != std::end(RideBones);
    Transform* bone = animator && isRideBone ? animator->Bone(HumanBone(boneIndex)) : nullptr;
    return bone ? bone : &identity->transform;
}

Quaternion ThrownAttach::SurfaceRotation(Vector3 normal, float roll) {
    Vector3 up = normal.SqrLength() < 1e-6f ? Vector3::Up() : normal.Normalized();
    Vector3 reference = Abs(up.y) > 0.95f ? Vector3{0, 0, 1} : Vector3::Up();
    return Quaternion::AngleAxis(roll, up) * Quaternion::LookRotation(Cross(reference, up).Normalized(), up);
}
