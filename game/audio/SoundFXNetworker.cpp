#include "game/audio/SoundFXNetworker.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/References.h"

COMPONENT_CLASS(SoundFXNetworker) {
    COMMAND(CmdPlay, AnyClient);
    COMMAND(CmdPlayAt, AnyClient);
    COMMAND(CmdPlayAttached, AnyClient);
    RPC(RpcPlay);
    RPC(RpcPlayAt);
    RPC(RpcPlayAttached);
}

namespace {
// The id that it travels under, or 0 if it has none.
uint16_t IdOf(const Sound& sound) {
    const SoundFXRegistry* registry = sound ? SoundFXRegistry::Instance() : nullptr;
    if (!registry) return 0;
    uint16_t id = registry->GetId(sound.get());
    if (id == 0) LogWarning("[SoundFX] '{}' has no registry id", sound->name);
    return id;
}

Sound SoundOf(uint16_t id) {
    const SoundFXRegistry* registry = SoundFXRegistry::Instance();
    return registry ? registry->Resolve(id) : nullptr;
}
}

void SoundFXNetworker::Awake() {
    if (*s_instance)
        LogWarning("[SoundFX] multiple SoundFXNetworker instances in scene");
    else
        *s_instance = this;
}

void SoundFXNetworker::RequestPlay(const Sound& sound) {
    uint16_t id = IdOf(sound);
    if (id == 0) return;
    if (IsServer())
        Send<&SoundFXNetworker::RpcPlay>(id);
    else
        Send<&SoundFXNetworker::CmdPlay>(id);
}

void SoundFXNetworker::RequestPlayAt(const Sound& sound, Vector3 position) {
    uint16_t id = IdOf(sound);
    if (id == 0) return;
    if (IsServer())
        Send<&SoundFXNetworker::RpcPlayAt>(id, position);
    else
        Send<&SoundFXNetworker::CmdPlayAt>(id, position);
}

void SoundFXNetworker::RequestPlayAttached(const Sound& sound, GameObject& target) {
    uint16_t id = IdOf(sound);
    if (id == 0) return;
    if (IsServer())
        Send<&SoundFXNetworker::RpcPlayAttached>(id, target);
    else
        Send<&SoundFXNetworker::CmdPlayAttached>(id, target);
}

// A client can't flood the others with sounds, or send ones that nobody has.
bool SoundFXNetworker::Accepts(const Connection& sender, uint16_t id) {
    return SoundOf(id) && _allowance.Take(sender);
}

void SoundFXNetworker::CmdPlay(Connection& sender, uint16_t id) {
    if (Accepts(sender, id)) Send<&SoundFXNetworker::RpcPlay>(id);
}

void SoundFXNetworker::CmdPlayAt(Connection& sender, uint16_t id, Vector3 position) {
    if (Accepts(sender, id)) Send<&SoundFXNetworker::RpcPlayAt>(id, position);
}

void SoundFXNetworker::CmdPlayAttached(Connection& sender, uint16_t id, Ref<GameObject> target) {
    if (Accepts(sender, id)) Send<&SoundFXNetworker::RpcPlayAttached>(id, target);
}

void SoundFXNetworker::RpcPlay(uint16_t id) { SoundFX::Play(SoundOf(id)); }

void SoundFXNetworker::RpcPlayAt(uint16_t id, Vector3 position) { SoundFX::PlayAt(SoundOf(id), position); }

void SoundFXNetworker::RpcPlayAttached(uint16_t id, Ref<GameObject> target) {
    if (target) SoundFX::PlayAttached(SoundOf(id), target->transform);
}

namespace SoundFX {

void PlayNetworked(const Sound& sound) {
    if (SoundFXNetworker* networker = SoundFXNetworker::Instance()) return networker->RequestPlay(sound);
    LogWarning("[SoundFX] No SoundFXNetworker in scene");
    Play(sound);
}

void PlayNetworkedAt(const Sound& sound, Vector3 position) {
    if (SoundFXNetworker* networker = SoundFXNetworker::Instance())
        return networker->RequestPlayAt(sound, position);
    LogWarning("[SoundFX] No SoundFXNetworker in scene");
    PlayAt(sound, position);
}

void PlayNetworkedAttached(const Sound& sound, GameObject& target) {
    if (SoundFXNetworker* networker = SoundFXNetworker::Instance())
        networker->RequestPlayAttached(sound, target);
    else
        PlayAttached(sound, target.transform);
}
}
