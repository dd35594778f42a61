// On an effect from a pool: gives it back when it has finished.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Routine.h"

#include <functional>

class PooledEffectInstance : public Component {
    COMPONENT(PooledEffectInstance, Component);

public:
    float manualLifetime = 0; // seconds; 0: as long as its particles live

    void Init(std::function<void()> release); // once, when the pool makes it
    void BeginRelease();                      // whenever it is placed

private:
    float ComputeAutoLifetime() const;
    Routine ReleaseAfter(float seconds);

    std::function<void()> _release;
    RoutineHandle _releasing;
    float _autoLifetime = 0;
};
