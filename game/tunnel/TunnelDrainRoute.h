// The way out of the tunnels, for loose pieces: points from deep inside to the exit
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Singleton.h"

#include <vector>

class TunnelDrainRoute : public Component, public Singleton<TunnelDrainRoute> {
    COMPONENT(TunnelDrainRoute, Component);

public:
    std::vector<Ref<GameObject>> waypoints;
    float corridorRadius = 2;   // farther from the route, pieces aren't guided
    float arrivalRadius = 2.5f; // this close to the exit, pieces are left alone
    float lookAhead = 1;

    // The direction from here, and how many centimetres are left. False where pieces are no longer guided; a lower
    // `stopFraction` guides them closer to the end.
    bool TryGetDrainDirection(Vector3 worldPos, float stopFraction, Vector3& direction,
                              int& remainingCm) const;

protected:
    void Awake() override;
    void OnDestroy() override;

private:
    bool Usable() const;
    Vector3 PointAhead(size_t segment, float t, float distance) const;
};
