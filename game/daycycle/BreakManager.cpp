#include "game/daycycle/BreakManager.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/Peer.h"

COMPONENT_CLASS(BreakManager) {}

static PeerLocal<Event<>> s_nightfall, s_firstShift, s_shiftStarted;

BreakManager* BreakManager::Instance() { return nullptr; }
DayClock* BreakManager::Clock() { return nullptr; }

BreakManager::State BreakManager::Phase() {
    NOT_BUILT("the phases of the day: it is always time to work");
    return State::Work;
}

bool BreakManager::IsChill() { return false; }
bool BreakManager::SleepsStanding() { return IsChill() && IsSleepPhase(); }
bool BreakManager::IsWorkHudShown() { return IsDayActive(); }
bool BreakManager::GasTriggered() { return false; }
float BreakManager::SecondsUntilGas() { return 0; }
bool BreakManager::AllPlayersAsleep() { return false; }
bool BreakManager::BreakUnlocked() { return false; }

bool BreakManager::IsInQuarters(Vector3 /*position*/) {
    NOT_BUILT("who is in the quarters");
    return false;
}

Event<>& BreakManager::ServerOnNightfall() { return *s_nightfall; }
Event<>& BreakManager::ServerOnFirstShift() { return *s_firstShift; }
Event<>& BreakManager::ClientOnShiftStarted() { return *s_shiftStarted; }

void BreakManager::ServerForceSleep(float /*secondsUntilGas*/, bool /*chargeSleepAidFee*/) {
    SERVER_ONLY();
    NOT_BUILT("nights");
}

void BreakManager::ServerBeginEndGame() {
    SERVER_ONLY();
    NOT_BUILT("endings: days go on");
}

void BreakManager::ResetToStartOfDay() {
    SERVER_ONLY();
    NOT_BUILT("the phases of the day");
}
