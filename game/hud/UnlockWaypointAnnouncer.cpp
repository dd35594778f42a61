#include "game/hud/UnlockWaypointAnnouncer.h"

#include "engine/base/Log.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/notices/HudWaypoints.h"

COMPONENT_CLASS(UnlockWaypointAnnouncer) { FIELDS(waypointDelay, maxPerStep); }

void UnlockWaypointAnnouncer::LateUpdate() {
    if (!_manager && DailyTaskManager::Instance()) Bind(*DailyTaskManager::Instance());
}

void UnlockWaypointAnnouncer::Bind(DailyTaskManager& manager) {
    _manager = manager;
    auto lead = [this](const WorkOrderStep& step) { StartRoutine(LeadTo(step.waypointTargetIds)); };
    manager.OnStepCompleted.Add(this, lead);
    manager.OnHardshipUnlock.Add(this, lead);
    manager.OnTaskStateChanged.Add(this, [this] { Refresh(); });
    Refresh();
}

// Marks that stay until their place was used are done with an order's first progress.
void UnlockWaypointAnnouncer::Refresh() {
    int progress = _manager->Progress();
    if (_manager->StepIndex() == _step) {
        if (progress > _progress)
            for (const std::string& id : _startIds) HudWaypoints::MarkDone(id);
    } else {
        ClearStart();
        _step = _manager->StepIndex();
        if (const WorkOrderStep* step = _manager->CurrentStep())
            _startIds = Raise(step->startWaypointTargetIds);
    }
    _progress = progress;
}

void UnlockWaypointAnnouncer::ClearStart() {
    for (const std::string& id : _startIds) HudWaypoints::Clear(id), HudWaypoints::ClearDone(id);
    _startIds.clear();
    _step = -1;
}

Routine UnlockWaypointAnnouncer::LeadTo(std::vector<std::string> ids) {
    if (ids.empty()) co_return;
    co_await Seconds{waypointDelay};
    Raise(ids);
}

std::vector<std::string> UnlockWaypointAnnouncer::Raise(const std::vector<std::string>& ids) const {
    std::vector<std::string> raised;
    for (const std::string& id : ids) {
        WaypointTarget* target = WaypointTarget::Find(id);
        if (!target)
            LogError("[UnlockWaypointAnnouncer] No WaypointTarget with id '{}' in the scene", id);
        else if (int(raised.size()) < maxPerStep)
            HudWaypoints::Show(*target), raised.push_back(id);
    }
    return raised;
}
