// Leads players who are still about at bedtime to their quarters.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

class WaypointTarget;

class BedtimeWaypoint : public Component {
    COMPONENT(BedtimeWaypoint, Component);

public:
    Ref<WaypointTarget> target; // the quarters
    float checkInterval = 0.25f;

protected:
    void OnEnable() override;
    void Update() override;
    void OnDisable() override { Clear(); }

private:
    void Clear();

    float _timer = 0;
    bool _raisedTonight = false;
};
