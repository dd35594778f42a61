/*
 * Takes an event from being due to being over. Tick starts planned slots, and TryBegin checks each
 * one before LeadInThenBegin announces it, checks again after the wait and calls BeginNow. The
 * ways to end an event meet in EndOne, which undoes the marks that BeginNow set. Bit i of
 * _activeMask and _heatMask belongs to the event with index i, and _leadIn allows one announcement
 * at a time, so a planned slot waits while another is being announced.
 */
#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "game/broadcast/PADirector.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/devtools/PlaytestReport.h"
#include "game/events/EventDirector.h"
#include "game/events/EventHistory.h"
#include "game/events/EventObjective.h"
#include "game/player/GameManager.h"

void EventDirector::Tick() {
    // Running events tick even when the clock stands still or no day is planned; the check after
    // this loop holds back new ones alone.
    for (int i = 0; i < Count() && _activeMask; ++i)
        if (WorldEvent* event = At(i); event && IsRunning(i))
            event->Run("ServerTick", [event] { event->ServerTick(); });

    if (!_planned || !dayClock->Running() || BreakManager::IsSleepPhase()) return;
    TryHeatEvent();
    // The slot is copied and _nextSlot moved on first, so each slot is tried once. If one is
    // dropped, the next that is due gets its turn in the same tick; if its lead-in is still
    // running, the others wait.
    while (!_leadIn.IsRunning() && _nextSlot < _plan.size() && Now() >= _plan[_nextSlot].minute)
        TryBegin(_plan[_nextSlot++], false);
}

// Whether an event can begin

void EventDirector::TryBegin(Slot slot, bool forced) {
    SERVER_ONLY();
    const WorldEvent* event = At(slot.index);
    if (!event) return;
    slot.forced = forced;
    if (std::string obstacle = FindObstacle(slot); !obstacle.empty()) {
        LogInfo("[Events] dropped '{}': {}", event->EventId(), obstacle);
        if (!forced) ServerReplaceDroppedSlot(slot);
        return;
    }
    if (_leadIn.IsRunning())
        return LogInfo("[Events] dropped '{}': another event is being announced", event->EventId());
    _leadIn = StartRoutine(LeadInThenBegin(slot));
}

// Events forced by a developer or the egg face fewer checks than planned ones.
std::string EventDirector::FindObstacle(const Slot& slot) const {
    const WorldEvent& event = *At(slot.index);
    bool keepsHours = !slot.forced || (slot.fromHeat && !slot.debug);
    if (!event.dayEvent && dayClock && keepsHours && !InEventHours(dayClock->InGameMinutes()))
        return fmt::format("{} is outside event hours ({:02}:00-{:02}:00)",
                           DayClock::FormatTime(dayClock->InGameMinutes()), eventsFromHour, eventsUntilHour);
    if (IsRunning(slot.index)) return "already running";
    if (!slot.forced && event.requiresWorkPhase && !BreakManager::IsWorkPhase()) return "outside work phase";
    if (int players = GameManager::PlayerCount(); !slot.forced && players < event.minPlayers)
        return fmt::format("needs {} players, {} present", event.minPlayers, players);
    if (!event.ServerCanRun()) return "ServerCanRun() false";
    // Forced events pass here even in bad company, but LeadInThenBegin looks again and makes no
    // exception for them.
    return slot.forced ? "" : FindBadCompany(event);
}

// Only one event at a time can set the crew a task, as there is one panel for it.
std::string EventDirector::FindBadCompany(const WorldEvent& event) const {
    bool isObjective = dynamic_cast<const IEventObjective*>(&event);
    for (int i = 0; i < Count(); ++i) {
        const WorldEvent* other = At(i);
        if (!IsRunning(i) || !other || other == &event) continue;
        if (!event.canOverlap) return fmt::format("can't overlap, '{}' is running", other->EventId());
        if (!other->canBeOverlapped)
            return fmt::format("'{}' is running and blocks overlap", other->EventId());
        if (isObjective && dynamic_cast<const IEventObjective*>(other))
            return fmt::format("objective '{}' is running", other->EventId());
    }
    return {};
}

// Beginning

// However the announcement ends, the crew is no longer told that something is coming.
struct EventDirector::Announcement {
    Ref<EventDirector> director;
    // A destructor covers the early co_return as well as a frame destroyed while it is still
    // waiting.
    ~Announcement() {
        if (director) director->_heatLeadingIn = false;
    }
};

