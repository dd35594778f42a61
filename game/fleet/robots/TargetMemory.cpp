#include "game/fleet/robots/TargetMemory.h"

#include "engine/objects/Component.h"
#include "engine/objects/Time.h"
#include "game/pickups/RobotCargo.h"

bool TargetMemory::IsShelved(const Component& target) const {
    const Tries* tries = _tries.Find(target);
    return RobotCargo::IsGivenUp(target) || (tries && tries->retryAt > Time::Now());
}

void TargetMemory::Shelve(const Component& target, float seconds) {
    _tries[target].retryAt = Time::Now() + double(seconds);
    constexpr size_t many = 32;
    if (_tries.Size() <= many) return;
    for (auto& [each, tries] : _tries)
        if (!each || (tries.stalls == 0 && tries.retryAt <= Time::Now())) _tries.Erase(each);
}

bool TargetMemory::GivesUp(const Component& target, int maxStalls) {
    if (++_tries[target].stalls < maxStalls) return false;
    _tries.Erase(target);
    RobotCargo::MarkGivenUp(target);
    return true;
}
