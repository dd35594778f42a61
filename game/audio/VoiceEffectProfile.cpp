#include "game/audio/VoiceEffectProfile.h"

DESCRIBE_RECORD(VoiceEffectProfile, name, volume, useLowPass, lowPassCutoff, lowPassResonance, useHighPass,
                highPassCutoff, highPassResonance, reverbPreset, reverb, useEcho, echoDelay, echoDecayRatio,
                echoWetMix, echoDryMix, useChorus, chorusDryMix, chorusWetMix1, chorusWetMix2, chorusWetMix3,
                chorusDelay, chorusRate, chorusDepth, useDistortion, distortionLevel)

VoiceEffectProfile VoiceEffectProfile::Resolved() const {
    // Silent in each of its parts: mixed with a room, it leaves next to nothing of the room's reverb.
    static constexpr ReverbSettings silence{-10000, -10000, 0.1f, 0.1f, -10000, 0,
                                            -10000, 0,      5000, 250,  0,      0};
    VoiceEffectProfile resolved = *this;
    if (reverbPreset == ReverbPreset::Off)
        resolved.reverb = silence;
    else if (reverbPreset != ReverbPreset::User)
        resolved.reverb = SettingsOf(reverbPreset);
    resolved.reverbPreset = ReverbPreset::User;
    return resolved;
}

// Numbers glide; switches change to the goal's at once.
VoiceEffectProfile VoiceEffectProfile::Lerp(const VoiceEffectProfile& from, const VoiceEffectProfile& to,
                                            float t) {
    VoiceEffectProfile result = to;
    t = Clamp01(t);
    for (float VoiceEffectProfile::*field :
         {&VoiceEffectProfile::volume, &VoiceEffectProfile::lowPassCutoff,
          &VoiceEffectProfile::lowPassResonance, &VoiceEffectProfile::highPassCutoff,
          &VoiceEffectProfile::highPassResonance, &VoiceEffectProfile::echoDelay,
          &VoiceEffectProfile::echoDecayRatio, &VoiceEffectProfile::echoWetMix,
          &VoiceEffectProfile::echoDryMix, &VoiceEffectProfile::chorusDryMix,
          &VoiceEffectProfile::chorusWetMix1, &VoiceEffectProfile::chorusWetMix2,
          &VoiceEffectProfile::chorusWetMix3, &VoiceEffectProfile::chorusDelay,
          &VoiceEffectProfile::chorusRate, &VoiceEffectProfile::chorusDepth,
          &VoiceEffectProfile::distortionLevel})
        result.*field = from.*field + (to.*field - from.*field) * t;
    result.reverb = ::Lerp(from.reverb, to.reverb, t);
    return result;
}

void VoiceEffectProfile::TakeEcho(const VoiceEffectProfile& from) {
    useEcho = from.useEcho;
    echoDelay = from.echoDelay, echoDecayRatio = from.echoDecayRatio;
    echoWetMix = from.echoWetMix, echoDryMix = from.echoDryMix;
}

void VoiceEffectProfile::TakeChorus(const VoiceEffectProfile& from) {
    useChorus = from.useChorus;
    chorusDryMix = from.chorusDryMix;
    chorusWetMix1 = from.chorusWetMix1, chorusWetMix2 = from.chorusWetMix2,
    chorusWetMix3 = from.chorusWetMix3;
    chorusDelay = from.chorusDelay, chorusRate = from.chorusRate, chorusDepth = from.chorusDepth;
}

void VoiceEffectProfile::NarrowTo(const VoiceEffectProfile& other) {
    useLowPass |= other.useLowPass;
    lowPassCutoff = Min(lowPassCutoff, other.lowPassCutoff);
    lowPassResonance = Max(lowPassResonance, other.lowPassResonance);
    useHighPass |= other.useHighPass;
    highPassCutoff = Max(highPassCutoff, other.highPassCutoff);
}

VoiceEffectProfile VoiceEffectProfile::BlendZones(const VoiceEffectProfile& source,
                                                  const VoiceEffectProfile& listener) {
    VoiceEffectProfile result = source;
    result.volume = Min(source.volume, listener.volume);
    result.NarrowTo(listener);
    result.highPassResonance = Max(source.highPassResonance, listener.highPassResonance);
    result.reverb = ::Lerp(source.reverb, listener.reverb, 0.5f);
    if (!source.useEcho && listener.useEcho) result.TakeEcho(listener);
    if (!source.useChorus && listener.useChorus) result.TakeChorus(listener);
    result.useDistortion = source.useDistortion || listener.useDistortion;
    result.distortionLevel = Max(source.distortionLevel, listener.distortionLevel);
    return result;
}

VoiceEffectProfile VoiceEffectProfile::BlendOcclusion(const VoiceEffectProfile& base,
                                                      const VoiceEffectProfile& occlusion,
                                                      const VoiceEffectProfile& listener) {
    VoiceEffectProfile result = base;
    result.volume = Min(base.volume, occlusion.volume);
    result.NarrowTo(occlusion);
    result.reverb = listener.reverb;
    result.TakeEcho(listener);
    result.TakeChorus(listener);
    return result;
}

VoiceEffectProfile VoiceEffectProfile::ApplyOverrideKeepReverb(const VoiceEffectProfile& zone,
                                                               const VoiceEffectProfile& mask) {
    VoiceEffectProfile result = zone;
    result.volume = mask.volume;
    result.NarrowTo(mask);
    result.highPassResonance = Max(zone.highPassResonance, mask.highPassResonance);
    result.TakeChorus(mask);
    result.useDistortion = mask.useDistortion;
    result.distortionLevel = mask.distortionLevel;
    return result;
}
