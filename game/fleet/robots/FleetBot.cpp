#include "game/fleet/robots/FleetBot.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkTransform.h"
#include "engine/objects/GameObject.h"
#include "game/fleet/garage/GarageTerminal.h"
#include "game/fleet/robots/BotBattery.h"
#include "game/fleet/robots/BotBreakdown.h"
#include "game/fleet/robots/BotLevel.h"
#include "game/pickups/RobotCargo.h"
#include "game/words/LocalizationManager.h"

COMPONENT_CLASS(FleetBot) {
    FIELDS(infoAnchor, statusLight, infoNameKey, speedScale, logJobs, purchaseTerminal);
    RPC(RpcRecalled);
}

void FleetBot::Awake() {
    _battery = gameObject.Get<BotBattery>();
    _breakdown = gameObject.Get<BotBreakdown>();
    _level = gameObject.Get<BotLevel>();
    _mover = gameObject.Get<NetworkTransform>();
}

void FleetBot::OnServerStart() {
    if (purchaseTerminal) purchaseTerminal->ServerRegisterBot(*this);
}

void FleetBot::OnServerStop() {
    if (purchaseTerminal) purchaseTerminal->ServerUnregisterBot(*this);
    RobotCargo::ReleaseAll(*this);
}

bool FleetBot::IsBroken() const { return _breakdown && _breakdown->IsBroken(); }
bool FleetBot::BatteryAllowsWork() const { return !_battery || _battery->MayWork(); }
float FleetBot::SpeedFactor() const { return BotLevel::SampleOn(_level.Get(), speedScale); }

void FleetBot::ServerPlace(Vector3 position, float yaw) {
    _mover->Teleport(position, Quaternion::Euler(0, yaw, 0));
    Send<&FleetBot::RpcRecalled>();
}

// What it shows and reports

void FleetBot::ApplyStatus() {
    if (statusLight) statusLight->SetStatus(_lightStatus);
}

void FleetBot::Tell(std::string_view what) const {
    if (logJobs) LogInfo("[{}] '{}' {}", GetClass().name, gameObject.name, what);
}

Transform* FleetBot::InfoAnchor() { return infoAnchor ? &infoAnchor->transform : nullptr; }

std::string FleetBot::GetInfoTitle() const {
    return BotLevel::FormatName(LocalizationManager::Get(infoNameKey), _level.Get());
}

void FleetBot::GetInfoAttributes(std::vector<ItemAttribute>& attributes) const {
    if (IsBroken()) return _breakdown->GetBrokenInfoAttributes(attributes);
    if (_battery) attributes.push_back(_battery->ChargeMeter());
    if (_breakdown) attributes.push_back(_breakdown->ConditionMeter());
    attributes.push_back(ItemAttribute::Text("Attr_Phase", LocalizationManager::Get(PhaseKey())));
    if (const char* why = WhyIdleKey())
        attributes.push_back(ItemAttribute::Plain(LocalizationManager::Get(why)));
}
