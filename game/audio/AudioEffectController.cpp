#include "game/audio/AudioEffectController.h"

#include "engine/audio/AudioListener.h"
#include "engine/audio/AudioSource.h"
#include "engine/audio/SourceFilters.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "game/audio/AudioGainFilter.h"
#include "game/audio/AudioListenerUtil.h"
#include "game/audio/SoundDefinition.h"
#include "game/audio/VoiceEffectZone.h"

#include <algorithm>

COMPONENT_CLASS(AudioEffectController) {
    FIELDS(enableOcclusion, occlusionOnly, transitionSpeed);
    type.Requires<AudioSource>();
    type.Requires<LowPassFilter>();
    type.Requires<HighPassFilter>();
    type.Requires<ReverbFilter>();
    type.Requires<EchoFilter>();
    type.Requires<ChorusFilter>();
    type.Requires<DistortionFilter>();
}

namespace {

constexpr size_t MaxUpdatesPerFrame = 10; // controllers that look around again; the others have to wait

PeerLocal<std::vector<AudioEffectController*>> s_all; // in the order they were enabled

const VoiceEffectProfile& Clear() { // no room and no effect
    static const VoiceEffectProfile clear = VoiceEffectProfile().Resolved();
    return clear;
}

VoiceEffectProfile SoundOf(const VoiceEffectZone* zone) { return zone ? zone->profile->Resolved() : Clear(); }

// What a wall does to sound, and which layers are walls.
const VoiceEffectProfile* OcclusionProfile() {
    const SoundFXRegistry* registry = SoundFXRegistry::Instance();
    return registry ? registry->defaultOcclusionProfile.get() : nullptr;
}
}

void AudioEffectController::Awake() {
    _source = gameObject.Get<AudioSource>();
    _lowPass = gameObject.Get<LowPassFilter>();
    _highPass = gameObject.Get<HighPassFilter>();
    _reverb = gameObject.Get<ReverbFilter>();
    _echo = gameObject.Get<EchoFilter>();
    _chorus = gameObject.Get<ChorusFilter>();
    _distortion = gameObject.Get<DistortionFilter>();
    _source->bypassReverbZones = true; // it makes its own
    if (occlusionOnly) return ConfigureOcclusionOnly();
    _isOccluded = TestOcclusion();
    _current = _target = Target();
    Apply(_current);
}

void AudioEffectController::OnEnable() { s_all->push_back(this); }

void AudioEffectController::OnDisable() { std::erase(*s_all, this); }

void AudioEffectController::Update() {
    // A source that begins to play sounds right at once; others glide.
    bool playing = _source->IsPlaying(), snap = playing && !_wasPlaying;
    _wasPlaying = playing;
    if (_dreams) EnforceDream();
    bool looksAround = snap || IsMyTurn();
    if (looksAround) _isOccluded = TestOcclusion();
    if (occlusionOnly) return UpdateOcclusionOnly(snap);

    if (looksAround) _target = Target();
    _current = snap ? _target : VoiceEffectProfile::Lerp(_current, _target, Time::Delta() * transitionSpeed);
    Apply(_current);
}

// A window of ten controllers that moves on every frame.
bool AudioEffectController::IsMyTurn() const {
    size_t count = s_all->size();
    if (count <= MaxUpdatesPerFrame) return true;
    size_t index = size_t(std::find(s_all->begin(), s_all->end(), this) - s_all->begin());
    size_t offset = size_t(Time::FrameNumber()) * MaxUpdatesPerFrame % count;
    return (index + count - offset) % count < MaxUpdatesPerFrame;
}

bool AudioEffectController::TestOcclusion() const {
    AudioListener* listener = AudioListenerUtil::Active();
    if (_dreams || !enableOcclusion || !listener) return false;
    Vector3 from = listener->transform.Position(), way = transform.Position() - from;
    float distance = way.Length();
    if (distance <= 0.1f) return false;

    const SoundFXRegistry* registry = SoundFXRegistry::Instance();
    uint32_t layers = registry ? registry->OcclusionMask() : 0;
    Transform& own = const_cast<Transform&>(transform).Root();
    return Physics::Raycast(from, way, distance, layers, Physics::Triggers::Ignore,
                            [&](const RaycastHit& hit) { return !hit.collider->transform.IsUnder(own); });
}

VoiceEffectProfile AudioEffectController::Target() const {
    if (_dreams) return Clear();
    if (_override && !_overrideKeepsReverb) return _override->Resolved();

    VoiceEffectZone *around = VoiceEffectZone::At(transform.Position()),
                    *listenerZone = VoiceEffectZone::ActiveZone();
    VoiceEffectProfile sound = SoundOf(around), listener = SoundOf(listenerZone);
    if (around != listenerZone) sound = VoiceEffectProfile::BlendZones(sound, listener);
    const VoiceEffectProfile* wall = _isOccluded ? OcclusionProfile() : nullptr;
    if (wall) sound = VoiceEffectProfile::BlendOcclusion(sound, wall->Resolved(), listener);
    if (_override) sound = VoiceEffectProfile::ApplyOverrideKeepReverb(sound, _override->Resolved());
    return sound;
}

