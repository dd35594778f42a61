/*
 * Has the announcer say an idle line on the server once work has been quiet long enough. Update
 * keeps a single deadline, _nextAt, and moves it on after each attempt and for as long as it isn't
 * quiet; Pick chooses among the lines said least often, by the announcer's history.
 */
#include "game/daycycle/PAIdleChatter.h"

#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "game/broadcast/PADirector.h"
#include "game/broadcast/PAHistory.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"

COMPONENT_CLASS(PAIdleChatter) {
    FIELDS(minGapSeconds, maxGapSeconds, quietAfterAnnouncement, quietBeforeBoundary, maxTimesEachLine);
}

void PAIdleChatter::Update() {
    const DayClock* clock = BreakManager::Clock();
    PADirector* announcer = PADirector::Instance();
    if (!NetworkServer::IsActive() || !clock || !announcer || Day::IsGameOver()) return;
    bool isQuiet = BreakManager::IsWorkPhase() && announcer->ServerPendingCount() == 0 &&
                   announcer->ServerQuietSeconds() >= quietAfterAnnouncement;
    // This wait applies only in quiet, so noise pushes the deadline on every frame. By default a
    // line can thus come 100 seconds after an announcement at the earliest: 25 of quiet, then a
    // gap of at least 75.
    if (isQuiet && (clock->RealSecondsUntilNextBoundary() < quietBeforeBoundary || Time::Now() < _nextAt))
        return;
    const PAAnnouncementDef* picked = isQuiet ? Pick() : nullptr;
    if (picked) announcer->ServerAnnounce(picked->id);
    _nextAt = Time::Now() + double(Dice().Float(minGapSeconds, Max(minGapSeconds, maxGapSeconds)));
}

// One of the lines that have been said the fewest times
const PAAnnouncementDef* PAIdleChatter::Pick() const {
    std::vector<const PAAnnouncementDef*> candidates;
    int fewest = maxTimesEachLine;
    for (const PAAnnouncementDef* announcement : PAScript::Instance().Idle()) {
        int said = PAHistory::TimesSaid(announcement->id);
        if (!announcement->RequirementsMet() || said >= maxTimesEachLine || said > fewest) continue;
        // A lower count drops the lines gathered so far: counts of 1, 0 and 0 leave the last two.
        if (said < fewest) candidates.clear();
        fewest = said;
        candidates.push_back(announcement);
    }
    return candidates.empty() ? nullptr : candidates[size_t(Dice().Int(0, int(candidates.size())))];
}
