// A place whose reverb is heard by a listener inside it: fully within the inner radius, less and less up to
// the outer one. Zones that overlap blend. Sources may bypass them.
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
