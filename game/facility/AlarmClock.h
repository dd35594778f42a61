// Shows the time of the day's clock.
#pragma once

#include "engine/objects/Component.h"

class UiText;

class AlarmClock : public Component {
    COMPONENT(AlarmClock, Component);

protected:
    void Awake() override;
    void Update() override;

private:
    Ref<UiText> display; // set in the scene
    int _shownMinute = -1;
};
