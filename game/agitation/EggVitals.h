// The egg lives: its flesh breathes, faster and deeper when it is roused, and shudders where somebody digs. This hands
// the materials what they need; colliders stay as they are.
#pragma once

#include "engine/math/Vector.h"
#include "engine/objects/Component.h"

#include <vector>

class EggMeshGenerator;

class EggVitals : public Component {
    COMPONENT(EggVitals, Component);

public:
    Ref<EggMeshGenerator> egg;
    float calmRate = 7, rousedRate = 20;                  // breaths a minute
    float calmAmplitude = 0.06f, rousedAmplitude = 0.16f; // metres
    float breathOutward = 0; // 0: along the surface's normal, 1: away from the middle
    float responseTime = 4;  // seconds in which it follows the agitation

    // A shudder spreads from where it began.
    float pulseReach = 3, pulseAmplitude = -0.12f, pulseWidthFraction = 0.4f;
    float pulseLife = 0.9f, pulseCooldown = 0.22f; // seconds
    void Ripple(Vector3 worldPoint);

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;
    void Update() override;

private:
    static constexpr size_t PulseSlots = 8;

    std::vector<Vector4> _pulses; // place and age in seconds; below 0: none
    float _phases[3] = {};        // of three waves, in radians
    float _rate = 0, _amplitude = 0;
    double _nextPulse = 0;
    size_t _nextSlot = 0;
    bool _pulsesDirty = true;
};
