#include "game/audio/SoundFX.h"

#include "engine/audio/Audio.h"
#include "engine/audio/AudioListener.h"
#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/objects/Tween.h"
#include "game/audio/AudioListenerUtil.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double PendingLoadTimeout = 5;
constexpr float ShortRangeRolloffThreshold = 20;
constexpr int MaxLoopCopies = 4;

// The world's sounds stand still in a pause. Sounds without a group belong to the world.
bool RoutesThroughWorld(const std::shared_ptr<AudioMixerGroup>& group) {
    return !group || group->path == "Master/World" || group->path.starts_with("Master/World/");
}

// Falls off steeply near the source and ends in silence, for sounds that are only heard close by.
Curve MakeShortRangeRolloff() {
    Curve curve;
    for (int i = 0; i <= 15; ++i) {
        float t = float(i) / 15;
        curve.keys.push_back({t, Clamp01((1 / (t + 0.1f) - 1 / 1.1f) / (1 / 0.1f - 1 / 1.1f))});
    }
    for (size_t i = 0; i < curve.keys.size(); ++i) { // smooth: as steep as between its neighbours
        const CurveKey &before = curve.keys[i > 0 ? i - 1 : 0],
                       &after = curve.keys[std::min<size_t>(i + 1, 15)];
        curve.keys[i].inTangent = curve.keys[i].outTangent =
            (after.value - before.value) / (after.time - before.time);
    }
    return curve;
}

struct PoolVoice {
    AudioSource* source = nullptr;
    Sound def; // none: the voice is free
    Ref<GameObject> follow;
    bool isFollowing = false, isLoop = false;
    int generation = 1;
    double pendingDeadline = 0; // by when the clip must be loaded; 0 when it is not waited for
    float pendingStartTime = 0;
    float fadeFrom = 0, fadeSeconds = 0, fadeElapsed = 0; // a fade-out runs while the seconds are above 0

    bool IsHeld() const { return Audio::IsPaused() && !source->ignoreListenerPause; }
    bool IsPlaying() const { return source->IsPlaying() || pendingDeadline > 0 || IsHeld(); }
};

// Where a sound is to be heard.
struct Place {
    const GameObject* target = nullptr;
    std::optional<Vector3> position;
};

class SoundPool : public Component {
    COMPONENT(SoundPool, Component);

public:
    static SoundPool& Get();

    std::vector<PoolVoice> voices;

    int PlayOneShot(const Sound& def, Place place, float pitch, float volume, float startTime);
    int PlayLoop(const Sound& def, Place place, float pitch, float startTime);
    void Stop(PoolVoice& voice);
    static bool IsOutOfHearing(Vector3 point, float maxDistance);

protected:
    void Awake() override;
    void Update() override;

private:
    PoolVoice* Allocate(int priority);
    PoolVoice* RoomAmongLoops();
    bool MakesRoomForCopy(const Sound& def, std::optional<Vector3> point);
    int Configure(PoolVoice& voice, const Sound& def, Place place, bool loop, float pitch, float startTime,
                  float volume);
    void Begin(PoolVoice& voice, float startTime);
    void Release(PoolVoice& voice);
    void ReportFull() const;

    bool _reportedFull = false;
    Curve _shortRangeRolloff = MakeShortRangeRolloff();
};
COMPONENT_CLASS(SoundPool) { type.order = 500; } // after what it follows has moved

PeerLocal<Ref<SoundPool>> s_pool;

SoundPool& SoundPool::Get() {
    if (!*s_pool) *s_pool = GameObject::Create("[SoundFX]").Add<SoundPool>();
    return **s_pool;
}

void SoundPool::Awake() {
    gameObject.Persist();
    voices.resize(SoundFX::PoolSize);
    for (int i = 0; i < SoundFX::PoolSize; ++i)
        voices[size_t(i)].source =
            &GameObject::Create(fmt::format("Voice {:02}", i), &transform).Add<AudioSource>();
}

bool SoundPool::IsOutOfHearing(Vector3 point, float maxDistance) {
    AudioListener* listener = maxDistance > 0 ? AudioListenerUtil::Active() : nullptr;
    return listener && (listener->transform.Position() - point).SqrLength() > maxDistance * maxDistance;
}

