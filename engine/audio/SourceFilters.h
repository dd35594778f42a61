// Filters for the sound of the AudioSource on the same object. A disabled filter does nothing. The order is
// fixed: distortion, low-pass, high-pass, chorus, echo, reverb.
#pragma once

#include "engine/audio/Reverb.h"
#include "engine/objects/Component.h"

class LowPassFilter : public Component {
    COMPONENT(LowPassFilter, Component);

public:
    float cutoff = 5000; // hertz
    float resonance = 1; // 1 is flat
};

class HighPassFilter : public Component {
    COMPONENT(HighPassFilter, Component);

public:
    float cutoff = 5000;
    float resonance = 1;
};

class DistortionFilter : public Component {
    COMPONENT(DistortionFilter, Component);

public:
    float level = 0.5f; // 0..1
};

class ChorusFilter : public Component {
    COMPONENT(ChorusFilter, Component);

public:
    float dryMix = 0.5f, wetMix1 = 0.5f, wetMix2 = 0.5f, wetMix3 = 0.5f;
    float delay = 40;  // milliseconds
    float rate = 0.8f; // hertz
    float depth = 0.03f;
};

class EchoFilter : public Component {
    COMPONENT(EchoFilter, Component);

public:
    float delay = 500; // milliseconds
    float decayRatio = 0.5f;
    float wetMix = 1, dryMix = 1;
};

class ReverbFilter : public Component {
    COMPONENT(ReverbFilter, Component);

public:
    ReverbPreset preset = ReverbPreset::Generic;
    ReverbSettings settings; // for the preset User

    ReverbSettings Sound() const { return preset == ReverbPreset::User ? settings : SettingsOf(preset); }
};
