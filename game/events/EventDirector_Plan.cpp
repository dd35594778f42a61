/*
 * Lays out a day's events as slots sorted by minute, and checks at the start whether the scene
 * makes sense. ServerPlanDay clears the old day, resumes what was carried over, then fills _plan
 * with scripted slots or, failing those, a holiday or random events, and adds the riders last.
 * Tick works through _plan with _nextSlot, so the two are reset together, and _planned tells it
 * whether there is a day to work through.
 */
#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/math/Scalar.h"
#include "engine/net/NetworkServer.h"
#include "game/broadcast/ObjectiveBanner.h"
#include "game/broadcast/PAScript.h"
#include "game/daycycle/DayClock.h"
#include "game/events/EventDirector.h"
#include "game/events/EventHistory.h"
#include "game/facility/LabAlarm.h"
#include "game/session/Season.h"

#include <algorithm>

void EventDirector::ServerPlanDay() {
    SERVER_ONLY();
    ServerEndAll("re-planning the day", true);
    _plan.clear();
    _nextSlot = 0;
    _planned = true;
    _isHolidayDay = false;
    if (events.empty()) return;

    int day = CurrentDay();
    ResumeCarried();
    for (int i = 0; i < Count(); ++i)
        if (WorldEvent* event = At(i)) event->Run("OnServerDayStart", [event] { event->OnServerDayStart(); });
    PlanScripted(day);
    // A scripted slot takes the place of both the holiday roll and the random events. On a holiday
    // PlanRandom is left out, and what does come is added by PlanRiders, which reads _isHolidayDay
    // through RidesAlong and so has to run after the roll.
    if (_plan.empty()) {
        _isHolidayDay = RollHolidayDay(day);
        if (!_isHolidayDay) PlanRandom(day);
    }
    PlanRiders(day);
    // Stable, so that slots for the same minute keep the order in which they were planned, riders
    // last. Tick takes them in this order.
    std::stable_sort(_plan.begin(), _plan.end(),
                     [](const Slot& a, const Slot& b) { return a.minute < b.minute; });
    LogPlan(day);
}

void EventDirector::ServerEndDay(bool keepCarried) {
    SERVER_ONLY();
    ServerEndAll("the day ended", keepCarried);
    _plan.clear();
    _nextSlot = 0;
    _planned = false;
}

std::optional<int> EventDirector::PlannedMinute(const WorldEvent& event) const {
    auto slot = std::ranges::find(_plan, IndexOf(event), &Slot::index);
    return slot == _plan.end() ? std::nullopt : std::optional(slot->minute);
}

void EventDirector::ResumeCarried() {
    for (int i = 0; i < Count(); ++i) {
        WorldEvent* event = At(i);
        // An event that stayed active overnight is passed over, or it would be resumed while
        // running. A resumed one isn't recorded in the history here, as it is still the same
        // occurrence.
        if (!event || IsRunning(i) || !event->CarriesOverNight() || !event->ServerShouldResume()) continue;
        SetActive(i, true);
        event->ServerResume();
        RefreshHazard();
        LogInfo("[Events] '{}' resumed (carried over)", event->EventId());
    }
}

void EventDirector::PlanScripted(int day) {
    for (const ScriptedSlot& slot : scripted) {
        int index = slot.evt ? IndexOf(*slot.evt) : -1;
        if (slot.day == day && index >= 0)
            _plan.push_back({.minute = slot.hour * 60 + slot.minute, .index = index, .scripted = true});
    }
}

// The event itself records that the holiday has taken place.
bool EventDirector::RollHolidayDay(int day) const {
    constexpr int firstDay = 2;
    constexpr float chance = 0.5f;
    // Once the holiday is in the history there is no further roll. Until then each day planned
    // without scripted events has an even chance from day 2 on: three such rolls, on days 2 to 4,
    // leave 0.5 * 0.5 * 0.5, or 12.5 percent, that it hasn't come.
    if (!Season::IsKnown() || !Season::IsOneDay() || day < firstDay ||
        EventHistory::LastDay(Season::OneDayHistoryId()) != EventHistory::NeverRan)
        return false;
    bool today = Dice().Value() < chance;
    LogInfo("[Events] {} one-off day roll for day {}: {}", NameOf(Season::Current()), day,
            today ? "today" : "not today");
    return today;
}

// Events that ask to ride along, whatever else happens that day

void EventDirector::PlanRiders(int day) {
    for (int i = 0; i < Count(); ++i) {
        if (!RidesAlong(i, day)) continue;
        std::optional<Window> window = WindowOf(*At(i));
        if (At(i)->dayEvent)
            _plan.push_back({.minute = WakeMinute(), .index = i, .scripted = true});
        else if (window)
            _plan.push_back({.minute = window->from, .index = i, .scripted = true});
    }
}

