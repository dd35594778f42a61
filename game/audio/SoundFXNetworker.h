// Carries networked sounds between the peers. There is one per scene.
#pragma once

#include "engine/net/ClientAllowance.h"
#include "engine/net/NetworkComponent.h"
#include "engine/objects/Singleton.h"
#include "game/audio/SoundFX.h"

class SoundFXNetworker : public NetworkComponent, public Singleton<SoundFXNetworker> {
    COMPONENT(SoundFXNetworker, NetworkComponent);

public:
    void RequestPlay(const Sound& sound);
    void RequestPlayAt(const Sound& sound, Vector3 position);
    void RequestPlayAttached(const Sound& sound, GameObject& target);

protected:
    void Awake() override;

private:
    void CmdPlay(Connection& sender, uint16_t id);
    void CmdPlayAt(Connection& sender, uint16_t id, Vector3 position);
    void CmdPlayAttached(Connection& sender, uint16_t id, Ref<GameObject> target);
    void RpcPlay(uint16_t id);
    void RpcPlayAt(uint16_t id, Vector3 position);
    void RpcPlayAttached(uint16_t id, Ref<GameObject> target);
    bool Accepts(const Connection& sender, uint16_t id);

    ClientAllowance _allowance{10, 20}; // of sounds that a client may send to everyone
};