// Starting. Both give the voice's number from 1, or 0 when nothing starts.

int SoundPool::PlayOneShot(const Sound& def, Place place, float pitch, float volume, float startTime) {
    if (!def || !def->PassesCooldown()) return 0;
    if (place.target) place.position = place.target->transform.Position();
    if (place.position && IsOutOfHearing(*place.position, def->maxDistance)) return 0;
    PoolVoice* voice = Allocate(def->priority);
    return voice ? Configure(*voice, def, place, false, pitch, startTime, volume) : 0;
}

int SoundPool::PlayLoop(const Sound& def, Place place, float pitch, float startTime) {
    if (!def) return 0;
    if (place.target) place.position = place.target->transform.Position();
    bool full = std::all_of(voices.begin(), voices.end(),
                            [](const PoolVoice& voice) { return voice.def != nullptr; });
    if (full && place.position && IsOutOfHearing(*place.position, def->maxDistance)) return 0;
    if (!MakesRoomForCopy(def, place.position)) return 0;
    PoolVoice* voice = Allocate(def->priority);
    return voice ? Configure(*voice, def, place, true, pitch, startTime, 1) : 0;
}

// Four copies of one loop are enough: a fifth takes the place of the farthest, if it is nearer.
bool SoundPool::MakesRoomForCopy(const Sound& def, std::optional<Vector3> point) {
    AudioListener* listener = AudioListenerUtil::Active();
    auto distance = [&](Vector3 from) { return (from - listener->transform.Position()).SqrLength(); };
    int copies = 0;
    PoolVoice* farthest = nullptr;
    float farthestDistance = -1;
    for (PoolVoice& voice : voices) {
        if (voice.def != def || !voice.isLoop) continue;
        ++copies;
        float at =
            listener && voice.source->spatialBlend > 0 ? distance(voice.source->transform.Position()) : 0;
        if (at > farthestDistance) farthest = &voice, farthestDistance = at;
    }
    if (copies < MaxLoopCopies) return true;
    // No copy is the farthest for a listener whom something sent out of all numbers.
    if (!point || !listener || !farthest || farthestDistance <= distance(*point)) return false;
    Stop(*farthest);
    return true;
}

PoolVoice* SoundPool::Allocate(int priority) {
    PoolVoice* least = nullptr; // the least important one-shot
    for (PoolVoice& voice : voices) {
        if (!voice.def) return &voice;
        if (!voice.isLoop && (!least || voice.source->priority > least->source->priority)) least = &voice;
    }
    if (!least)
        least = RoomAmongLoops();
    else if (least->source->priority < priority)
        return nullptr;
    if (least) Stop(*least);
    return least;
}

PoolVoice* SoundPool::RoomAmongLoops() {
    for (PoolVoice& voice : voices) {
        bool unheard = voice.source->spatialBlend > 0 &&
                       IsOutOfHearing(voice.source->transform.Position(), voice.def->maxDistance);
        if (!voice.IsPlaying() || unheard) return &voice;
    }
    if (!std::exchange(_reportedFull, true)) ReportFull();
    return nullptr;
}

void SoundPool::ReportFull() const {
    std::vector<std::pair<int, std::string>> names;
    std::string details;
    AudioListener* listener = AudioListenerUtil::Active();
    for (const PoolVoice& voice : voices) {
        auto known = std::find_if(names.begin(), names.end(),
                                  [&](auto& entry) { return entry.second == voice.def->name; });
        if (known == names.end())
            names.emplace_back(1, voice.def->name);
        else
            ++known->first;
        details += voice.def->name;
        if (voice.source->spatialBlend > 0 && listener)
            details +=
                fmt::format(" {:.0f}m (max {:.0f})",
                            Distance(voice.source->transform.Position(), listener->transform.Position()),
                            voice.def->maxDistance);
        else
            details += " 2D";
        if (voice.isFollowing) details += " on " + (voice.follow ? voice.follow->name : "?");
        details += "; ";
    }
    std::stable_sort(names.begin(), names.end(), [](auto& a, auto& b) { return a.first > b.first; });
    std::string list;
    for (auto& [count, name] : names) list += (list.empty() ? "" : ", ") + name;
    LogError("[SoundFX] Every voice is an audible loop, dropping new sounds: {}\n{}", list, details);
}

