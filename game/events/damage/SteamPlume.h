// Steam that spreads in a room, and clears again.
#pragma once

#include "engine/math/Vector.h"
#include "engine/objects/Component.h"
#include "engine/objects/Tween.h"

class FogVolume;

class SteamPlume : public Component {
    COMPONENT(SteamPlume, Component);

public:
    void Play();
    void Stop();
    void StopImmediate();

protected:
    void Awake() override;

private:
    void Collapse();
    void Change(Vector3 scale, float density, float seconds, Ease ease, std::function<void()> done = {});

    // Set in the scene
    Ref<FogVolume> mask; // in its final state, once the steam has spread
    float growDuration = 3.5f, clearDuration = 5;
    float seedScale = 0.05f; // its initial size
    Ease growEase = Ease::OutQuad, clearEase = Ease::InOutQuad;

    Vector3 _fullScale{1, 1, 1};
    float _fullDensity = 1;
    bool _playing = false;
    Tween _change;
};
