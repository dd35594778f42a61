// Where something thrown has hit, in a form that makes it stick to the same place on every peer: to a wall, a bone of
// somebody's body, or a part of another networked object.
//
//     RaycastHit hit;
//     if (ThrownAttach::Sweep(*this, thrower, last, direction, distance, radius, mask, hit)) {
//         SurfaceAttachment place = ThrownAttach::Resolve(hit, last, direction, bodyMask, 0.5f, 0.1f);
//         Send<&Splat::RpcStick>(place.targetNetId, place.boneIndex, place.followPath);
#pragma once

#include "engine/math/Quaternion.h"
#include "engine/physics/Physics.h"

#include <string>

class HeldItem;
class Player;

struct SurfaceAttachment {
    uint32_t targetNetId = 0;    // 0: nothing that moves
    int boneIndex = -1;          // a HumanBone of a player's body; -1: none
    std::string followPath;      // child indices from the object to the part that was hit: "0/3/1"
    Transform* follow = nullptr; // the same on this peer
    Vector3 point, normal;
};

namespace ThrownAttach {
// The first thing in its way, other than the item itself and `ignored`.
bool Sweep(const HeldItem& self, const Player* ignored, Vector3 origin, Vector3 direction, float distance,
           float radius, uint32_t mask, RaycastHit& hit);
// The probe looks for the part of a body behind the capsule that was hit.
SurfaceAttachment Resolve(const RaycastHit& hit, Vector3 sweepOrigin, Vector3 direction, uint32_t bodyMask,
                          float bodyProbeDistance, float bodyProbeRadius);
Transform* ResolveFollow(uint32_t targetNetId, int boneIndex,
                         const std::string& followPath); // null if it is gone
Quaternion SurfaceRotation(Vector3 normal, float roll);  // up is out of the surface
}
