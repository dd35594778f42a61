// The phases of a day: the crew opens the lobby's door and works, may take a break at noon, and goes to bed
// when the bell rings, or the gas finds it. The host leads through them, and every peer knows the present
// one.
//
//     if (BreakManager::IsSleepPhase()) return; // nobody strikes the yolk at night
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"

class DayClock;

class BreakManager : public NetworkComponent {
    COMPONENT(BreakManager, NetworkComponent);

public:
    enum class State : int32_t { WaitingForStart, Work, Break, WaitingForExit, Sleep };

    static BreakManager* Instance();
    static DayClock* Clock(); // none in scenes without a day

    // On any peer.
    static State Phase();
    static bool IsDayActive() { return Phase() != State::WaitingForStart; }
    static bool IsWorkPhase() { return Phase() == State::Work; }
    static bool IsSleepPhase() { return Phase() == State::Sleep; }
    static bool IsChill();        // the host's setting: nights without gas, fees and fright
    static bool SleepsStanding(); // a chill night: all fall asleep where they are
    static bool IsWorkHudShown(); // not before the first shift's egg has landed
    static bool GasTriggered();   // stays true after the night: ask for the phase too
    static float SecondsUntilGas();
    static bool IsInQuarters(Vector3 position);
    static Event<>& ClientOnShiftStarted(); // also after the break

    // On the host.
    static bool AllPlayersAsleep();
    static bool BreakUnlocked();
    static Event<>& ServerOnNightfall();  // once a night
    static Event<>& ServerOnFirstShift(); // of a new world
    void ServerForceSleep(float secondsUntilGas, bool chargeSleepAidFee);
    void ServerBeginEndGame(); // no more nights
    void ResetToStartOfDay();  // after each load of a world
};
