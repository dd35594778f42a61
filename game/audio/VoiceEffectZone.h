// A part of the scene with a sound of its own: a room, a vent, the inside of the egg. The zone around the
// listener also colours all ordinary sounds, through a reverb zone that grows over the whole world.
#pragma once

#include "engine/objects/Component.h"
#include "game/audio/VoiceEffectProfile.h"

class Collider;
class ReverbZone;

class VoiceEffectZone : public Component {
    COMPONENT(VoiceEffectZone, Component);

public:
    std::shared_ptr<VoiceEffectProfile> profile; // without one, the zone is ignored
    int priority = 0; // where zones overlap, the highest counts, then the one enabled first
    Ref<Collider> zoneCollider;

    bool Contains(Vector3 point) const;
    static VoiceEffectZone* At(Vector3 point);
    static VoiceEffectZone* ActiveZone(); // around the listener

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;
    void Update() override;

private:
    float reverbTransitionSpeed = 15;
    ReverbZone* _reverbZone = nullptr;
};
