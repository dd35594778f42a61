// How a source's sound is coloured: by a room, a wall in between, a mask. Profiles blend, field by field.
#pragma once

#include "engine/audio/Reverb.h"

#include <string>

struct VoiceEffectProfile {
    std::string name;
    float volume = 1;
    bool useLowPass = false;
    float lowPassCutoff = 22000, lowPassResonance = 1;
    bool useHighPass = false;
    float highPassCutoff = 10, highPassResonance = 1;

    ReverbPreset reverbPreset = ReverbPreset::Off;
    ReverbSettings reverb; // if the preset is User

    bool useEcho = false;
    float echoDelay = 500, echoDecayRatio = 0.5f, echoWetMix = 1, echoDryMix = 1;
    bool useChorus = false;
    float chorusDryMix = 0.5f, chorusWetMix1 = 0.5f, chorusWetMix2 = 0.5f, chorusWetMix3 = 0.5f;
    float chorusDelay = 40, chorusRate = 0.8f, chorusDepth = 0.03f;
    bool useDistortion = false;
    float distortionLevel = 0.5f;

    RECORD(VoiceEffectProfile);

    // With the preset's numbers written out, so that it can be blended.
    VoiceEffectProfile Resolved() const;

    static VoiceEffectProfile Lerp(const VoiceEffectProfile& from, const VoiceEffectProfile& to, float t);

    // A sound from another room, through a wall, and under a mask that keeps the room.
    static VoiceEffectProfile BlendZones(const VoiceEffectProfile& source,
                                         const VoiceEffectProfile& listener);
    static VoiceEffectProfile BlendOcclusion(const VoiceEffectProfile& base,
                                             const VoiceEffectProfile& occlusion,
                                             const VoiceEffectProfile& listener);
    static VoiceEffectProfile ApplyOverrideKeepReverb(const VoiceEffectProfile& zone,
                                                      const VoiceEffectProfile& mask);

private:
    void TakeEcho(const VoiceEffectProfile& from);
    void TakeChorus(const VoiceEffectProfile& from);
    void NarrowTo(const VoiceEffectProfile& other); // the stricter filters of both
};
