// The ears. Only one listener should be active at a time; if there are more, the first one counts.
#pragma once

#include "engine/objects/Component.h"

#include <span>
#include <vector>

class AudioListener : public Component {
    COMPONENT(AudioListener, Component);

public:
    static const std::vector<AudioListener*>& AllActive();
    // The most recent samples of everything that is heard, up to 1,024, oldest first. Channel 0 is left.
    static void ReadOutput(std::span<float> samples, int channel = 0);

protected:
    void OnEnable() override;
    void OnDisable() override;
};