void AudioEffectController::Apply(const VoiceEffectProfile& sound) {
    _source->volume = _gain * sound.volume;
    _lowPass->cutoff = _dreams ? 22000 : sound.lowPassCutoff;
    _lowPass->resonance = _dreams ? 1 : sound.lowPassResonance;
    _highPass->cutoff = _dreams ? 10 : sound.highPassCutoff;
    _highPass->resonance = _dreams ? 1 : sound.highPassResonance;

    _reverb->SetEnabled(!_dreams);
    _reverb->preset = ReverbPreset::User;
    _reverb->settings = sound.reverb;
    _echo->SetEnabled(!_dreams && sound.useEcho);
    _echo->delay = sound.echoDelay, _echo->decayRatio = sound.echoDecayRatio;
    _echo->wetMix = sound.echoWetMix, _echo->dryMix = sound.echoDryMix;
    _chorus->SetEnabled(!_dreams && sound.useChorus);
    _chorus->dryMix = sound.chorusDryMix;
    _chorus->wetMix1 = sound.chorusWetMix1, _chorus->wetMix2 = sound.chorusWetMix2,
    _chorus->wetMix3 = sound.chorusWetMix3;
    _chorus->delay = sound.chorusDelay, _chorus->rate = sound.chorusRate, _chorus->depth = sound.chorusDepth;
    _distortion->SetEnabled(!_dreams && sound.useDistortion);
    _distortion->level = sound.distortionLevel;
}

void AudioEffectController::UpdateOcclusionOnly(bool snap) {
    const VoiceEffectProfile* wall = _isOccluded ? OcclusionProfile() : nullptr;
    float share = snap ? 1 : Time::Delta() * transitionSpeed;
    _occlusionVolume = Lerp(_occlusionVolume, wall ? wall->volume : 1, share);
    _occlusionCutoff = Lerp(_occlusionCutoff, wall ? wall->lowPassCutoff : 22000, share);
    _source->volume = _gain * _occlusionVolume * _baseVolume;
    _lowPass->cutoff = _occlusionCutoff;
}

// At once, so that a sound that has just begun doesn't start with a bang.
void AudioEffectController::SetOcclusionOnlyBaseVolume(float volume) {
    _baseVolume = Max(volume, 0);
    if (_source && occlusionOnly) _source->volume = _gain * _occlusionVolume * _baseVolume;
}

void AudioEffectController::ConfigureOcclusionOnly() {
    occlusionOnly = true;
    if (!_source) return; // Awake will do it
    _source->bypassReverbZones = false;
    for (Component* filter :
         std::initializer_list<Component*>{_highPass, _reverb, _echo, _chorus, _distortion})
        filter->SetEnabled(false);
    _lowPass->cutoff = _occlusionCutoff = 22000;
    _occlusionVolume = 1;
}

void AudioEffectController::SetOverride(std::shared_ptr<VoiceEffectProfile> profile, bool preserveZoneReverb,
                                        float maxDistance) {
    if (profile && maxDistance > 0 && _source) {
        if (_usualMaxDistance < 0) _usualMaxDistance = _source->maxDistance;
        _source->maxDistance = maxDistance;
    } else if (!profile && _usualMaxDistance >= 0) {
        _source->maxDistance = _usualMaxDistance;
        _usualMaxDistance = -1;
    }
    _override = std::move(profile);
    _overrideKeepsReverb = preserveZoneReverb;
}

void AudioEffectController::SetDreamChannel(bool on, std::shared_ptr<AudioMixerGroup> group) {
    if (!_source || _dreams == on) return;
    _dreams = on;
    _dreamGroup = std::move(group);
    if (on) {
        _usualGroup = _source->group;
        _usualBlend = _source->spatialBlend;
        _usualBypass = _source->bypassReverbZones;
        return EnforceDream();
    }
    _source->group = _usualGroup;
    _source->spatialBlend = _usualBlend;
    _source->bypassReverbZones = _usualBypass;
}

void AudioEffectController::EnforceDream() {
    if (_dreamGroup) _source->group = _dreamGroup;
    _source->spatialBlend = 0;
    _source->bypassReverbZones = true;
}

void AudioEffectController::SetGain(float value) {
    _gain = Clamp01(value);
    if (value > 1 && !_gainFilter) _gainFilter = &gameObject.Add<AudioGainFilter>();
    if (_gainFilter) _gainFilter->SetGain(Max(value, 1));
}
