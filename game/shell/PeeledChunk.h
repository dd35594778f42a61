// A piece of shell that was peeled off and flies away from the egg. The server moves it; each peer gives it
// the piece from its own shell.
#pragma once

#include "engine/net/NetworkComponent.h"

class PeeledChunk : public NetworkComponent {
    COMPONENT(PeeledChunk, NetworkComponent);

public:
    int ChunkId() const { return _chunkId; }
    void AttachChunk(GameObject& chunk);

    // On the server: before and after it is spawned.
    void SetPeelData(int chunkId, Vector3 outward);
    void Init(GameObject& chunk, float force);

protected:
    void OnClientStart() override;

private:
    float _maxLifetime = 10;
    Sync<Vector3> _outward{this};
    Sync<int> _chunkId{this};
};
