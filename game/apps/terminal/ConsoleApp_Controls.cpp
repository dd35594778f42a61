// What the console asks the facility to do. That takes a while.
#include "engine/objects/Time.h"
#include "engine/ui/canvas/UiText.h"
#include "game/apps/terminal/ConsoleApp.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/events/EventDirector.h"
#include "game/events/EventHistory.h"

#include <algorithm>

using namespace LocalizedSyncedString;

const char* ConsoleApp::Blocked() {
    if (BreakManager::Clock() && BreakManager::Clock()->Frozen()) return "Con_Denied_Closed";
    return BreakManager::IsWorkPhase() ? nullptr : "Con_Denied_Shift";
}

// The events that some commands begin, and the reply if they can't. Switching the lights back on is here too.
WorldEvent* ConsoleApp::EventOf(const std::string& verb, const char** refusal) {
    struct Control {
        const char *verb, *eventId, *refusal;
    };
    static constexpr Control controls[] = {
        {"AUDIT", "HappyHourEvent", "Con_Audit_Closed"},
        {"DISTRIBUTE_WEALTH", "WealthRedistributionEvent", "Con_Wealth_NotRequired"},
        {"CUT_POWER", "PowerCutEvent", "Con_Unavailable"},
        {"RESTORE_POWER", "PowerCutEvent", "Con_Power_On"}};
    const EventDirector* director = EventDirector::Instance();
    auto control = std::ranges::find(controls, verb, &Control::verb);
    if (!director || control == std::end(controls)) return nullptr;
    *refusal = control->refusal;
    return director->FindEvent(control->eventId);
}

const char* ConsoleApp::ControlRefusal(const std::string& verb) {
    if (const char* blocked = Blocked()) return blocked;
    if (verb == "SLEEP_AID") return nullptr;
    const char* refusal = nullptr;
    const WorldEvent* event = EventOf(verb, &refusal);
    if (!event) return "Con_Unavailable";
    if (verb == "RESTORE_POWER") return event->IsRunning() ? nullptr : refusal;
    if (event->IsRunning()) return "Con_Denied_Running";
    if (EventHistory::LastDay(event->EventId()) == EventDirector::CurrentDay()) return "Con_Denied_Today";
    return event->ServerCanRun() ? nullptr : refusal;
}

void ConsoleApp::ServerRequest(const std::string& verb) {
    const DayClock* clock = BreakManager::Clock();
    if (!clock) return Say("Con_Unavailable");
    auto queued =
        std::find_if(_queued.begin(), _queued.end(), [&](const Queued& each) { return each.verb == verb; });
    if (queued != _queued.end()) return Say("Con_Denied_Queued", {DayClock::FormatTime(queued->atMinutes)});
    if (const char* refusal = ControlRefusal(verb)) return Say(refusal);
    _queued.push_back({verb, clock->InGameMinutes() + float(controlDelayMinutes)});
    Say("Con_Queued", {DayClock::FormatTime(_queued.back().atMinutes)});
}

void ConsoleApp::AskToConfirm(const std::string& verb) {
    if (const char* blocked = Blocked()) return Say(blocked);
    Say("Con_SleepAid_Warning");
    Say("Con_Confirm_Prompt", {int(confirmSeconds)});
    _pendingConfirm = verb;
    _confirmUntil = Time::Now() + confirmSeconds;
}

void ConsoleApp::Confirm(const std::string& verb) {
    if (verb.empty() || Time::Now() > _confirmUntil) return Say("Con_Confirm_Nothing");
    ServerRequest(verb);
}

void ConsoleApp::Update() {
    Super::Update();
    if (IsServer() && !_queued.empty()) RunQueue();
}

// At the end of the shift, everything still waiting is cancelled.
void ConsoleApp::RunQueue() {
    const DayClock* clock = BreakManager::Clock();
    std::vector<Queued> due;
    std::erase_if(_queued, [&](const Queued& each) {
        bool isDue = Blocked() || !clock || clock->InGameMinutes() >= each.atMinutes;
        if (isDue) due.push_back(each);
        return isDue;
    });
    for (const Queued& each : due) Execute(each.verb);
}

void ConsoleApp::Execute(const std::string& verb) {
    const char* refusal = ControlRefusal(verb);
    if (!refusal) Obey(verb);
    if (!LoggedIn()) return;
    refusal ? Say("Con_Cancelled", {verb, KeyArg(refusal)}) : Say("Con_Executed", {verb});
    Append({});
}

void ConsoleApp::Obey(const std::string& verb) {
    const char* refusal = nullptr;
    WorldEvent* event = EventOf(verb, &refusal);
    if (verb == "SLEEP_AID")
        BreakManager::Instance()->ServerForceSleep(sleepAidGasSeconds, sleepAidChargesFee);
    else if (verb == "RESTORE_POWER")
        EventDirector::Instance()->ServerEnd(*event);
    else
        EventDirector::Instance()->ServerForceRun(*event, false);
}
