// A piece of shell that was peeled off and flies away from the egg, until it comes to rest as a pickup. The server
// moves it; each peer gives it the piece from its own shell.
#pragma once

#include "engine/math/Quaternion.h"
#include "game/pickups/PhysicsPickup.h"

#include <span>

class PeeledChunk : public PhysicsPickup {
    COMPONENT(PeeledChunk, PhysicsPickup);

public:
    int ChunkId() const { return _chunkId; }
    void AttachChunk(GameObject& chunk);

    // On the server: before and after it is spawned.
    void SetPeelData(int chunkId, Vector3 outward);
    void Init(GameObject& chunk, float speed);

    // The smallest box round the points with one side roughly across the thin axis.
    struct Box {
        Vector3 centre, size;
        Quaternion rotation; // y along the thin axis
    };
    static Box ComputeOBB(std::span<const Vector3> points, Vector3 thinAxis);

protected:
    void OnClientStart() override;

    float SettleSpeedSq() const override { return 0.75f * 0.75f; }
    float SettleDelay() const override { return 1; }
    void ConfigurePickup(ResourcePickup& pickup) override;
    int GetSourceId() const override { return _chunkId; }
    void OnPreparePickupCollider(GameObject& visual) override;
    void FreezeLocal(Vector3 position, Quaternion rotation, int pickupId) override;

private:
    Sync<int> _chunkId{this};
    Ref<GameObject> _boxColGO; // the piece's collider once it is at rest
};
