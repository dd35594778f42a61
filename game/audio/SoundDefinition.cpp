#include "game/audio/SoundDefinition.h"

#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/objects/Assets.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"

DESCRIBE_RECORD(SoundDefinition, name, clips, volume, volumeRandom, pitchRandom, mixerGroup, priority,
                spatialBlend, minDistance, maxDistance, spread, rolloff, loop, retriggerCooldown)

std::shared_ptr<AudioClip> SoundDefinition::PickClip() const {
    return clips.empty() ? nullptr : clips[clips.size() == 1 ? 0 : size_t(Dice().Int(0, int(clips.size())))];
}

float SoundDefinition::PickVolume() const { return volume * Dice().Float(volumeRandom.x, volumeRandom.y); }

float SoundDefinition::PickPitch() const { return Dice().Float(pitchRandom.x, pitchRandom.y); }

bool SoundDefinition::PassesCooldown() const {
    if (retriggerCooldown <= 0) return true;
    static PeerLocal<OrderedMap<const SoundDefinition*, double>> starts;
    const double* last = starts->Find(this);
    if (last && Time::Unscaled() - *last < double(retriggerCooldown)) return false;
    (*starts)[this] = Time::Unscaled();
    return true;
}

DESCRIBE_RECORD(WarmUpSettings, enabled, memoryBudgetMB, clipCapMB, concurrentLoads, paClips)

namespace {
struct RegistryDescription {
    std::shared_ptr<VoiceEffectProfile> defaultOcclusionProfile;
    std::vector<std::string> layersThatPassSound;
    WarmUpSettings warmUp;
    RECORD(RegistryDescription);
};
DESCRIBE_RECORD(RegistryDescription, defaultOcclusionProfile, layersThatPassSound, warmUp)

PeerLocal<std::unique_ptr<SoundFXRegistry>> s_registry;
}

const SoundFXRegistry* SoundFXRegistry::Instance() {
    if (*s_registry) return s_registry->get();
    auto description = Assets::Load<RegistryDescription>("SoundFXRegistry");
    if (!description) {
        LogError("[SoundFX] SoundFXRegistry asset not found at Resources/SoundFXRegistry");
        return nullptr;
    }
    auto registry = std::make_unique<SoundFXRegistry>();
    registry->_sounds = Assets::LoadAll<SoundDefinition>("SoundFX");
    for (size_t i = 0; i < registry->_sounds.size(); ++i)
        registry->_ids[registry->_sounds[i].get()] = uint16_t(i + 1);
    registry->warmUp = description->warmUp;
    registry->defaultOcclusionProfile = description->defaultOcclusionProfile;
    for (const std::string& name : description->layersThatPassSound)
        registry->_passesSound |= Layers::Mask({name});
    *s_registry = std::move(registry);
    return s_registry->get();
}

uint16_t SoundFXRegistry::GetId(const SoundDefinition* definition) const {
    const uint16_t* id = _ids.Find(definition);
    return id ? *id : 0;
}

std::shared_ptr<SoundDefinition> SoundFXRegistry::Resolve(uint16_t id) const {
    return id == 0 || id > _sounds.size() ? nullptr : _sounds[id - 1u];
}
