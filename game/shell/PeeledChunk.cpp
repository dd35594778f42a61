/*
 * Takes a piece of shell from its peeling to its rest as a pickup. The server calls SetPeelData(),
 * then Init(), which attaches the chunk and pushes it off; a client's copy asks its own
 * EggShellSync for the piece when it starts. AttachChunk() also prepares a box collider that stays
 * inactive during the flight and replaces the mesh collider once the piece lies still. A peer that
 * has no piece yet when the body freezes hands the pickup to the manager instead.
 */
#include "game/shell/PeeledChunk.h"

#include "engine/base/Log.h"
#include "engine/geometry/Mesh.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Tween.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/MeshCollider.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/shell/EggShellChunk.h"
#include "game/shell/EggShellSync.h"

#include <algorithm>

COMPONENT_CLASS(PeeledChunk) {}

void PeeledChunk::SetPeelData(int chunkId, Vector3 outward) {
    SERVER_ONLY();
    _chunkId = chunkId;
    _outward = outward;
}

void PeeledChunk::Init(GameObject& chunk, float speed) {
    SERVER_ONLY();
    AttachChunk(chunk);
    ApplyForce(speed);
    if (auto* collider = chunk.Get<MeshCollider>()) {
        // Without friction, it comes out however tightly it is stuck between its neighbours.
        collider->friction = 0;
        // The minimum lets the piece's 0 win over its neighbours' friction. Half a second later
        // the maximum lets the other surface win: against 0.6, the friction goes from 0 to 0.6.
        // The collider may be gone by then, so it is held by a Ref.
        collider->frictionCombine = Collider::Combine::Minimum;
        CallLater(chunk, 0.5f, [collider = Ref<Collider>(collider)] {
            if (collider) collider->frictionCombine = Collider::Combine::Maximum;
        });
    }
}

void PeeledChunk::AttachChunk(GameObject& chunk) {
    if (auto& mesh = chunk.Get<EggShellChunk>()->GetMesh(); mesh && !mesh->positions.empty()) {
        Vector3 thin = chunk.transform.ToLocalDirection(_outward);
        // The mesh's points are in the chunk's space, so the direction is brought there too,
        // before SetPose() below can turn the chunk. A direction close to zero can't be
        // normalized, so up stands in for it.
        Box box = ComputeOBB(mesh->positions, thin.SqrLength() < 0.001f ? Vector3::Up() : thin);
        GameObject& lying = GameObject::Create("BoxCol", &chunk.transform);
        lying.SetActive(false);
        lying.SetLayer(gameObject.Layer());
        lying.transform.SetLocalPose(box.centre, box.rotation);
        lying.Add<BoxCollider>().SetBox({}, box.size);
        _boxColGO = lying;
    }
    if (auto* collider = chunk.Get<MeshCollider>()) collider->SetConvex(true); // bodies are made of hulls
    chunk.transform.SetPose(transform.Position(), transform.Rotation());       // the body might have moved on
    SetVisual(chunk);
    chunk.SetLayer(gameObject.Layer());
}

void PeeledChunk::OnClientStart() {
    // A host is a client too, but there Init() attaches the piece.
    if (IsServer()) return;
    if (auto* shell = GameObject::Find<EggShellSync>()) shell->ClientPeel(*this);
}

// Seen along the thin axis, the points' main direction is the one in which they vary most.
PeeledChunk::Box PeeledChunk::ComputeOBB(std::span<const Vector3> points, Vector3 thinAxis) {
    // The reference must not be nearly parallel to up, or the cross product would shrink towards
    // zero. Forward takes over when up is within about 26 degrees of the x axis.
    Vector3 up = thinAxis.Normalized(), reference = Abs(up.x) < 0.9f ? Vector3::Right() : Vector3::Forward();
    Vector3 side = Cross(up, reference).Normalized(), other = Cross(up, side).Normalized();
    Vector2 mean;
    for (Vector3 point : points) mean += Vector2{Dot(point, side), Dot(point, other)} / float(points.size());
    float xx = 0, xy = 0, yy = 0;
    for (Vector3 point : points) {
        Vector2 away = Vector2{Dot(point, side), Dot(point, other)} - mean;
        xx += away.x * away.x, xy += away.x * away.y, yy += away.y * away.y;
    }
    // Half the angle of the doubled covariance gives the direction of greatest spread. For points
    // at (1, 1) and (-1, -1), xx, xy and yy are all 2, so the turn is half of 90 degrees: 45.
    float turn = Atan2(xy, (xx - yy) / 2) / 2;
    Vector3 right = (side * Cos(turn) + other * Sin(turn)).Normalized(),
            forward = Cross(right, up).Normalized();

    // The limits start inside out, so the first point sets both. With no points the size would
    // come out negative, which is why AttachChunk() checks for an empty mesh first.
    Vector3 low = Vector3::One() * 1e9f, high = -low;
    for (Vector3 point : points) {
        Vector3 inBox{Dot(point, right), Dot(point, up), Dot(point, forward)};
        low = Min(low, inBox), high = Max(high, inBox);
    }
    Quaternion rotation = Quaternion::LookRotation(forward, up);
    // The middle was measured along the box's own axes, so it is rotated back into the space of
    // the points.
    return {rotation * ((low + high) * 0.5f), high - low, rotation};
}

// What remains

void PeeledChunk::OnPreparePickupCollider(GameObject& visual) {
    if (auto* collider = visual.Get<MeshCollider>()) Destroy(*collider);
    if (_boxColGO) _boxColGO->SetActive(true);
}

void PeeledChunk::ConfigurePickup(ResourcePickup& pickup) {
    auto* chunk = pickup.gameObject.Get<EggShellChunk>();
    ResourcePickupManager* manager = ResourcePickupManager::Instance();
    if (chunk) pickup.Units = manager ? manager->AreaToUnits(chunk->ApproximateArea()) : 1;
}

void PeeledChunk::FreezeLocal(Vector3 position, Quaternion rotation, int pickupId) {
    if (_visualGO) return Super::FreezeLocal(position, rotation, pickupId);
    if (ResourcePickupManager* manager = ResourcePickupManager::Instance(); manager && pickupId >= 0)
        manager->DeferShellPickup(pickupId, _chunkId, position, rotation); // until this peer has the shell
    else
        LogWarning("[PeeledChunk] chunk {} froze with no visual and no pickup manager", ChunkId());
}
