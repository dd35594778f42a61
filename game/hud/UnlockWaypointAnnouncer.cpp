#include "game/hud/UnlockWaypointAnnouncer.h"

#include "engine/base/Log.h"
#include "game/day/Day.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/notices/HudWaypoints.h"

COMPONENT_CLASS(UnlockWaypointAnnouncer) { FIELDS(waypointDelay, maxPerStep); }

void UnlockWaypointAnnouncer::LateUpdate() {
    if (!_manager && DailyTaskManager::Instance()) Bind(*DailyTaskManager::Instance());
}

void UnlockWaypointAnnouncer::Bind(DailyTaskManager& manager) {
    _manager = manager;
    auto lead = [this](const WorkOrderStep& step) {
        StartRoutine(LeadTo(step.waypointTargetIds, step.unlocksBreak));
    };
    manager.OnStepCompleted.Add(this, lead);
    manager.OnHardshipUnlock.Add(this, lead);
}

Routine UnlockWaypointAnnouncer::LeadTo(std::vector<std::string> ids, bool isBreak) {
    if (ids.empty()) co_return;
    co_await Seconds{waypointDelay};
    if (isBreak)
        co_await Until{[] { return Day::Phase() == Day::State::Break; }}; // its door is shut until then
    int raised = 0;
    for (const std::string& id : ids) {
        WaypointTarget* target = WaypointTarget::Find(id);
        if (!target)
            LogError("[UnlockWaypointAnnouncer] No WaypointTarget with id '{}' in the scene", id);
        else if (raised++ < maxPerStep)
            HudWaypoints::Show(*target);
    }
    if (!isBreak) co_return;
    co_await Until{[] { return Day::Phase() != Day::State::Break; }}; // it shuts again
    for (const std::string& id : ids) HudWaypoints::Clear(id);
}