int SoundPool::Configure(PoolVoice& voice, const Sound& def, Place place, bool loop, float pitch,
                         float startTime, float volume) {
    std::shared_ptr<AudioClip> clip = def->PickClip();
    if (!clip) {
        LogWarning("[SoundFX] '{}' has no clips", def->name);
        return 0;
    }
    voice.def = def;
    voice.follow = const_cast<GameObject*>(place.target);
    voice.isFollowing = place.target != nullptr;
    voice.isLoop = loop;

    AudioSource& source = *voice.source;
    source.clip = clip;
    source.group = def->mixerGroup;
    source.volume = def->PickVolume() * volume;
    source.pitch = def->PickPitch() * pitch;
    source.loop = loop;
    source.priority = def->priority;
    source.ignoreListenerPause = !RoutesThroughWorld(def->mixerGroup);
    source.spatialBlend = place.position ? 1 : def->spatialBlend;
    source.minDistance = def->minDistance;
    source.maxDistance = def->maxDistance;
    source.rolloff = def->rolloff;
    source.spread = def->spread;
    source.bypassReverbZones = source.spatialBlend <= 0;
    bool isShort = def->maxDistance > 0 && def->maxDistance < ShortRangeRolloffThreshold;
    if (def->rolloff == Rolloff::Logarithmic && isShort) {
        source.rolloff = Rolloff::Custom;
        source.rolloffCurve = _shortRangeRolloff;
    }
    if (place.position)
        source.transform.SetPosition(*place.position);
    else
        source.transform.SetLocalPosition({});

    if (!clip->isStreamed) clip->LoadData();
    if (clip->isStreamed || clip->State() == AudioClip::DataState::Loaded) {
        Begin(voice, startTime);
    } else {
        voice.pendingStartTime = startTime;
        voice.pendingDeadline = Time::Unscaled() + PendingLoadTimeout;
    }
    return int(&voice - voices.data()) + 1;
}

void SoundPool::Begin(PoolVoice& voice, float startTime) {
    float length = voice.source->clip->Length(), time = 0;
    if (startTime > 0 && length > 0) time = std::fmod(startTime, length);
    voice.source->SetClipTime(time >= length - 0.01f ? 0 : time);
    voice.source->Play();
}

// Running and ending

void SoundPool::Update() {
    for (PoolVoice& voice : voices) {
        if (!voice.def) continue;
        if (voice.isFollowing) {
            if (!voice.follow) {
                Stop(voice);
                continue;
            }
            voice.source->transform.SetPosition(voice.follow->transform.Position());
        }
        if (voice.fadeSeconds > 0) {
            voice.fadeElapsed += Time::UnscaledDelta();
            voice.source->volume = voice.fadeFrom * (1 - Clamp01(voice.fadeElapsed / voice.fadeSeconds));
            if (voice.fadeElapsed >= voice.fadeSeconds) Stop(voice);
        } else if (voice.pendingDeadline > 0) {
            const std::string& name = voice.source->clip->name;
            if (voice.source->clip->State() == AudioClip::DataState::Loaded) {
                voice.pendingDeadline = 0;
                Begin(voice, voice.pendingStartTime);
            } else if (voice.source->clip->State() == AudioClip::DataState::Failed) {
                LogError("[SoundFX] Audio data for '{}' failed to load", name);
                Stop(voice);
            } else if (Time::Unscaled() > voice.pendingDeadline) {
                LogWarning("[SoundFX] '{}' not decoded after {}s, dropping play", name, PendingLoadTimeout);
                Stop(voice);
            }
        } else if (!voice.isLoop && !voice.IsPlaying()) {
            Release(voice);
        }
    }
}

void SoundPool::Stop(PoolVoice& voice) {
    voice.source->Stop();
    Release(voice);
}

void SoundPool::Release(PoolVoice& voice) {
    voice.source->clip = nullptr;
    voice.source->group = nullptr;
    voice.source->loop = false;
    AudioSource* source = voice.source;
    int generation = voice.generation + 1;
    voice = {};
    voice.source = source;
    voice.generation = generation;
}

