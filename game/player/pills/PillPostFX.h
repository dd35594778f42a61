// How the world looks and sounds after swallowing something: for a moment after each pill, and for as long as one
// that clouds the senses is active.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

class PostVolume;

class PillPostFX : public Component {
    COMPONENT(PillPostFX, Component);

public:
    Ref<PostVolume> impairedVolume, acidVolume, swallowVolume;
    float fadeDuration = 0.8f, swallowPulseDuration = 1;
    float hueScrollSpeed = 40; // degrees per second
    float impairedMuffle = 0.7f, acidThin = 0.6f, audioFadeSeconds = 1;

protected:
    void LateUpdate() override;
    void OnDisable() override;

private:
    void Fade(PostVolume& volume, float& share, bool in);
    void Pulse(double endTime, bool hasEffect);
    void ColourSound(float muffle, float thin);

    float _impaired = 0, _acid = 0; // how far each has faded in
    double _lastEndTime = 0;
    float _pulse = 1;
    float _muffle = 0, _thin = 0;
};
