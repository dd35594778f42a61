// Leads players who are still up at bedtime to their quarters, and there to their own bed.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <optional>
#include <string>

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
    void LeadTo(Vector3 place, const std::string& labelKey);
    void Clear();

    float _timer = 0;
    std::optional<Vector3> _goal; // where it leads now
};
