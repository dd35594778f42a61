// Leads a player whose toolbox is empty for the first time to the machine that refills it.
#pragma once

#include "engine/objects/Component.h"

class ToolboxHintWaypoint : public Component {
    COMPONENT(ToolboxHintWaypoint, Component);

public:
    std::string refillTargetId = "toolbox";
    float checkInterval = 0.25f; // seconds

protected:
    void Update() override;

private:
    float _timer = 0;
};
