#include "game/daycycle/WorkOrderTrack.h"

#include <algorithm>
#include <span>

DESCRIBE_RECORD(WorkOrderTrack, steps)

static std::span<const WorkOrderStep> Completed(const WorkOrderTrack& track, int completed) {
    return {track.steps.data(), size_t(std::clamp(completed, 0, track.Count()))};
}

const WorkOrderStep* WorkOrderTrack::At(int index) const {
    return index >= 0 && index < Count() ? &steps[size_t(index)] : nullptr;
}

bool WorkOrderTrack::IsCatalogUnlocked(const std::string& catalog, int completed) const {
    auto done = Completed(*this, completed);
    return std::any_of(done.begin(), done.end(), [&](auto& step) { return step.UnlocksCatalog(catalog); });
}

bool WorkOrderTrack::IsBreakUnlocked(int completed) const {
    auto done = Completed(*this, completed);
    return std::any_of(done.begin(), done.end(), [](auto& step) { return step.unlocksBreak; });
}

WorkOrderTrack::DoorAction WorkOrderTrack::LastDoorAction(const std::string& id, int completed) const {
    auto done = Completed(*this, completed);
    for (auto step = done.rbegin(); step != done.rend(); ++step) {
        if (step->ClosesDoor(id)) return DoorAction::Close;
        if (step->UnlocksGarage(id)) return DoorAction::Open;
    }
    return DoorAction::None;
}

bool WorkOrderTrack::IsCatalogGated(const std::string& catalog) const {
    return IsCatalogUnlocked(catalog, Count());
}

int WorkOrderTrack::IndexOfStepUnlockingGarage(const std::string& id) const {
    for (int i = 0; i < Count(); ++i)
        if (At(i)->UnlocksGarage(id)) return i;
    return -1;
}

int WorkOrderTrack::IndexOfKey(const std::string& descriptionKey, int near) const {
    int found = -1;
    for (int i = 0; i < Count(); ++i)
        if (At(i)->descriptionKey == descriptionKey &&
            (found < 0 || std::abs(i - near) < std::abs(found - near)))
            found = i;
    return found;
}
