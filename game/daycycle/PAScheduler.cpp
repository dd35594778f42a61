/*
 * Compares the clock with its time one frame ago, on the server, and announces the scheduled lines
 * whose minute was passed in between.
 */
#include "game/daycycle/PAScheduler.h"

#include "engine/net/NetworkServer.h"
#include "game/broadcast/PADirector.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/save/SaveManager.h"

#include <algorithm>

COMPONENT_CLASS(PAScheduler) {}

void PAScheduler::Update() {
    const DayClock* clock = BreakManager::Clock();
    if (!NetworkServer::IsActive() || !clock) return;
    // Stored before the check for a running clock, so that time skipped while it stands still
    // isn't caught up on later.
    float now = clock->InGameMinutes(), last = std::exchange(_lastMinutes, now);
    if (!clock->Running()) return;
    int day = SaveManager::Today() + 1;
    if (std::exchange(_firedForDay, day) != day) _firedToday.clear();
    if (last < 0 || now < last) return;

    for (const PAAnnouncementDef* announcement : PAScript::Instance().Scheduled()) {
        if (HasFired(*announcement) || !announcement->RequirementsMet()) continue;
        bool isDue =
            std::any_of(announcement->schedule.begin(), announcement->schedule.end(), [&](auto& entry) {
                // With last at 539.8 and now at 540.1, an entry for minute 540 is due in this
                // frame and not in the next.
                return entry.AppliesToDay(day) && float(entry.MinuteOfDay()) > last &&
                       float(entry.MinuteOfDay()) <= now;
            });
        if (!isDue) continue;
        // The line is now used up for the day, even if its schedule has a later entry.
        _firedToday.push_back(announcement->id);
        if (PADirector* announcer = PADirector::Instance()) announcer->ServerAnnounce(announcement->id);
    }
}

bool PAScheduler::HasFired(const PAAnnouncementDef& announcement) const {
    return std::find(_firedToday.begin(), _firedToday.end(), announcement.id) != _firedToday.end();
}
