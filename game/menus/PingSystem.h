// Shows the crew what a player is pointing at: a mark for a few seconds, with the thing's name.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "game/audio/SoundFX.h"
#include "game/words/ResourceType.h"

class Player;
struct RaycastHit;

enum class PingKind : uint8_t { Surface, Layer, Object }; // Layer: of the egg

class PingSystem : public NetworkComponent {
    COMPONENT(PingSystem, NetworkComponent);

public:
    float range = 60, lifetimeSeconds = 5, cooldownSeconds = 0.5f;
    Sound pingSound;

    void CmdPing(Vector3 point, PingKind kind, uint32_t objectId, ResourceType resource);

protected:
    void Awake() override;
    void Update() override;

private:
    struct Ping {
        Vector3 point;
        PingKind kind = PingKind::Surface;
        uint32_t objectId = 0;
        ResourceType resource = ResourceType::EggShell;
    };
    bool Aim(RaycastHit& hit) const;
    static Ping Describe(const RaycastHit& hit);
    void Show(const Ping& ping);
    void RpcPing(Vector3 point, PingKind kind, uint32_t objectId, ResourceType resource);

    Ref<Player> _player;
    double _nextPing = 0;       // the owner's, in real time
    double _serverNextPing = 0; // on the network's clock
};
