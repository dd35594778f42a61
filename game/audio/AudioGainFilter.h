// Makes the source on the same object louder than full volume.
#pragma once

#include "engine/objects/Component.h"

#include <atomic>
#include <memory>

class AudioGainFilter : public Component {
    COMPONENT(AudioGainFilter, Component);

public:
    float Gain() const { return _gain->load(); }
    void SetGain(float gain);

protected:
    void OnEnable() override;
    void OnDisable() override;

private:
    std::shared_ptr<std::atomic<float>> _gain =
        std::make_shared<std::atomic<float>>(1.0f); // the audio thread reads it
};
