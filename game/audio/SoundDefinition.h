// One sound of the game: its clips and how they are played. Each is a file below content/SoundFX, known by its path,
// both in a component's data and in code:
//
//     "sound": "SoundFX/Facility/DoorOpen"
//     Assets::Load<SoundDefinition>("SoundFX/Facility/DoorOpen")
//
// Code never plays a clip itself; it hands a definition to SoundFX. The registry numbers all definitions for the
// network, in the order of their paths, which is the same on every peer.
#pragma once

#include "engine/audio/AudioSource.h"
#include "engine/base/OrderedMap.h"
#include "game/audio/VoiceEffectProfile.h"

#include <memory>
#include <vector>

struct SoundDefinition {
    std::string name;
    std::vector<std::shared_ptr<AudioClip>> clips; // one of them is drawn for each play
    float volume = 1;
    Vector2 volumeRandom{1, 1}, pitchRandom{1, 1}; // factors, from x to y
    std::shared_ptr<AudioMixerGroup> mixerGroup;
    int priority = 128; // 0 is the most important, 256 the least
    float spatialBlend = 1;
    float minDistance = 1, maxDistance = 25; // nothing is started farther away; 0 or less: no limit
    float spread = 0;
    Rolloff rolloff = Rolloff::Logarithmic;
    bool loop = false;           // for callers that choose between a one-shot and a loop
    float retriggerCooldown = 0; // real seconds between starts

    RECORD(SoundDefinition);

    std::shared_ptr<AudioClip> PickClip() const;
    float PickVolume() const;
    float PickPitch() const;
    bool PassesCooldown() const; // false if it has only just started
};

// How much of the game's sound is made before it is needed, see AudioWarmup.
struct WarmUpSettings {
    bool enabled = true;
    int memoryBudgetMB = 256, clipCapMB = 8;
    int concurrentLoads = 4;
    bool paClips = true; // the announcer's lines too
    RECORD(WarmUpSettings);
};

class SoundFXRegistry {
public:
    // Null, with an error, if content/SoundFXRegistry.json is missing.
    static const SoundFXRegistry* Instance();

    uint16_t GetId(const SoundDefinition* definition) const; // 0 if it has no file of its own
    std::shared_ptr<SoundDefinition> Resolve(uint16_t id) const;
    const std::vector<std::shared_ptr<SoundDefinition>>& Sounds() const { return _sounds; }

    std::shared_ptr<VoiceEffectProfile> defaultOcclusionProfile; // what a wall in between does
    WarmUpSettings warmUp;
    uint32_t OcclusionMask() const { return ~_passesSound; }

private:
    std::vector<std::shared_ptr<SoundDefinition>> _sounds;
    uint32_t _passesSound = 0; // layers
    OrderedMap<const SoundDefinition*, uint16_t> _ids;
};
