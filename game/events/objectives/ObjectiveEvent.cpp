/*
 * Gives timed events a deadline, regular state messages and a place on the panel.
 * ServerSetDeadline fixes the end in the day's minutes, and the time left is derived from it
 * whenever state is sent. Between messages Update counts _secondsRemaining down, so the countdown
 * doesn't jump from one message to the next.
 */
#include "game/events/objectives/ObjectiveEvent.h"

#include "engine/base/Log.h"
#include "engine/math/Scalar.h"
#include "engine/net/Connection.h"
#include "engine/objects/Time.h"
#include "game/broadcast/PADirector.h"
#include "game/daycycle/DayClock.h"
#include "game/events/EventDirector.h"

COMPONENT_CLASS(ObjectiveEvent) {
    FIELDS(windowMinutes, deadlineRoundMinutes, endBufferMinutes, beginAnnouncement);
}

void ObjectiveEvent::Awake() {
    Super::Awake();
    // Registration lasts as long as the object, not just while the event runs, so users of the
    // list have to check IsRunning.
    EventObjectives::Register(*this);
}

void ObjectiveEvent::OnDestroy() { EventObjectives::Unregister(*this); }

// Time

const DayClock* ObjectiveEvent::Clock() {
    const EventDirector* director = EventDirector::Instance();
    return director ? director->Clock() : nullptr;
}

float ObjectiveEvent::Now() { return Clock() ? Clock()->InGameMinutes() : 0; }

// Needs a clock, so callers check Clock() first. With windows of 180 and 30 minutes and a bell at
// 22:00, minute 1110 (18:30) is the last that isn't too late.
bool ObjectiveEvent::IsTooLate() const {
    return Now() + float(windowMinutes + endBufferMinutes) > float(Clock()->SleepHour() * 60);
}

void ObjectiveEvent::ServerSetDeadline() {
    _deadline = Now() + float(windowMinutes);
    float step = float(deadlineRoundMinutes);
    // Goes to the nearest step, so the window may shrink or grow by half a step. Minute 613 plus
    // 180 is 793, which becomes 795, or 13:15; a step of 0 keeps 793.
    if (step > 0) _deadline = Round(_deadline / step) * step;
    _deadlineMinutes = RoundToInt(_deadline);
    _nextState = 0;
}

float ObjectiveEvent::ServerSecondsLeft() const {
    return Clock() ? Clock()->RealSecondsPerInGameMinute() * Max(0, ServerMinutesLeft()) : 0;
}

// The server

bool ObjectiveEvent::Refuse(int reason, const std::string& text) const {
    // The array is mutable so that the const ServerCanRun can note the day.
    int& refusedOn = _refusedOn[size_t(reason)];
    if (int today = EventDirector::CurrentDay(); refusedOn != today) {
        refusedOn = today;
        LogInfo("[{}] {}", GetClass().name, text);
    }
    return false;
}

void ObjectiveEvent::ServerTellState(bool atOnce) {
    constexpr double interval = 0.5;
    if (!atOnce && Time::Now() < _nextState) return;
    // A forced message restarts the interval too, so a regular one doesn't follow right behind it.
    _nextState = Time::Now() + interval;
    _secondsRemaining = ServerSecondsLeft();
    ServerBroadcast([this](WireWriter& writer) { WriteState(writer); });
}

void ObjectiveEvent::ServerReplayTo(Connection& client) {
    ServerSendTo(client, [this](WireWriter& writer) { WriteState(writer); });
}

void ObjectiveEvent::Announce(const std::string& id) {
    if (PADirector* announcer = PADirector::Instance(); announcer && !id.empty())
        announcer->ServerAnnounce(id);
}

// Every peer

void ObjectiveEvent::OnEventStarted() {
    _outcome = EventObjectiveVerdict::None;
    EventObjectives::RaiseChanged();
}

// The outcome stays, so that the panel can show it.
void ObjectiveEvent::OnEventStopped() {
    _secondsRemaining = 0;
    _deadlineMinutes = 0;
    // Done before the notice, so that listeners find the figures already cleared.
    ForgetState();
    EventObjectives::RaiseChanged();
}

void ObjectiveEvent::Update() {
    if (IsRunning()) _secondsRemaining = Max(0, _secondsRemaining - Time::Delta());
}
