// A place with reverb for listeners inside it: all of it within the inner radius, less and less up to the
// outer one. Overlapping zones blend. Sources can bypass them.
#pragma once

#include "engine/audio/Reverb.h"
#include "engine/objects/Component.h"

class ReverbZone : public Component {
    COMPONENT(ReverbZone, Component);

public:
    float minDistance = 10, maxDistance = 15;
    ReverbPreset preset = ReverbPreset::Generic;
    ReverbSettings settings; // for the preset User

    ReverbSettings Sound() const { return preset == ReverbPreset::User ? settings : SettingsOf(preset); }

protected:
    void OnEnable() override;
    void OnDisable() override;
};
