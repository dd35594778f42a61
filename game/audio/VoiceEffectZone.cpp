#include "game/audio/VoiceEffectZone.h"

#include "engine/audio/AudioListener.h"
#include "engine/audio/ReverbZone.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "game/audio/AudioListenerUtil.h"

COMPONENT_CLASS(VoiceEffectZone) { FIELDS(profile, priority, zoneCollider, reverbTransitionSpeed); }

namespace {
constexpr float ActiveReverbSize = 10000;

struct Zones {
    std::vector<VoiceEffectZone*> enabled; // in the order they were enabled
    int64_t activeFrame = -1;
    Ref<VoiceEffectZone> active;
};
PeerLocal<Zones> s_zones;
}

bool VoiceEffectZone::Contains(Vector3 point) const {
    return zoneCollider && (zoneCollider->ClosestPoint(point) - point).SqrLength() < 0.001f;
}

VoiceEffectZone* VoiceEffectZone::At(Vector3 point) {
    VoiceEffectZone* best = nullptr;
    for (VoiceEffectZone* zone : s_zones->enabled)
        if (zone->profile && (!best || zone->priority > best->priority) && zone->Contains(point)) best = zone;
    return best;
}

VoiceEffectZone* VoiceEffectZone::ActiveZone() {
    if (s_zones->activeFrame != Time::FrameNumber()) {
        s_zones->activeFrame = Time::FrameNumber();
        AudioListener* listener = AudioListenerUtil::Active();
        s_zones->active = listener ? At(listener->transform.Position()) : nullptr;
    }
    return s_zones->active.Get();
}

void VoiceEffectZone::Awake() {
    _reverbZone = gameObject.Get<ReverbZone>();
    if (!_reverbZone) _reverbZone = &gameObject.Add<ReverbZone>();
    _reverbZone->minDistance = _reverbZone->maxDistance = 0;
    _reverbZone->preset = profile ? profile->reverbPreset : ReverbPreset::Off;
    if (profile) _reverbZone->settings = profile->reverb;
}

void VoiceEffectZone::OnEnable() { s_zones->enabled.push_back(this); }

void VoiceEffectZone::OnDisable() {
    std::erase(s_zones->enabled, this);
    _reverbZone->minDistance = _reverbZone->maxDistance = 0;
}

void VoiceEffectZone::Update() {
    float target = ActiveZone() == this ? ActiveReverbSize : 0, share = Time::Delta() * reverbTransitionSpeed;
    _reverbZone->minDistance = Lerp(_reverbZone->minDistance, target, share);
    _reverbZone->maxDistance = Lerp(_reverbZone->maxDistance, target, share);
}
