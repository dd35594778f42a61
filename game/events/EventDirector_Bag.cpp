#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/effects/ShuffleBag.h"
#include "game/events/EventDirector.h"
#include "game/events/EventHistory.h"
#include "game/player/GameManager.h"

#include <algorithm>

void EventDirector::PlanRandom(int day) {
    for (int count = RandomCount(day); count > 0; --count) {
        int index = TakeFromBag(day);
        if (index < 0) return;
        if (std::optional<int> minute = FindFreeMinute(*At(index), -1))
            _plan.push_back({.minute = *minute, .index = index});
        else
            _bag.insert(_bag.begin(), index);
    }
}

// Days with random events follow a rhythm. A day on which one has begun remains such a day when it is replanned.
int EventDirector::RandomCount(int day) const {
    if (day < firstRandomDay || maxRandomPerDay <= 0) return 0;
    EventHistory::AccrueRhythm(day, eventDayShare);
    const EventHistorySaveData& history = EventHistory::Current();
    return history.rhythmCredit >= 1 || history.rhythmSpentDay == day ? maxRandomPerDay : 0;
}

bool EventDirector::IsEligible(int index, int day) const {
    const WorldEvent* event = At(index);
    return event && event->schedulable && event->weight > 0 &&
           (!BreakManager::IsChill() || event->RunsInChill()) && day >= event->minDay &&
           day - EventHistory::LastDay(event->EventId()) >= event->cooldownDays && !IsPlannedToday(*event) &&
           (event->dayEvent || WindowOf(*event));
}

// The bag

int EventDirector::TakeFromBag(int day) {
    std::erase_if(_bag, [&](int index) { return !IsEligible(index, day); });
    if (_bag.empty()) RefillBag(day);
    if (_bag.empty()) return -1;
    _lastDealt = _bag.back();
    _bag.pop_back();
    return _lastDealt;
}

void EventDirector::RefillBag(int day) {
    for (int i = 0; i < Count(); ++i)
        if (IsEligible(i, day)) _bag.insert(_bag.end(), size_t(At(i)->RollBagCopies()), i);
    ShuffleBag(_bag, _lastDealt);
}

// Choosing the time

std::optional<EventDirector::Window> EventDirector::WindowOf(const WorldEvent& event) const {
    int sleepMinute = (dayClock ? dayClock->SleepHour() : 20) * 60;
    Window window{
        std::max({event.earliestHour * 60, WakeMinute() + startOfDayGraceMinutes, eventsFromHour * 60}),
        std::min({event.latestHour * 60, sleepMinute, eventsUntilHour * 60 - 1})};
    return window.to < window.from ? std::nullopt : std::optional(window);
}

std::optional<int> EventDirector::FindFreeMinute(const WorldEvent& event, int after) const {
    if (event.dayEvent) return after < 0 ? std::optional(WakeMinute()) : std::nullopt;
    std::optional<Window> window = WindowOf(event);
    int from = window ? std::max(after + 1, window->from) : 0;
    if (!window || from > window->to) return std::nullopt;
    for (int attempt = 0; attempt < placementAttempts; ++attempt) {
        int minute = Dice().Int(from, window->to + 1);
        if (IsClear(minute)) return minute;
    }
    return std::nullopt;
}

bool EventDirector::IsClear(int minute) const {
    return std::none_of(_plan.begin(), _plan.end(), [&](const Slot& slot) {
        return !At(slot.index)->dayEvent && std::abs(slot.minute - minute) < minGapMinutes;
    });
}

// When a random event can't begin, another can come later that day

void EventDirector::ServerReplaceDroppedSlot(const Slot& slot) {
    SERVER_ONLY();
    if (!slot.IsRandom() || !dayClock) return;
    int day = CurrentDay(), now = Now();
    ForgetTried(slot);

    std::vector<int> aside;
    std::string dropped = At(slot.index)->EventId();
    for (size_t deals = _bag.size() + events.size(); deals > 0; --deals) {
        int index = TakeFromBag(day);
        if (index < 0) break;
        std::optional<int> minute = CanReplace(index, slot) ? FindFreeMinute(*At(index), now) : std::nullopt;
        if (!minute) {
            aside.push_back(index);
            continue;
        }
        auto later = std::find_if(_plan.begin() + ptrdiff_t(_nextSlot), _plan.end(),
                                  [&](const Slot& each) { return each.minute > *minute; });
        _plan.insert(later, {.minute = *minute, .index = index});
        PutBack(aside);
        return LogInfo("[Events] '{}' couldn't run, '{}' takes its slot at {}", dropped, At(index)->EventId(),
                       DayClock::FormatTime(float(*minute)));
    }
    PutBack(aside);
    LogInfo("[Events] '{}' couldn't run, nothing else fits today, tomorrow is an event day", dropped);
}

void EventDirector::ForgetTried(const Slot& slot) {
    auto end = _plan.begin() + ptrdiff_t(_nextSlot);
    auto tried = std::find_if(_plan.begin(), end, [&](const Slot& each) {
        return each.index == slot.index && each.minute == slot.minute && !each.scripted;
    });
    if (tried == end) return;
    _plan.erase(tried);
    --_nextSlot;
}

bool EventDirector::CanReplace(int index, const Slot& dropped) const {
    const WorldEvent& event = *At(index);
    return index != dropped.index && !event.dayEvent && !IsRunning(index) &&
           GameManager::PlayerCount() >= event.minPlayers && event.ServerCanRun();
}

// At the bottom, in the order in which they were dealt
void EventDirector::PutBack(const std::vector<int>& indices) {
    _bag.insert(_bag.begin(), indices.begin(), indices.end());
}