bool EventDirector::RidesAlong(int index, int day) const {
    WorldEvent* event = At(index);
    if (!event || event->weight <= 0) return false;
    int last = EventHistory::LastDay(event->EventId());
    // A holiday sets minDay and the cooldown aside and rules out just a second run on the same
    // day. Otherwise, with a last run on day 5 and a cooldown of 3, day 7 is too soon (2 < 3) and
    // day 8 is not.
    bool tooSoon = _isHolidayDay ? last == day : day < event->minDay || day - last < event->cooldownDays;
    return !tooSoon && !IsPlannedToday(*event) && event->ServerRidesAlongToday();
}

// For the log

void EventDirector::LogPlan(int day) const {
    if (_plan.empty()) {
        float credit = EventHistory::Current().rhythmCredit;
        return LogInfo("[Events] Day {}: nothing scheduled {}", day,
                       day < firstRandomDay ? fmt::format("(random events start day {})", firstRandomDay)
                       : credit < 1 ? fmt::format("(quiet day, credit {:.3g})", Round(credit * 100) / 100)
                                    : "(due, nothing eligible)");
    }
    std::string text;
    for (const Slot& slot : _plan)
        text +=
            fmt::format("{}{} {}{}", text.empty() ? "" : "  |  ", DayClock::FormatTime(float(slot.minute)),
                        At(slot.index)->EventId(), slot.scripted ? "*" : "");
    LogInfo("[Events] Day {} plan: {} (* = scripted)", day, text);
}

// Logs what is wrong with the scene, but corrects nothing.
void EventDirector::CheckScene() const {
    if (!dayClock) LogError("[Events] 'dayClock' not assigned");
    if (!objectiveBanner) LogError("[Events] 'objectiveBanner' not assigned");
    if (!labAlarm) LogError("[Events] 'labAlarm' not assigned");
    if (!hazardSiren) LogError("[Events] 'hazardSiren' not assigned");
    if (events.empty()) return LogError("[Events] Events list is empty");
    // The index of an event is its bit in the masks, and shifting 1u by 32 or more is undefined in
    // C++.
    if (events.size() > MaxEvents)
        LogError("[Events] {} events listed, active mask is 32 bits", events.size());
}

void EventDirector::Start() {
    for (const WorldEvent* event : GameObject::FindAll<WorldEvent>())
        if (IndexOf(*event) < 0)
            LogError("[Events] '{}' never comes: it is not in the director's list of events",
                     event->gameObject.name);
    std::string hours = fmt::format("({:02}:00-{:02}:00)", eventsFromHour, eventsUntilHour);
    if (eventsFromHour >= eventsUntilHour) LogError("[Events] event hours are empty {}", hours);
    // With waking at minute 480 and a grace of 30, an event whose window ends before 510, which is
    // 8:30, is reported.
    int earliest = WakeMinute() + startOfDayGraceMinutes;
    for (int i = 0; i < Count(); ++i) {
        const WorldEvent* event = At(i);
        if (!event) {
            LogError("[Events] Events[{}] is null", i);
            continue;
        }
        for (const std::string& id : {event->telegraphMessageKey, event->BeginAnnouncementId()})
            if (!id.empty() && !PAScript::Instance().Find(id))
                LogError("[Events] '{}' comes with '{}', which is no announcement in content/Data/pa.json",
                         event->gameObject.name, id);
        // History, cooldowns and the heat bag go by id, so two events that share one would be
        // taken for the same. FindEvent gives one event per id, which exposes the other.
        if (FindEvent(event->EventId()) != event) LogError("[Events] duplicate id '{}'", event->EventId());
        if (!event->schedulable || event->dayEvent) continue;
        if (dayClock && event->LatestMinute() < float(earliest))
            LogError(
                "[Events] '{}' is schedulable but its hour window ends before {} (wake + start-of-day grace)",
                event->EventId(), DayClock::FormatTime(float(earliest)));
        if (event->LatestMinute() < float(eventsFromHour * 60) ||
            event->EarliestMinute() >= float(eventsUntilHour * 60))
            LogError("[Events] '{}' is schedulable but its hour window is outside event hours {}",
                     event->EventId(), hours);
    }
    // Each slot gets one complaint at most, and the order matters: the later branches use
    // slot.evt, which the first has found to be set. Day events may lie outside the hours, as in
    // FindObstacle.
    for (size_t i = 0; i < scripted.size(); ++i) {
        const ScriptedSlot& slot = scripted[i];
        if (!slot.evt)
            LogError("[Events] Scripted slot {} has no event", i);
        else if (IndexOf(*slot.evt) < 0)
            LogError("[Events] Scripted slot {} uses '{}', not in Events list", i, slot.evt->EventId());
        else if (!slot.evt->dayEvent && !InEventHours(float(slot.hour * 60 + slot.minute)))
            LogError("[Events] Scripted slot {} ('{}', day {} at {:02}:{:02}) is outside event hours {}", i,
                     slot.evt->EventId(), slot.day, slot.hour, slot.minute, hours);
    }
}
