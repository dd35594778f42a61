/*
 * Turns the state of the status light into sound: a single sound when the robot enters or leaves
 * Working, and a loop while it is broken and the listener is near. Each enabling starts a timer,
 * and until it runs out the light is followed without new sounds. Disabling stops the loop.
 */
#include "game/fleet/robots/BotPowerSound.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/objects/Transform.h"
#include "game/fleet/robots/RobotStatusLight.h"

COMPONENT_CLASS(BotPowerSound) {
    FIELDS(statusLight, powerUp, powerDown, brokenLoop, settleSeconds, audibleRangePadding);
}

void BotPowerSound::Awake() {
    for (auto [is, what] : {std::pair(bool(statusLight), "status light"),
                            {bool(powerUp), "power-up sound"},
                            {bool(powerDown), "power-down sound"},
                            {bool(brokenLoop), "broken loop"}})
        if (!is) LogError("[BotPowerSound] '{}' has no {} assigned", gameObject.name, what);
}

void BotPowerSound::Update() {
    if (!statusLight) return;
    bool isPowered = statusLight->Current() == RobotStatusLight::Status::Working;
    // Recorded before the timer is checked, so a change during the silence is used up and isn't
    // played late.
    bool changed = std::exchange(_wasPowered, isPowered) != isPowered;
    if (_settleTimer > 0) {
        _settleTimer -= Time::Delta();
        return;
    }
    if (changed) SoundFX::PlayAt(isPowered ? powerUp : powerDown, transform.Position());
    SoundFault(statusLight->Current() == RobotStatusLight::Status::Broken);
}

void BotPowerSound::SoundFault(bool isBroken) {
    bool isHeard =
        isBroken && brokenLoop &&
        SoundFX::IsListenerInRange(transform.Position(), brokenLoop->maxDistance + audibleRangePadding);
    if (!isHeard)
        std::exchange(_fault, {}).Stop();
    else if (!_fault.IsValid())
        _fault = SoundFX::PlayLoopAttached(brokenLoop, transform);
}
