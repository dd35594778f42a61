// Makes one source sound as if it were in its room and heard from the listener's, muffled if there is a wall between
// them. It blends the profiles of both zones and of the wall, and glides the source's filters toward the result.
//
// Player voices carry a full controller. The lighter form, occlusion only, drives just the volume and a
// low-pass filter.
#pragma once

#include "engine/audio/AudioMixer.h"
#include "engine/objects/Component.h"
#include "game/audio/VoiceEffectProfile.h"

class AudioGainFilter;
class AudioSource;
class ChorusFilter;
class DistortionFilter;
class EchoFilter;
class HighPassFilter;
class LowPassFilter;
class ReverbFilter;

class AudioEffectController : public Component {
    COMPONENT(AudioEffectController, Component);

public:
    // A profile that replaces the rooms' own, or adds to them if it keeps their reverb; null ends it. While it
    // lasts, a `maxDistance` above 0 is the source's range.
    void SetOverride(std::shared_ptr<VoiceEffectProfile> profile, bool preserveZoneReverb = false,
                     float maxDistance = 0);
    // Sleepers are heard everywhere, without any room.
    void SetDreamChannel(bool on, std::shared_ptr<AudioMixerGroup> group);
    void SetGain(float value); // above 1 the source is amplified

    void ConfigureOcclusionOnly();
    bool OcclusionOnly() const { return occlusionOnly; }
    void SetOcclusionOnlyBaseVolume(float volume);
    bool IsOccluded() const { return _isOccluded; }

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;
    void Update() override;

private:
    bool IsMyTurn() const;
    bool TestOcclusion() const;
    VoiceEffectProfile Target() const;
    void Apply(const VoiceEffectProfile& sound);
    void UpdateOcclusionOnly(bool snap);
    void EnforceDream();

    bool enableOcclusion = true;
    bool occlusionOnly = false;
    float transitionSpeed = 15;

    AudioSource* _source = nullptr;
    LowPassFilter* _lowPass = nullptr;
    HighPassFilter* _highPass = nullptr;
    ReverbFilter* _reverb = nullptr;
    EchoFilter* _echo = nullptr;
    ChorusFilter* _chorus = nullptr;
    DistortionFilter* _distortion = nullptr;
    AudioGainFilter* _gainFilter = nullptr;

    VoiceEffectProfile _current, _target;
    bool _isOccluded = false, _wasPlaying = false;
    float _gain = 1;

    std::shared_ptr<VoiceEffectProfile> _override;
    bool _overrideKeepsReverb = false;
    float _usualMaxDistance = -1; // saved while an override has a range of its own

    float _baseVolume = 1, _occlusionVolume = 1, _occlusionCutoff = 22000;

    bool _dreams = false;
    std::shared_ptr<AudioMixerGroup> _dreamGroup, _usualGroup;
    float _usualBlend = 0;
    bool _usualBypass = false;
};
