// Plans and runs what happens to the facility. Each morning the host plans the day: events that carry over from
// yesterday, those that the scene has set for it, holidays, random events on days that are due for some, and events
// that ask to ride along. During the day it begins them when they are due, and responds with one when the egg has had
// enough. Every peer knows which events are running.
//
//     if (EventDirector::HazardRunning()) return; // no warnings while it runs
//     EventDirector::ServerEventBegan().Add(this, [this](const std::string& id, bool fromHeat) { … });
//
//     EventDirector.cpp           which events run, the alarm, messages and joiners
//     EventDirector_Plan.cpp      the day's plan
//     EventDirector_Bag.cpp       random events, and replacements for those that can't begin
//     EventDirector_Running.cpp   beginning and ending
//     EventDirector_Heat.cpp      the egg's responses
//
// An event's index in the list is its number on the network, so only ever append to the list.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"
#include "engine/objects/Routine.h"
#include "engine/objects/Singleton.h"
#include "game/agitation/EggShakeEvent.h"
#include "game/audio/SoundFX.h"
#include "game/events/WorldEvent.h"
#include "game/save/SaveManager.h"
#include "game/session/JoinSync.h"

#include <optional>

class DayClock;
class LabAlarm;
class ObjectiveBanner;

class EventDirector : public NetworkComponent, public JoinSync, public Singleton<EventDirector> {
    COMPONENT(EventDirector, NetworkComponent);

public:
    struct ScriptedSlot {
        int day = 1, hour = 12, minute = 0;
        Ref<WorldEvent> evt;
        RECORD(ScriptedSlot);
    };

    static int CurrentDay() { return SaveManager::Today() + 1; } // from 1

    // On any peer
    static bool HazardRunning();
    static bool HeatEventLeadingIn(); // the egg has had enough, and an event is about to follow
    static float PowerRestoreSecondsLeft();
    DayClock* Clock() const { return dayClock.Get(); }
    const std::vector<Ref<WorldEvent>>& Events() const { return events; }
    int RunningCount() const;
    WorldEvent* FindEvent(std::string_view id) const;

    // On the host. Some events carry over to the next day if `keepCarried` allows it.
    void ServerPlanDay();
    void ServerEndDay(bool keepCarried);
    void ServerEndAll(const std::string& reason, bool keepCarried);
    void ServerEnd(WorldEvent& event);
    static bool IsHolidayDay();                                      // the one day of a one-day holiday
    std::optional<int> PlannedMinute(const WorldEvent& event) const; // for today; since midnight
    bool IsPlannedToday(const WorldEvent& event) const { return PlannedMinute(event).has_value(); }
    void ServerSetPowerRestoreTime(double gameTime) {
        _powerRestoreAtNetTime = gameTime;
    } // 0: the power isn't cut
    static Event<const std::string&, bool>&
    ServerEventBegan(); // its id, and whether it was the egg's response

    // Begin an event by hand. The second one ends all others first, and returns whether it could.
    void ServerForceRun(WorldEvent& event, bool asHeat);
    bool ServerDebugRunExclusive(WorldEvent& event);

    // For events
    void ServerBroadcast(const WorldEvent& event, std::vector<uint8_t> payload);
    void ServerSendTo(const WorldEvent& event, std::vector<uint8_t> payload, Connection& client);
    void ClientSend(const WorldEvent& event, std::vector<uint8_t> payload);

    Step JoinStep() const override { return JoinSync::Events; }
    void SyncToClient(Connection& client) override;

protected:
    void Awake() override;
    void Start() override;
    void OnServerReload() override;
    void OnClientStart() override;
    void Update() override;

private:
    struct Slot {
        int minute = 0; // since midnight
        int index = -1; // the event's
        bool scripted = false, fromHeat = false, forced = false, debug = false;
        bool IsRandom() const { return !scripted && !fromHeat && !forced; }
    };
    struct Window {
        int from, to; // minutes, both inclusive
    };
    static constexpr size_t MaxEvents = 32; // as many as the mask has bits

    // Used everywhere
    int Count() const { return int(std::min<size_t>(events.size(), MaxEvents)); }
    WorldEvent* At(int index) const;
    int IndexOf(const WorldEvent& event) const; // -1 if it isn't listed
    bool IsRunning(int index) const { return index >= 0 && _activeMask.Get() >> index & 1; }
    int WakeMinute() const;
    int Now() const; // the day's minute
    bool InEventHours(float minute) const;

