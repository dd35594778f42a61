/*
 * Asks the crew to shred a random number of tools before a deadline and pays a bonus if they
 * manage it. The shredder's signal adds to the count while the goal is open, and ServerTick
 * compares it with the target and the clock to pass or fail the event. Both outcomes record a
 * verdict, announce it and request the end.
 */
#include "game/events/objectives/CleanupEvent.h"

#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "game/daycycle/DayClock.h"
#include "game/machines/MachineIntake.h"
#include "game/machines/ShreddingMachine.h"
#include "game/services/Achievements.h"
#include "game/words/Money.h"

#include <algorithm>

COMPONENT_CLASS(CleanupEvent) { FIELDS(toolThreshold, shredCountRange, passAnnouncement, failAnnouncement); }

CleanupEvent::CleanupEvent() : GoalEvent("Cleanup") {
    beginAnnouncement = "CleanupBegin";
    bonusCentsPerPlayer = 2000;
}

void CleanupEvent::Awake() {
    Super::Awake();
    ShreddingMachine::ServerItemShredded().Add(this,
                                               [this](HeldItem& item, uint64_t) { CountShredded(item); });
    MachineIntake::IsToBeShredded().Add(this, [this](const HeldItem& item, bool& isWanted) {
        // The |= keeps a yes from another listener. Tools are wanted for as long as the event
        // runs.
        isWanted |= IsRunning() && item.HasDurability();
    });
    Vector2Int range = shredCountRange;
    // Just reports a bad range; OnServerBegin corrects it when it draws the target.
    if (range.x < 1 || range.y < range.x)
        LogError("[CleanupEvent] Shred Count Range ({}, {}) is not a valid range (need X >= 1, Y >= X)",
                 range.x, range.y);
}

int CleanupEvent::CountTools() {
    std::vector<HeldItem*> items = GameObject::FindAll<HeldItem>();
    return int(std::count_if(items.begin(), items.end(), [](const HeldItem* item) {
        // Broken tools don't count towards toolThreshold, though shredding one does count towards
        // the goal.
        return item->HasDurability() && !item->IsBroken();
    }));
}

bool CleanupEvent::ServerCanRun() const {
    enum { Late, Tidy, Shut };
    if (!Clock()) {
        LogError("[CleanupEvent] no DayClock on the EventDirector");
        return false;
    }
    if (IsTooLate())
        return Refuse(Late, fmt::format("skipped, {}-minute window from {} runs past the bell", windowMinutes,
                                        DayClock::FormatTime(Now())));
    if (!IsDepotOpen()) return Refuse(Shut, "skipped, '" + depotGarageId + "' isn't open yet");
    int tools = CountTools();
    // The crew needs more tools than the threshold; exactly as many is refused.
    return tools > toolThreshold ||
           Refuse(Tidy, fmt::format("skipped, {} tools, threshold {}", tools, toolThreshold));
}

void CleanupEvent::OnServerBegin() {
    // Forces a usable range: (0, -2) becomes 1 to 1, and (5, 3) becomes 5 to 5. The + 1 below lets
    // the upper count come up too.
    int fewest = std::max(1, shredCountRange.x), most = std::max(fewest, shredCountRange.y);
    ServerSetDeadline();
    ServerOpen(Dice().Int(fewest, most + 1));
    LogInfo("[CleanupEvent] inspection opened at {}, shred {} by {} ({} tools)", DayClock::FormatTime(Now()),
            _target, DayClock::FormatTime(float(_deadlineMinutes)), CountTools());
}

// Whoever brings it, and even if it is worn out
void CleanupEvent::CountShredded(const HeldItem& item) {
    if (_open && item.HasDurability()) ServerAdd(1, true);
}

void CleanupEvent::ServerTick() {
    if (!_open) return;
    // Checked before the deadline, so a target reached by the very tick on which time runs out
    // still passes.
    if (_done >= _target)
        ServerPass();
    else if (DeadlineReached())
        ServerFail();
    else
        ServerTellState(false);
}

void CleanupEvent::ServerPass() {
    ServerJudge(EventObjectiveVerdict::Passed);
    int paid = ServerPayCrew("Reason_Cleanup_Bonus");
    Announce(passAnnouncement);
    Achievements::ServerGrantCrew("CLEANUP_CREW");
    LogInfo("[CleanupEvent] inspection passed, {}/{} shredded, paid {} to {} player(s)", _done, _target,
            Money::Exact(bonusCentsPerPlayer), paid);
    ServerRequestEnd();
}

void CleanupEvent::ServerFail() {
    ServerJudge(EventObjectiveVerdict::Failed);
    Announce(failAnnouncement);
    LogInfo("[CleanupEvent] inspection failed, {}/{} shredded", _done, _target);
    ServerRequestEnd();
}
