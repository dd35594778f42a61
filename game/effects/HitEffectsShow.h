// Strikes the place in front of it again and again, to show how a profile looks and sounds.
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