    // Plan
    void CheckScene() const;
    void ResumeCarried();
    void PlanScripted(int day);
    bool RollHolidayDay(int day) const;
    void PlanRandom(int day);
    void PlanRiders(int day);
    bool RidesAlong(int index, int day) const;
    void LogPlan(int day) const;

    // Random events
    int RandomCount(int day) const;
    bool IsEligible(int index, int day) const;
    int TakeFromBag(int day);
    void RefillBag(int day);
    void PutBack(const std::vector<int>& indices);
    std::optional<Window> WindowOf(const WorldEvent& event) const;
    std::optional<int> FindFreeMinute(const WorldEvent& event, int after) const;
    bool IsClear(int minute) const;
    void ServerReplaceDroppedSlot(const Slot& slot);
    void ForgetTried(const Slot& slot);
    bool CanReplace(int index, const Slot& dropped) const;

    // Beginning and ending
    void Tick();
    void TryBegin(Slot slot, bool forced);
    std::string FindObstacle(const Slot& slot) const; // for the log; empty if there is none
    std::string FindBadCompany(const WorldEvent& event) const;
    Routine LeadInThenBegin(Slot slot);
    struct Announcement;
    void BeginNow(const Slot& slot);
    Routine EndSoon(int index);
    void EndOne(int index, const std::string& reason);
    void SetActive(int index, bool active);
    void RefreshHazard();

    // The egg's responses
    void TryHeatEvent();
    std::vector<int> HeatCandidates(int day) const;
    bool IsHeatEligible(int index) const;
    int TakeFromHeatBag(int day, const std::vector<int>& candidates);
    void AddUnlockedToHeatBag(int day);
    void RefillHeatBag(int day);
    Routine Telegraph(Slot slot);
    Routine Warn(std::string announcement, double mostSeconds = 15);
    Routine Lurch();
    void CoolAfterHeatRun();

    // The alarm
    void RaiseAlarm(int index); // if the event asks for it
    void ReleaseAlarm(int index);
    Routine EndAlarmLater(int index, float seconds);
    void SetAlarmHeld(int index, bool held);

    // On every peer
    void ApplyMask();
    void ApplyAlarm();
    void RpcShake(EggShakeEvent::Severity severity);
    void RpcEventMessage(int index, std::vector<uint8_t> payload);
    void TargetEventMessage(Connection& client, int index, std::vector<uint8_t> payload);
    void CmdEventMessage(Connection& sender, int index, std::vector<uint8_t> payload);

    // Set in the scene
    std::vector<Ref<WorldEvent>> events;
    std::vector<ScriptedSlot> scripted;
    Ref<DayClock> dayClock;
    int firstRandomDay = 4;
    float eventDayShare = 0.7f; // the share of days with events, over time
    int maxRandomPerDay = 1;
    int minGapMinutes = 240; // from a random event to any other
    int placementAttempts = 24;
    int startOfDayGraceMinutes = 60;
    int eventsFromHour = 10, eventsUntilHour = 19;
    Ref<LabAlarm> labAlarm;
    Sound hazardSiren; // if null, the alarm's own
    Ref<ObjectiveBanner> objectiveBanner;
    float leadInPause = 2.5f, lurchToEventDelay = 0.25f;
    bool heatTriggersEvents = true;
    float heatAfterEvent = 0.5f;      // the gauge falls to this share of its maximum
    float heatFieldAfterEvent = 0.6f; // how much of the egg's warmth remains

    Sync<uint32_t> _activeMask{this, &EventDirector::ApplyMask}; // a bit for each running event
    Sync<bool> _activeHazard{this};
    Sync<bool> _heatLeadingIn{this};
    Sync<double> _powerRestoreAtNetTime{this}; // in GameTime
    Sync<bool> _alarmOn{this, &EventDirector::ApplyAlarm};

    // On the host
    std::vector<Slot> _plan;
    size_t _nextSlot = 0; // the ones before it have been tried
    bool _planned = false, _isHolidayDay = false;
    std::vector<int> _bag; // the last one comes next
    int _lastDealt = -1;
    RoutineHandle _leadIn; // one event at a time is announced
    int _beginning = -1;   // the one whose ServerBegin is running
    uint32_t _heatMask = 0, _alarmMask = 0;
    std::vector<RoutineHandle> _alarmTimers; // by event
    bool _warnedNoHeatEvent = false;

    bool _alarmApplied = false;
};