Routine EventDirector::LeadInThenBegin(Slot slot) {
    WorldEvent& event = *At(slot.index);
    Announcement announcement{this};
    _heatLeadingIn = slot.fromHeat;
    if (slot.fromHeat || event.telegraphShake) co_await Telegraph(slot);
    // A negative LeadInSeconds stands for the director's own leadInPause and 0 for no wait at all:
    // -1 gives leadInPause, 5 gives five seconds.
    float pause = event.dayEvent ? 0 : event.LeadInSeconds() < 0 ? leadInPause : event.LeadInSeconds();
    if (pause > 0) co_await Seconds{pause};

    // Time may have passed since TryBegin, enough for the event or those beside it to change. An
    // alarm raised by Telegraph has to be released here, since EndOne does nothing for an event
    // that didn't begin.
    if (IsRunning(slot.index) || !event.ServerCanRun() || !FindBadCompany(event).empty()) {
        LogInfo("[Events] '{}' announced but no longer fits, dropped after warning", event.EventId());
        ReleaseAlarm(slot.index);
        ServerReplaceDroppedSlot(slot);
        co_return;
    }
    // After the check, so that there is no lurch for an event that gets dropped.
    if (slot.fromHeat) co_await Lurch();
    BeginNow(slot);
}

void EventDirector::BeginNow(const Slot& slot) {
    WorldEvent& event = *At(slot.index);
    int day = CurrentDay();
    // Both marks come before ServerBegin: an event that ends itself there has to count as running,
    // or EndOne would ignore it, and its heat bit decides whether the agitation cools.
    SetActive(slot.index, true);
    if (slot.fromHeat) _heatMask |= 1u << slot.index;
    EventHistory::Record(event.EventId(), day);
    if (slot.IsRandom()) EventHistory::SpendRhythm(day);
    {
        Meanwhile beginning{_beginning, slot.index};
        event.ServerBegin(slot.fromHeat);
    }
    RefreshHazard();
    RaiseAlarm(slot.index);
    PADirector* announcer = PADirector::Instance();
    std::string id = event.BeginAnnouncementId();
    if (announcer && !id.empty() && id != event.telegraphMessageKey) announcer->ServerAnnounce(id);

    const char* source = slot.fromHeat ? "heat" : slot.scripted ? "scripted" : "random";
    LogInfo("[Events] '{}' began at {} ({})", event.EventId(), DayClock::FormatTime(float(Now())), source);
    ServerEventBegan().Raise(event.EventId(), slot.fromHeat);
    PlaytestReport::EventBegan(event.EventId(), source);
}

// Ending

void EventDirector::ServerEnd(WorldEvent& event) {
    SERVER_ONLY();
    int index = IndexOf(event);
    index == _beginning ? void(StartRoutine(EndSoon(index))) : EndOne(index, "it finished itself");
}

// Guests only see the state at the end of a frame, so they would never learn about the event otherwise.
Routine EventDirector::EndSoon(int index) {
    co_await Seconds{0.1};
    EndOne(index, "it finished itself");
}

void EventDirector::EndOne(int index, const std::string& reason) {
    if (!IsRunning(index)) return;
    uint32_t bit = 1u << index;
    // Read before the bit is cleared, as the cooling at the end depends on it. The state is
    // cleared before the event's ServerEnd is called, so an event that asks to end once more from
    // there is ignored.
    bool wasHeat = _heatMask & bit;
    SetActive(index, false);
    _heatMask &= ~bit;
    RefreshHazard();
    if (WorldEvent* event = At(index)) {
        event->ServerEnd();
        LogInfo("[Events] '{}' ended{}{}", event->EventId(), reason.empty() ? "" : ": ", reason);
        PlaytestReport::EventEnded(event->EventId(), reason);
    }
    if (wasHeat) CoolAfterHeatRun();
}

void EventDirector::ServerEndAll(const std::string& reason, bool keepCarried) {
    SERVER_ONLY();
    // This comes first, or the announced event could still begin after the others have ended. Its
    // alarm is released by the last loop, as EndOne passes over an event that isn't running.
    _leadIn.Stop();
    for (int i = 0; i < Count(); ++i)
        if (!keepCarried || !At(i) || !At(i)->CarriesOverNight()) EndOne(i, reason);
    for (int i = 0; i < Count(); ++i) ReleaseAlarm(i);
}

// By hand

void EventDirector::ServerForceRun(WorldEvent& event, bool asHeat) {
    SERVER_ONLY();
    int index = IndexOf(event);
    if (index < 0) return LogWarning("[Events] can't force-run '{}', not in Events list", event.EventId());
    TryBegin({.index = index, .scripted = !asHeat, .fromHeat = asHeat}, true);
}

bool EventDirector::ServerDebugRunExclusive(WorldEvent& event) {
    SERVER_ONLY(false);
    int index = IndexOf(event);
    if (index < 0) {
        LogWarning("[Events] can't run '{}', not in Events list", event.EventId());
        return false;
    }
    // Asked before anything is ended, so a refusal leaves the running events alone.
    if (!event.ServerCanRun()) return false;
    ServerEndAll("cleared for trigger_event", false);
    if (!event.ServerCanRun()) return false; // it needed one of those that were running
    bool asHeat = event.shakeConsequence;
    // The result true means that the event was handed over, not that it has begun, as the lead-in
    // can still drop it. With debug set, a heat event is free of the event hours and of the
    // HeatMaxed warning.
    TryBegin({.index = index, .scripted = !asHeat, .fromHeat = asHeat, .debug = true}, true);
    return true;
}
