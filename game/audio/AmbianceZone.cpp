#include "game/audio/AmbianceZone.h"

#include "engine/audio/AudioListener.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/Collider.h"
#include "game/audio/AudioListenerUtil.h"

DESCRIBE_RECORD(AmbianceProfile, name, backgroundLoop, foregrounds, backgroundVolume, foregroundVolume,
                foregroundIntervalRange, foregroundFadeIn, foregroundFadeOut)
COMPONENT_CLASS(AmbianceZone) { FIELDS(profile, priority, zoneCollider); }

static PeerLocal<std::vector<AmbianceZone*>> s_enabled; // in the order they were enabled

void AmbianceZone::OnEnable() {
    s_enabled->push_back(this);
    if (!profile) return;
    for (const Sound& sound : {profile->backgroundLoop, profile->foregrounds}) // ready before somebody comes
        for (auto& clip : sound ? sound->clips : std::vector<std::shared_ptr<AudioClip>>())
            if (clip && !clip->isStreamed) clip->LoadData();
}

void AmbianceZone::OnDisable() { std::erase(*s_enabled, this); }

bool AmbianceZone::Contains(Vector3 point) const {
    return zoneCollider && (zoneCollider->ClosestPoint(point) - point).SqrLength() < 0.001f;
}

AmbianceZone* AmbianceZone::ActiveZone() {
    AudioListener* listener = AudioListenerUtil::Active();
    AmbianceZone* best = nullptr;
    for (AmbianceZone* zone : *s_enabled)
        if (listener && zone->profile && (!best || zone->priority > best->priority) &&
            zone->Contains(listener->transform.Position()))
            best = zone;
    return best;
}
