#include "game/events/EventDirector.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/broadcast/ObjectiveBanner.h"
#include "game/day/GamePause.h"
#include "game/day/NightOrder.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/facility/LabAlarm.h"
#include "game/session/SessionOrder.h"

#include <bit>

DESCRIBE_RECORD(EventDirector::ScriptedSlot, day, hour, minute, evt)

COMPONENT_CLASS(EventDirector) {
    FIELDS(events, scripted, dayClock, firstRandomDay, eventDayShare, maxRandomPerDay, minGapMinutes,
           placementAttempts, startOfDayGraceMinutes, eventsFromHour, eventsUntilHour, labAlarm, hazardSiren,
           objectiveBanner, leadInPause, lurchToEventDelay, heatTriggersEvents, heatAfterEvent,
           heatFieldAfterEvent);
    RPC(RpcShake);
    RPC(RpcEventMessage);
    TARGET(TargetEventMessage);
    COMMAND(CmdEventMessage, AnyClient);
}

namespace {
PeerLocal<Event<const std::string&, bool>> s_eventBegan;

NightHook s_night(NightStep::EndEvents, "EventDirector", [] {
    if (EventDirector* director = EventDirector::Instance()) director->ServerEndDay(true);
});
}

// Questions from other code

bool EventDirector::HazardRunning() { return Instance() && Instance()->_activeHazard; }
bool EventDirector::HeatEventLeadingIn() { return Instance() && Instance()->_heatLeadingIn; }
bool EventDirector::IsHolidayDay() { return Instance() && Instance()->_isHolidayDay; }
Event<const std::string&, bool>& EventDirector::ServerEventBegan() { return *s_eventBegan; }

float EventDirector::PowerRestoreSecondsLeft() {
    double restoredAt = Instance() ? Instance()->_powerRestoreAtNetTime.Get() : 0;
    return restoredAt <= 0 ? 0 : Max(0, float(restoredAt - GameTime::Now()));
}

int EventDirector::RunningCount() const { return std::popcount(_activeMask.Get()); }

WorldEvent* EventDirector::At(int index) const {
    return index >= 0 && index < Count() ? events[size_t(index)].Get() : nullptr;
}

int EventDirector::IndexOf(const WorldEvent& event) const {
    for (int i = 0; i < Count(); ++i)
        if (At(i) == &event) return i;
    return -1;
}

WorldEvent* EventDirector::FindEvent(std::string_view id) const {
    for (int i = 0; i < Count(); ++i)
        if (At(i) && At(i)->EventId() == id) return At(i);
    return nullptr;
}

int EventDirector::WakeMinute() const { return (dayClock ? dayClock->WakeHour() : 6) * 60; }
int EventDirector::Now() const { return dayClock ? FloorToInt(dayClock->InGameMinutes()) : 0; }

bool EventDirector::InEventHours(float minute) const {
    return minute >= float(eventsFromHour * 60) && minute < float(eventsUntilHour * 60);
}

// Life cycle

void EventDirector::Awake() {
    if (*s_instance) return Destroy(*this);
    *s_instance = this;
    CheckScene();
    BreakManager::ServerOnDayStart().Add(this, [this] { ServerPlanDay(); });
    BreakManager::ServerOnBedtime().Add(this, [this] { ServerEndAll("the sleep bell", true); });
    BreakManager::ServerOnEndGame().Add(this, [this] { ServerEndAll("the end of the story", true); });
}

void EventDirector::OnServerReload() {
    ServerEndAll("loading a checkpoint", false);
    ServerEndDay(false);
}

void EventDirector::OnClientStart() {
    ApplyMask();
    ApplyAlarm();
}

void EventDirector::Update() {
    if (IsServer() && dayClock) Tick();
}

// Which events are running, and what every peer does about it

void EventDirector::ApplyMask() {
    for (int i = 0; i < Count(); ++i)
        if (WorldEvent* event = At(i)) event->ApplyLocalState(IsRunning(i));
}

void EventDirector::SetActive(int index, bool active) {
    uint32_t bit = 1u << index;
    _activeMask = active ? _activeMask | bit : _activeMask & ~bit;
}

void EventDirector::RefreshHazard() {
    bool hazard = false;
    for (int i = 0; i < Count(); ++i) hazard |= IsRunning(i) && At(i) && At(i)->ReadsAsHazard();
    _activeHazard = hazard;
}

// Joiners get the list of running events from the synchronised state, and the rest from the events themselves.
void EventDirector::SyncToClient(Connection& client) {
    SERVER_ONLY();
    if (client.IsLocal()) return;
    for (int i = 0; i < Count(); ++i)
        if (WorldEvent* event = At(i))
            IsRunning(i) ? event->ServerReplayTo(client) : event->ServerReplayLeftoversTo(client);
}

// The alarm, which several events can share

void EventDirector::RaiseAlarm(int index) {
    if (!At(index) || !At(index)->raisesAlarm) return;
    SetAlarmHeld(index, true);
    _alarmTimers.resize(events.size());
    _alarmTimers[size_t(index)].Stop();
    _alarmTimers[size_t(index)] = StartRoutine(EndAlarmLater(index, At(index)->alarmDuration));
}

void EventDirector::ReleaseAlarm(int index) {
    if (size_t(index) < _alarmTimers.size()) _alarmTimers[size_t(index)].Stop();
    SetAlarmHeld(index, false);
}

Routine EventDirector::EndAlarmLater(int index, float seconds) {
    co_await Seconds{seconds};
    SetAlarmHeld(index, false);
}

void EventDirector::SetAlarmHeld(int index, bool held) {
    uint32_t bit = 1u << index;
    _alarmMask = held ? _alarmMask | bit : _alarmMask & ~bit;
    _alarmOn = _alarmMask != 0;
}

void EventDirector::ApplyAlarm() {
    if (!labAlarm || _alarmApplied == _alarmOn) return;
    _alarmApplied = _alarmOn;
    _alarmOn ? labAlarm->Begin(hazardSiren) : labAlarm->End();
}

// Messages between an event's copies on the peers

void EventDirector::ServerBroadcast(const WorldEvent& event, std::vector<uint8_t> payload) {
    SERVER_ONLY();
    int index = IndexOf(event);
    if (index < 0) return LogWarning("[Events] '{}' tried to broadcast, not in Events list", event.EventId());
    Send<&EventDirector::RpcEventMessage>(index, std::move(payload));
}

void EventDirector::ServerSendTo(const WorldEvent& event, std::vector<uint8_t> payload, Connection& client) {
    SERVER_ONLY();
    if (int index = IndexOf(event); index >= 0)
        Send<&EventDirector::TargetEventMessage>(client, index, std::move(payload));
}

void EventDirector::ClientSend(const WorldEvent& event, std::vector<uint8_t> payload) {
    if (int index = IndexOf(event); index >= 0)
        Send<&EventDirector::CmdEventMessage>(index, std::move(payload));
}

void EventDirector::RpcEventMessage(int index, std::vector<uint8_t> payload) {
    if (WorldEvent* event = At(index)) event->ReceiveMessage(payload);
}

void EventDirector::TargetEventMessage(Connection&, int index, std::vector<uint8_t> payload) {
    RpcEventMessage(index, std::move(payload));
}

void EventDirector::CmdEventMessage(Connection& sender, int index, std::vector<uint8_t> payload) {
    WorldEvent* event = At(index);
    if (event && IsRunning(index)) event->ReceiveClientMessage(sender, payload);
}
