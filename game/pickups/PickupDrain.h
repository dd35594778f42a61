// Steers one loose piece along the way out of the egg or the tunnels, while it touches something. A piece that has lost
// the way, or gets no nearer to the exit, can settle.
//
// Its pickup owns it, steps it on the server, and passes on its contacts.
#pragma once

#include "engine/physics/Listeners.h"
#include "engine/physics/Rigidbody.h"
#include "game/pickups/DrainSettings.h"

class PickupDrain {
public:
    PickupDrain() = default;
    PickupDrain(Rigidbody* body, std::shared_ptr<DrainSettings> settings)
        : _body(body), _settings(std::move(settings)) {}

    bool Enabled() const { return _settings && _settings->driveAccel > 0 && _body; }
    bool HasRoute() const;
    bool InContact() const;
    bool CanSettle() const;

    void Step(); // once a physics step
    void RecordContact(const Contact& contact);

private:
    void DrawJitter();
    void LookForRoute();
    float Score(Vector3 normal) const;
    void Drive(Vector3 direction, float contact);

    Ref<Rigidbody> _body;
    std::shared_ptr<DrainSettings> _settings;

    // How this piece differs from others, drawn at its first step.
    bool _jitterReady = false;
    float _accelScale = 1, _yawOffset = 0, _wanderPhase = 0, _stopFraction = 0;

    double _nextDirectionSample = 0;
    Vector3 _drainDirection; // zero without a route
    Vector3 _contactNormal{0, 1, 0};
    double _contactUntil = 0;
    float _stallRamp = 0; // 0 to 1: how stalled it is
    int _bestExitCells = INT32_MAX;
    float _noProgressFor = 0;
};
