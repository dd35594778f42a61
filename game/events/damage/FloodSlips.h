// Lets this peer's player slip when running through the flood, or jumping into it
#pragma once

#include "game/audio/SoundFX.h"

class FloodSlips : public Component {
    COMPONENT(FloodSlips, Component);

protected:
    void Update() override;

private:
    float ChanceNow(const class PlayerCharacter& character); // of a fall in this frame

    // Set in the scene
    float slipChancePerSecond = 0.2f; // while the player runs
    float landTripChance = 0.5f, landTripMinFallSpeed = 2;
    float slipRecoveryGrace = 3;
    Sound slipSound;

    double _safeUntil = 0;
    float _fallSpeed = 0; // the highest since the player left the ground
};
