// A part of the scene with its own ambience: a constant background, and single sounds now and then. The AmbianceManager
// plays it to whoever is inside.
#pragma once

#include "engine/objects/Component.h"
#include "game/audio/SoundFX.h"

class Collider;

struct AmbianceProfile {
    std::string name;
    Sound backgroundLoop, foregrounds; // either can be missing
    float backgroundVolume = 1, foregroundVolume = 1;
    Vector2 foregroundIntervalRange{8, 20}; // seconds between the latter
    float foregroundFadeIn = 1, foregroundFadeOut = 1;

    RECORD(AmbianceProfile);
};

class AmbianceZone : public Component {
    COMPONENT(AmbianceZone, Component);

public:
    std::shared_ptr<AmbianceProfile> profile; // without one, the zone is ignored
    int priority = 0; // where zones overlap, the highest counts, then the one enabled first
    Ref<Collider> zoneCollider;

    bool Contains(Vector3 point) const;
    static AmbianceZone* ActiveZone(); // around the listener

protected:
    void OnEnable() override;
    void OnDisable() override;
};
