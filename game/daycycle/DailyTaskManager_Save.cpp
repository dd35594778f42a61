#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/save/SavePart.h"

#include <algorithm>

DESCRIBE_RECORD(DailyTaskSaveData, stepIndex, stepProgress, stepTarget, stepKey, completedKey,
                hardshipDoorIds)

static SavePart s_tasks(SaveMember::dailyTasks, &DailyTaskManager::Instance);

DailyTaskSaveData DailyTaskManager::GetSaveData() const {
    auto keyOf = [](const WorkOrderStep* step) { return step ? step->descriptionKey : ""; };
    return {_stepIndex,      _progress, _stepTarget, keyOf(CurrentStep()), keyOf(StepAt(_stepIndex - 1)),
            _hardshipDoorIds};
}

// The track may have changed since, so the order's key locates its new place, or the previous order's key does.
static int FindStep(const WorkOrderTrack& track, const DailyTaskSaveData& data) {
    int found = data.stepKey.empty() ? -1 : track.IndexOfKey(data.stepKey, data.stepIndex);
    if (found < 0 && !data.completedKey.empty())
        if (int before = track.IndexOfKey(data.completedKey, data.stepIndex - 1); before >= 0)
            found = before + 1;
    return std::clamp(found >= 0 ? found : data.stepIndex, 0, track.Count());
}

void DailyTaskManager::LoadSaveData(const DailyTaskSaveData& data) {
    SERVER_ONLY();
    int index = FindStep(*_track, data);
    if (index != data.stepIndex)
        LogInfo("[WorkOrder] Track changed since the save: step {} is now step {}",
                int64_t(data.stepIndex) + 1, index + 1);
    _stepIndex = index;

    const WorkOrderStep* step = CurrentStep();
    bool isSame =
        step && (data.stepKey.empty() ? data.stepTarget == 0 || data.stepTarget >= step->MinimumTarget()
                                      : data.stepKey == step->descriptionKey);
    if (step && !isSame)
        LogWarning("[WorkOrder] Saved order at step {} doesn't match '{}', progress reset", index + 1,
                   step->descriptionKey);
    _stepTarget = isSame ? std::max(0, data.stepTarget) : 0;
    _progress = isSame ? std::clamp(data.stepProgress, 0, int(_stepTarget)) : 0;
    _hardshipDoorIds.Clear();
    for (const std::string& door : data.hardshipDoorIds)
        if (!door.empty()) _hardshipDoorIds.Add(door);
    ServerOnDoors().Raise();
}
