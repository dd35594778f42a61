// What the robot shows of itself: its eye, and what a player reads who looks at it.
#include "engine/objects/GameObject.h"
#include "game/fleet/robots/BotBattery.h"
#include "game/fleet/robots/BotBreakdown.h"
#include "game/fleet/robots/BotLevel.h"
#include "game/fleet/robots/CollectorBot.h"
#include "game/words/LocalizationManager.h"

void CollectorBot::UpdateLight() {
    using enum RobotStatusLight::Status;
    _lightStatus = !IsPurchased()                 ? Unpowered
                   : _phase == BotState::Broken   ? RobotStatusLight::Status::Broken
                   : _phase == BotState::Charging ? Charging
                   : _asleep                      ? RobotStatusLight::Status::Idle
                                                  : Working;
}

Transform* CollectorBot::InfoAnchor() { return infoAnchor ? &infoAnchor->transform : nullptr; }

std::string CollectorBot::GetInfoTitle() const {
    return BotLevel::FormatName(LocalizationManager::Get(infoNameKey), _level.Get());
}

static const char* PhaseKey(CollectorBot::BotState phase, bool isAsleep, const BotBattery* battery) {
    switch (phase) {
    case CollectorBot::BotState::NeedBucket: return "BotPhase_NeedBucket";
    case CollectorBot::BotState::GrabBucket: return "BotPhase_GrabBucket";
    case CollectorBot::BotState::Collecting: return "BotPhase_Collecting";
    case CollectorBot::BotState::DropBucket: return "BotPhase_DropBucket";
    case CollectorBot::BotState::AwaitingLift: return "BotPhase_AwaitingLift";
    case CollectorBot::BotState::Airlifted: return "BotPhase_Airlifted";
    case CollectorBot::BotState::Idle: return isAsleep ? "BotPhase_Idle" : "BotPhase_LookingForWork";
    case CollectorBot::BotState::Charging: return BotBattery::PhaseKey(battery);
    case CollectorBot::BotState::Broken: return "BotPhase_Broken";
    }
    return "BotPhase_Idle";
}

void CollectorBot::GetInfoAttributes(std::vector<ItemAttribute>& attributes) const {
    if (IsBroken()) return _breakdown->GetBrokenInfoAttributes(attributes);
    if (_battery) attributes.push_back(_battery->ChargeMeter());
    if (_breakdown) attributes.push_back(_breakdown->ConditionMeter());
    attributes.push_back(ItemAttribute::Text(
        "Attr_Phase", LocalizationManager::Get(PhaseKey(_phase, _asleep, _battery.Get()))));
}
