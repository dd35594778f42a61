// What the drone shows of itself: its eye, and what a player reads who looks at it.
#include "engine/objects/GameObject.h"
#include "game/fleet/flight/DeliveryDrone.h"
#include "game/fleet/robots/BotBattery.h"
#include "game/fleet/robots/BotBreakdown.h"
#include "game/fleet/robots/BotLevel.h"
#include "game/words/LocalizationManager.h"

void DeliveryDrone::UpdateLight() {
    using enum RobotStatusLight::Status;
    _lightStatus = !IsPurchased()                               ? Unpowered
                   : _phase == DroneState::Broken || IsBroken() ? RobotStatusLight::Status::Broken
                   : _phase == DroneState::Charging             ? RobotStatusLight::Status::Charging
                   : _phase == DroneState::Landed               ? Idle
                                                                : Working;
}

Transform* DeliveryDrone::InfoAnchor() { return infoAnchor ? &infoAnchor->transform : nullptr; }

std::string DeliveryDrone::GetInfoTitle() const {
    return BotLevel::FormatName(LocalizationManager::Get(infoNameKey), _level.Get());
}

static const char* PhaseKey(DeliveryDrone::DroneState phase, const BotBattery* battery) {
    using enum DeliveryDrone::DroneState;
    switch (phase) {
    case ToBucket: return "DronePhase_ToBucket";
    case Grabbing: return "DronePhase_Grabbing";
    case ToDeposit: return "DronePhase_ToDeposit";
    case Releasing: return "DronePhase_Releasing";
    case ToCollector: return "DronePhase_ToCollector";
    case Airlifting: return "DronePhase_Airlifting";
    case LandingCollector: return "DronePhase_LandingCollector";
    case ToHome: return "DronePhase_ToHome";
    case Charging: return BotBattery::PhaseKey(battery);
    case Broken: return "BotPhase_Broken";
    default: return "BotPhase_Idle";
    }
}

void DeliveryDrone::GetInfoAttributes(std::vector<ItemAttribute>& attributes) const {
    if (IsBroken()) return _breakdown->GetBrokenInfoAttributes(attributes);
    if (_battery) attributes.push_back(_battery->ChargeMeter());
    if (_breakdown) attributes.push_back(_breakdown->ConditionMeter());
    attributes.push_back(
        ItemAttribute::Text("Attr_Phase", LocalizationManager::Get(PhaseKey(_phase, _battery.Get()))));
}
