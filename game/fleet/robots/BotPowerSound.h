// The sounds of a robot that starts work, stops, or is broken. They follow the robot's eye.
#pragma once

#include "engine/objects/Component.h"
#include "game/audio/SoundFX.h"

class RobotStatusLight;

class BotPowerSound : public Component {
    COMPONENT(BotPowerSound, Component);

protected:
    void Awake() override;
    void OnEnable() override { _settleTimer = settleSeconds; }
    void OnDisable() override { _fault.Stop(); }
    void Update() override;

private:
    void SoundFault(bool isBroken);

    Ref<RobotStatusLight> statusLight;
    Sound powerUp, powerDown, brokenLoop;
    float settleSeconds = 1;       // of silence, while the peer learns the robot's state
    float audibleRangePadding = 5; // beyond the loop's own range

    SoundHandle _fault;
    bool _wasPowered = false;
    float _settleTimer = 0;
};