PoolVoice* FindVoice(const SoundHandle& handle) {
    if (!*s_pool || handle.voiceIndex < 1 || handle.voiceIndex > SoundFX::PoolSize) return nullptr;
    PoolVoice& voice = (*s_pool)->voices[size_t(handle.voiceIndex) - 1];
    return voice.generation == handle.generation && voice.def ? &voice : nullptr;
}

SoundHandle HandleOf(int voiceIndex) {
    if (voiceIndex == 0) return {};
    return {voiceIndex, SoundPool::Get().voices[size_t(voiceIndex) - 1].generation};
}

// A delayed sound looks at its target when its time has come.
void PlaySoon(const Sound& sound, const GameObject* target, std::optional<Vector3> position, float pitch,
              float volume, float delay) {
    if (!sound) return;
    if (delay <= 0) {
        SoundPool::Get().PlayOneShot(sound, {target, position}, pitch, volume, 0);
        return;
    }
    bool hadTarget = target != nullptr;
    CallLater(SoundPool::Get().gameObject, delay,
              [=, target = Ref<GameObject>(const_cast<GameObject*>(target))] {
                  SoundPool::Get().PlayOneShot(sound, {hadTarget ? target.Get() : nullptr, position}, pitch,
                                               volume, 0);
              });
}
}

bool SoundHandle::IsValid() const { return FindVoice(*this) != nullptr; }

bool SoundHandle::IsPlaying() const {
    PoolVoice* voice = FindVoice(*this);
    return voice && voice->IsPlaying();
}

void SoundHandle::Stop(float fadeOut) const {
    PoolVoice* voice = FindVoice(*this);
    if (!voice) return;
    if (fadeOut <= 0) return SoundPool::Get().Stop(*voice);
    voice->fadeFrom = voice->source->volume;
    voice->fadeSeconds = fadeOut;
    voice->fadeElapsed = 0;
}

void SoundHandle::SetVolume(float volume) const {
    if (PoolVoice* voice = FindVoice(*this)) voice->source->volume = volume;
}

void SoundHandle::SetPitch(float pitch) const {
    if (PoolVoice* voice = FindVoice(*this)) voice->source->pitch = pitch;
}

void SoundHandle::SetBypassReverbZones(bool bypass) const {
    if (PoolVoice* voice = FindVoice(*this)) voice->source->bypassReverbZones = bypass;
}

void SoundHandle::SetTime(float seconds) const {
    PoolVoice* voice = FindVoice(*this);
    if (voice && voice->source->clip)
        voice->source->SetClipTime(Clamp(seconds, 0.0f, voice->source->clip->Length()));
}

namespace SoundFX {

void Play(const Sound& sound, float pitchScale, float volumeScale, float delay) {
    PlaySoon(sound, nullptr, std::nullopt, pitchScale, volumeScale, delay);
}

void PlayAt(const Sound& sound, Vector3 position, float pitchScale, float volumeScale, float delay) {
    PlaySoon(sound, nullptr, position, pitchScale, volumeScale, delay);
}

void PlayAttached(const Sound& sound, const Transform& target, float pitchScale, float volumeScale,
                  float delay) {
    PlaySoon(sound, &target.gameObject, std::nullopt, pitchScale, volumeScale, delay);
}

SoundHandle PlayOneShotWithHandle(const Sound& sound, float pitchScale, float startTime) {
    return HandleOf(SoundPool::Get().PlayOneShot(sound, {}, pitchScale, 1, startTime));
}

SoundHandle PlayLoop(const Sound& sound, float pitchScale, float startTime) {
    return HandleOf(SoundPool::Get().PlayLoop(sound, {}, pitchScale, startTime));
}

SoundHandle PlayLoopAt(const Sound& sound, Vector3 position, float pitchScale) {
    return HandleOf(SoundPool::Get().PlayLoop(sound, {nullptr, position}, pitchScale, 0));
}

SoundHandle PlayLoopAttached(const Sound& sound, const Transform& target, float pitchScale) {
    return HandleOf(SoundPool::Get().PlayLoop(sound, {&target.gameObject, std::nullopt}, pitchScale, 0));
}

bool IsListenerInRange(Vector3 position, float maxDistance) {
    return AudioListenerUtil::Active() && !SoundPool::IsOutOfHearing(position, maxDistance);
}
}
