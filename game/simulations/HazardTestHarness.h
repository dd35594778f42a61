// Mines the place that the player is looking at until the egg has had enough, to see what it does then. "hazard" starts
// it.
#pragma once

#include "engine/objects/Routine.h"
#include "game/simulations/EggHarness.h"

#include <optional>

class HazardTestHarness : public EggHarness {
    COMPONENT(HazardTestHarness, EggHarness);

public:
    void MineTargetSpot();
    static std::string AgitationLabel(); // "40/100"
    bool FleshExposedAt(Vector3 point) const;

protected:
    void Awake() override;

private:
    struct Spot {
        Vector3 place, normal;
    };
    Spot FindSpot() const;
    Vector3 PlaceInHole(const Spot& spot, int pass) const;
    Routine Mine(Spot spot);
    bool HasReachedLevel() const;

    // Set in the scene
    Ref<GameObject> _fallbackSpot; // for players who look elsewhere
    float _aimRange = 200;
    float _openRadius = 2.5f;
    float _releaseThreshold = 100000; // everything that is hit comes loose
    float _digWeight = 1, _digRadius = 0.6f;
    int _maxPasses = 20;
    float _passDelay = 0.06f;
    float _stopAtAgitation01 = 1;
};
