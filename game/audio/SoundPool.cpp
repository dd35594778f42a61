#include "game/audio/SoundPool.h"

#include "engine/audio/AudioListener.h"
#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/audio/AudioListenerUtil.h"

#include <algorithm>
#include <cmath>

COMPONENT_CLASS(SoundPool) { type.order = 500; } // after what it follows has moved

namespace {
constexpr double PendingLoadTimeout = 5;
constexpr float ShortRangeRolloffThreshold = 20;
constexpr int MaxLoopCopies = 4;

// The world's sounds hold during a pause. Sounds without a group belong to the world.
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

const Curve s_shortRangeRolloff = MakeShortRangeRolloff();
PeerLocal<Ref<SoundPool>> s_pool;
}

SoundPool& SoundPool::Get() {
    if (!*s_pool) *s_pool = GameObject::Create("[SoundFX]").Add<SoundPool>();
    return **s_pool;
}

void SoundPool::Awake() {
    gameObject.Persist();
    _voices.resize(SoundFX::PoolSize);
    for (int i = 0; i < SoundFX::PoolSize; ++i)
        _voices[size_t(i)].source =
            &GameObject::Create(fmt::format("Voice {:02}", i), &transform).Add<AudioSource>();
}

SoundPool::Voice* SoundPool::Find(const SoundHandle& handle) {
    if (!*s_pool || handle.voiceIndex < 1 || handle.voiceIndex > SoundFX::PoolSize) return nullptr;
    Voice& voice = (*s_pool)->_voices[size_t(handle.voiceIndex) - 1];
    return voice.generation == handle.generation && voice.def ? &voice : nullptr;
}

bool SoundPool::IsOutOfHearing(Vector3 point, float maxDistance) {
    AudioListener* listener = maxDistance > 0 ? AudioListenerUtil::Active() : nullptr;
    return listener && (listener->transform.Position() - point).SqrLength() > maxDistance * maxDistance;
}

// Starting

SoundHandle SoundPool::PlayOneShot(const Sound& def, Place place, float pitch, float volume,
                                   float startTime) {
    if (!def || !def->PassesCooldown()) return {};
    if (place.target) place.position = place.target->transform.Position();
    if (place.position && IsOutOfHearing(*place.position, def->maxDistance)) return {};
    Voice* voice = Allocate(def->priority);
    return voice ? Configure(*voice, def, place, false, pitch, startTime, volume) : SoundHandle();
}

SoundHandle SoundPool::PlayLoop(const Sound& def, Place place, float pitch, float startTime) {
    if (!def) return {};
    if (place.target) place.position = place.target->transform.Position();
    bool full =
        std::all_of(_voices.begin(), _voices.end(), [](const Voice& voice) { return voice.def != nullptr; });
    if (full && place.position && IsOutOfHearing(*place.position, def->maxDistance)) return {};
    if (!MakesRoomForCopy(def, place.position)) return {};
    Voice* voice = Allocate(def->priority);
    return voice ? Configure(*voice, def, place, true, pitch, startTime, 1) : SoundHandle();
}

// Four copies of one loop are enough: a fifth takes the place of the farthest, if it is nearer.
bool SoundPool::MakesRoomForCopy(const Sound& def, std::optional<Vector3> point) {
    AudioListener* listener = AudioListenerUtil::Active();
    auto distance = [&](Vector3 from) { return (from - listener->transform.Position()).SqrLength(); };
    int copies = 0;
    Voice* farthest = nullptr;
    float farthestDistance = -1;
    for (Voice& voice : _voices) {
        if (voice.def != def || !voice.isLoop) continue;
        ++copies;
        float at =
            listener && voice.source->spatialBlend > 0 ? distance(voice.source->transform.Position()) : 0;
        if (at > farthestDistance) farthest = &voice, farthestDistance = at;
    }
    if (copies < MaxLoopCopies) return true;
    // With a listener at NaN, no copy is the farthest.
    if (!point || !listener || !farthest || farthestDistance <= distance(*point)) return false;
    Stop(*farthest);
    return true;
}

SoundPool::Voice* SoundPool::Allocate(int priority) {
    Voice* least = nullptr; // the least important one-shot
    for (Voice& voice : _voices) {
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

SoundPool::Voice* SoundPool::RoomAmongLoops() {
    for (Voice& voice : _voices) {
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
    for (const Voice& voice : _voices) {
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

SoundHandle SoundPool::Configure(Voice& voice, const Sound& def, Place place, bool loop, float pitch,
                                 float startTime, float volume) {
    std::shared_ptr<AudioClip> clip = def->PickClip();
    if (!clip) {
        LogWarning("[SoundFX] '{}' has no clips", def->name);
        return {};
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
        source.rolloffCurve = s_shortRangeRolloff;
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
    return {int(&voice - _voices.data()) + 1, voice.generation};
}

void SoundPool::Begin(Voice& voice, float startTime) {
    float length = voice.source->clip->Length(), time = 0;
    if (startTime > 0 && length > 0) time = std::fmod(startTime, length);
    voice.source->SetClipTime(time >= length - 0.01f ? 0 : time);
    voice.source->Play();
}

// Running and ending

void SoundPool::Update() {
    for (Voice& voice : _voices) {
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

void SoundPool::Stop(Voice& voice) {
    voice.source->Stop();
    Release(voice);
}

void SoundPool::Release(Voice& voice) {
    voice.source->clip = nullptr; // but stays in its group, where its end is still heard
    AudioSource* source = voice.source;
    int generation = voice.generation + 1;
    voice = {};
    voice.source = source;
    voice.generation = generation;
}
