// A robot's charge, which decides whether it can work at all. It drains while the robot works and fills on its pad; a
// robot that ran flat charges to full before it works again. Outside working hours, robots stay at home.
//
// The server keeps it. Robots ask MayWork; once that is false, the battery sends them home.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "game/daycycle/BreakManager.h"
#include "game/fleet/robots/BotLevelCurve.h"
#include "game/player/items/ItemAttribute.h"

class BotLevel;
class IFleetBot;

class BotBattery : public NetworkComponent {
    COMPONENT(BotBattery, NetworkComponent);

public:
    BotBattery() { sendInterval = 0.5f; }

    float Charge01() const { return _charge01; }
    bool IsFullyCharged() const { return _charge01 >= 0.999f; }
    bool OffShift() const { return !PhaseAllowsWork(); }
    bool MayWork() const;
    ItemAttribute ChargeMeter() const;
    static const char* PhaseKey(const BotBattery* battery); // the text for a robot that is charging
    void ServerTopUpAfterRevive();                          // so that a repaired robot gets some way

protected:
    void Awake() override;
    void Update() override;

private:
    bool PhaseAllowsWork() const;
    bool IsNewDay();
    void Drain();
    void Charge();
    void SetCharge(float charge);

    float workSeconds = 240, chargeSeconds = 120; // from full to flat and back, at level 1
    BotLevelCurve durationScale{1, 2.8f}, chargeTimeScale{1, 0.45f};
    int worksThroughBreakFromLevel = 10; // below 1, never
    float minChargeAfterRevive = 0.25f;

    Sync<float> _charge01{this, 1}; // to the nearest percent
    Sync<bool> _recovering{this};   // it ran flat, and isn't full yet

    Ref<IFleetBot> _bot;
    Ref<BotLevel> _level;
    float _charge = 1;
    bool _wasWorking = false;
    BreakManager::State _lastPhase = BreakManager::State::WaitingForStart;
};
