// What the crew's robots have in common: a pad that sells them, an eye, battery and wear, and what they show a player
// who looks at them.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"
#include "game/fleet/robots/BotLevelCurve.h"
#include "game/fleet/robots/IFleetBot.h"
#include "game/fleet/robots/RobotStatusLight.h"
#include "game/player/items/IWorldInfo.h"

class BotBattery;
class BotBreakdown;
class BotLevel;
class NetworkTransform;

class FleetBot : public NetworkComponent, public IFleetBot, public IWorldInfo {
    COMPONENT(FleetBot, NetworkComponent);

public:
    bool IsBroken() const;
    Event<> Recalled; // on every peer: it is suddenly somewhere else

    GarageTerminal* PurchaseTerminal() const override { return purchaseTerminal.Get(); }
    bool IsCommuting() const override { return _commuting; }
    Vector3 PadPosition() const override { return _home; }
    bool ShowInfo() const override { return IsPurchased(); }
    Transform* InfoAnchor() override;
    std::string GetInfoTitle() const override;
    void GetInfoAttributes(std::vector<ItemAttribute>& attributes) const override;

protected:
    virtual const char* PhaseKey() const = 0;   // the text for what it is doing
    virtual const char* WhyIdleKey() const = 0; // why it is asleep, and what helps; null while it is awake

    void Awake() override;
    void OnServerStart() override;
    void OnServerStop() override;
    void OnClientStart() override { ApplyStatus(); }

    bool BatteryAllowsWork() const;
    float SpeedFactor() const;              // from its level
    void Tell(std::string_view what) const; // to the log
    void ServerShowStatus(RobotStatusLight::Status status) { _lightStatus = status; }
    void ServerPlace(Vector3 position, float yaw); // at once, on all peers

    Vector3 _home;
    bool _commuting = true;
    Ref<BotBattery> _battery;
    Ref<BotBreakdown> _breakdown;
    Ref<BotLevel> _level;

private:
    void ApplyStatus();
    void RpcRecalled() { Recalled.Raise(); }

    // Set by the template
    Ref<GameObject> infoAnchor;
    Ref<RobotStatusLight> statusLight;
    std::string infoNameKey;
    BotLevelCurve speedScale{1, 1.5f};
    bool logJobs = true;

    Ref<GarageTerminal> purchaseTerminal; // set in the scene

    Sync<RobotStatusLight::Status> _lightStatus{this, &FleetBot::ApplyStatus};
    Ref<NetworkTransform> _mover;
};
