// Sounds the alarm on its object when it is time for the crew to go to bed.
#pragma once

#include "engine/objects/Component.h"

class SleepAlarm : public Component {
    COMPONENT(SleepAlarm, Component);

protected:
    void Awake() override;
};
