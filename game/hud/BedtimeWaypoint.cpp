/*
 * Checks every `checkInterval` seconds whether the local player still has to go to bed, and keeps
 * one mark on the HUD for it. `_goal` holds the marked place and is empty when there is none, so
 * LeadTo replaces the mark only if the place changes, and Clear does nothing twice.
 */
#include "game/hud/BedtimeWaypoint.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/daycycle/BreakManager.h"
#include "game/facility/Bed.h"
#include "game/notices/HudWaypoints.h"
#include "game/notices/Tips.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"

COMPONENT_CLASS(BedtimeWaypoint) { FIELDS(target, checkInterval); }

void BedtimeWaypoint::OnEnable() {
    if (target) return;
    LogError("[BedtimeWaypoint] '{}' has no WaypointTarget assigned.", gameObject.name);
    SetEnabled(false);
}

static constexpr const char* Tip = "Tip_GoToBed";

static const Transform* BedOf(const Player& player) {
    const Bed* bed = player.playerController ? Bed::GetForPlayer(player.playerController->index) : nullptr;
    return bed ? bed->SleepPoint() : nullptr;
}

void BedtimeWaypoint::Update() {
    _timer += Time::Delta();
    if (_timer < checkInterval) return;
    _timer = 0;
    const Player* player = Player::Local();
    bool isOver = BreakManager::GasTriggered() || BreakManager::IsChill();
    if (!BreakManager::IsSleepPhase() || isOver || (player && player->IsSleepingInBed())) return Clear();
    bool isHome = player && BreakManager::IsInQuarters(player->WorldPosition());
    // isHome is false without a player, so the dereference is never reached with null. A player
    // without a known bed is led to the quarters instead.
    const Transform* bed = isHome ? BedOf(*player) : nullptr;
    bed ? LeadTo(bed->Position(), "Way_OwnBed") : LeadTo(target->transform.Position(), target->labelKey);
}

// The mark stays for as long as it is needed, and so does the tip, with pauses.
void BedtimeWaypoint::LeadTo(Vector3 place, const std::string& labelKey) {
    if (!_goal) Tips::Explain(Tip);
    // Stands before the early return, since the tip has to repeat even while the place stays the
    // same.
    if (Tips::AreFree()) Tips::ShowRepeating(Tip, 2 * Tips::DisplaySeconds());
    if (_goal == place) return;
    HudWaypoints::Clear(target->Key());
    _goal = place;
    WaypointOptions options = *target;
    options.stickyUntilDone = options.atNight = true;
    options.labelKey = labelKey;
    HudWaypoints::Show(target->Key(), place, options);
}

void BedtimeWaypoint::Clear() {
    // Disabling also ends up here, possibly because OnEnable found no target, so the target is
    // checked too.
    if (_goal && target) {
        HudWaypoints::Clear(target->Key());
        Tips::Withdraw(Tip);
    }
    _goal.reset();
}
