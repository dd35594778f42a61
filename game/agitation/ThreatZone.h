// A place where the egg minds more than elsewhere what is done to it.
#pragma once

#include "engine/objects/Component.h"

class ThreatZone : public Component {
    COMPONENT(ThreatZone, Component);

public:
    float radius = 4;
    float agitationMultiplier = 3; // for work there
    float baseDanger = 0.6f;       // without any work
    float edgeFalloff = 0.3f;      // the share of the radius over which it fades

    float Influence01(Vector3 point) const;

    // The highest value among all enabled zones at a place.
    static float MultiplierAt(Vector3 point);
    static float DangerAt(Vector3 point);
    static int Count();

protected:
    void OnEnable() override;
    void OnDisable() override;
};
