/*
 * Cuts the power, hands out lanterns for the dark and decides when the lights return. A cut caused
 * by a shake runs on a timer in EndLater, while a scheduled one ends when ServerTick sees the
 * clock reach the restore time. If that time has already passed at the start, or there is no
 * clock, neither of them ends it and it is left to run on. The expected time of return goes to the
 * EventDirector, with 0 for unknown.
 */
#include "game/events/mishaps/PowerCutEvent.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/objects/GameObject.h"
#include "game/broadcast/PADirector.h"
#include "game/day/GamePause.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DayClock.h"
#include "game/events/EventDirector.h"
#include "game/events/damage/PowerCutController.h"
#include "game/player/GameManager.h"
#include "game/player/items/ShopItemData.h"
#include "game/shop/ShopDispenser.h"
#include "game/tools/Flashlight.h"

#include <algorithm>

COMPONENT_CLASS(PowerCutEvent) {
    FIELDS(shakeOutageSeconds, restoreHour, restoreMinute, dispenseLights, dispenser, lanternItem,
           maxLanterns, scheduledAnnouncement, unscheduledAnnouncement, kitAnnouncement,
           restoredAnnouncement);
}

void PowerCutEvent::Awake() {
    Super::Awake();
    if (!dispenser) LogError("[PowerCutEvent] 'dispenser' not assigned");
    if (!lanternItem)
        LogError("[PowerCutEvent] 'lanternItem' not assigned");
    else if (!Lantern())
        LogError("[PowerCutEvent] shop item '{}' has no networked object", lanternItem->name);
}

// The darkness hangs on this pair and not on the server's methods below: what the start switches
// on, the stop has to switch off under the same reason.
void PowerCutEvent::OnEventStarted() { PowerCutController::SetReason(PowerCutReason::Event, true); }
void PowerCutEvent::OnEventStopped() { PowerCutController::SetReason(PowerCutReason::Event, false); }

// The server

void PowerCutEvent::OnServerBegin() {
    // Done before the announcements, because the one about the kit depends on how many lanterns
    // came out.
    int lanterns = ServerDispenseLanterns();
    if (PADirector* announcer = PADirector::Instance()) {
        announcer->ServerAnnounce(FromShake() ? unscheduledAnnouncement : scheduledAnnouncement);
        if (lanterns > 0) announcer->ServerAnnounce(kitAnnouncement);
    }
    const DayClock* clock = EventDirector::Instance()->Clock();
    // Has to be set before SecondsUntilRestored is called, which uses the clock unchecked once
    // this is false. With a restore time of 18:00, or 1080 minutes, a start at 1100 sets it.
    _restoresAtBell = !FromShake() && (!clock || clock->InGameMinutes() >= RestoreMinutes());
    double seconds = SecondsUntilRestored();
    EventDirector::Instance()->ServerSetPowerRestoreTime(seconds > 0 ? GameTime::Now() + seconds : 0);
    if (FromShake()) StartRoutine(EndLater(shakeOutageSeconds));

    std::string time = DayClock::FormatTime(RestoreMinutes());
    LogInfo("[PowerCutEvent] {}, dispensed {} lantern(s)",
            FromShake()       ? fmt::format("power cut by egg, back in {:.0f}s", shakeOutageSeconds)
            : _restoresAtBell ? fmt::format("scheduled power cut, already past {}, runs to sleep bell", time)
                              : fmt::format("scheduled power cut, back on at {}", time),
            lanterns);
}

// Turns the in-game minutes that are left into real seconds. From 16:00 to 18:00 is 120 minutes,
// which at half a second each makes 60.
double PowerCutEvent::SecondsUntilRestored() const {
    if (FromShake()) return shakeOutageSeconds;
    if (_restoresAtBell) return 0;
    const DayClock& clock = *EventDirector::Instance()->Clock();
    return clock.RealSecondsPerInGameMinute() * (RestoreMinutes() - clock.InGameMinutes());
}

Routine PowerCutEvent::EndLater(float seconds) {
    co_await Seconds{seconds};
    ServerRequestEnd();
}

void PowerCutEvent::ServerTick() {
    // These two kinds don't follow the clock: the first has its timer, and the second began after
    // the hour had passed, so the check below would end it at once.
    if (FromShake() || _restoresAtBell) return;
    const DayClock* clock = EventDirector::Instance()->Clock();
    if (clock && clock->InGameMinutes() >= RestoreMinutes()) ServerRequestEnd();
}

void PowerCutEvent::OnServerEnd() {
    // If something else ends the event early, a timer left running could later request the end of
    // another run.
    StopRoutines();
    EventDirector::Instance()->ServerSetPowerRestoreTime(0);
    if (BreakManager::IsSleepPhase()) return; // the night is dark anyway
    if (PADirector* announcer = PADirector::Instance()) announcer->ServerAnnounce(restoredAnnouncement);
}

// Lanterns

GameObject* PowerCutEvent::Lantern() const {
    GameObject* lantern = lanternItem ? lanternItem->spawnPrefab.Get() : nullptr;
    // An object without a NetworkIdentity is treated like a missing one, so ServerDispenseLanterns
    // has a single case to check.
    return lantern && lantern->Get<NetworkIdentity>() ? lantern : nullptr;
}

int PowerCutEvent::ServerDispenseLanterns() {
    GameObject* lantern = Lantern();
    if (!dispenseLights || !dispenser || !lantern) return 0;
    std::vector<Flashlight*> usable = UsableLanterns(*lantern);
    // One lantern per player up to maxLanterns, less those already in use: 3 players with a limit
    // of 4 and 1 usable lantern get 2 more. A surplus counts as none missing.
    int missing = std::max(0, std::min(GameManager::PlayerCount(), maxLanterns) - int(usable.size()));
    auto light = [](GameObject& fallen) {
        // The dispensed object must carry a Flashlight, as it is used here without a check.
        fallen.Get<Flashlight>()->ServerSwitchOn();
    }; // so that players find them in the dark
    for (int i = 0; i < missing; ++i) dispenser->ServerDispense(lantern, light, true);

    constexpr float Near = 4; // where lanterns are that nobody took
    bool someWait = std::ranges::any_of(usable, [this](const Flashlight* each) {
        return !each->holder && Distance(each->transform.Position(), dispenser->transform.Position()) < Near;
    });
    // Nothing drops out in this case, so players are led to the lanterns that still lie by the
    // dispenser.
    if (missing == 0 && someWait) dispenser->ServerLeadHere();
    return missing;
}

// Wherever they are, including pockets, except for those that wait behind boarded doors to be found
std::vector<Flashlight*> PowerCutEvent::UsableLanterns(const GameObject& lantern) {
    std::vector<Flashlight*> lights = GameObject::FindAll<Flashlight>(true);
    std::erase_if(lights, [&](const Flashlight* light) {
        // Lanterns are recognised by the template they were made from, so other kinds of
        // flashlight don't reduce the number dispensed.
        return light->IsBroken() || light->IsUntouchedScenePlacement() ||
               light->gameObject.Template() != &lantern;
    });
    return lights;
}
