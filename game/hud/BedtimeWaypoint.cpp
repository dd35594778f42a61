#include "game/hud/BedtimeWaypoint.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/daycycle/BreakManager.h"
#include "game/notices/HudWaypoints.h"
#include "game/player/Player.h"

COMPONENT_CLASS(BedtimeWaypoint) { FIELDS(target, checkInterval); }

void BedtimeWaypoint::OnEnable() {
    if (target) return;
    LogError("[BedtimeWaypoint] '{}' has no WaypointTarget assigned.", gameObject.name);
    SetEnabled(false);
}

void BedtimeWaypoint::Update() {
    _timer += Time::Delta();
    if (_timer < checkInterval) return;
    _timer = 0;
    if (!BreakManager::IsSleepPhase()) return Clear();
    const Player* player = Player::Local();
    bool isOutside = !player || !BreakManager::IsInQuarters(player->WorldPosition());
    if (_raisedTonight || BreakManager::GasTriggered() || !isOutside) return;
    HudWaypoints::Show(*target);
    _raisedTonight = true;
}

void BedtimeWaypoint::Clear() {
    if (std::exchange(_raisedTonight, false) && target) HudWaypoints::Clear(target->Key());
}
