// Strikes the place before it again and again, so that a scene can have a profile looked at and listened to.
#pragma once

#include "engine/objects/Component.h"
#include "game/effects/HitEffectProfile.h"

class HitEffectsShow : public Component {
    COMPONENT(HitEffectsShow, Component);

public:
    std::shared_ptr<HitEffectProfile> profile;
    float every = 1; // seconds

protected:
    void Update() override;

private:
    double _next = 0;
};
