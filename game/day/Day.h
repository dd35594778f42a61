// The crew's day, as every peer knows it: its phase, and what nights are like. BreakManager runs it; code in the layers
// below asks here.
//
//     if (Day::IsSleepPhase()) return; // nobody strikes the yolk at night
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Event.h"

class Day : public NetworkComponent {
    COMPONENT(Day, NetworkComponent);

public:
    enum class State : int32_t { WaitingForStart, Work, Break, WaitingForExit, Sleep };

    // In scenes without a day, it is always time to work.
    static State Phase();
    static bool IsDayActive() { return Phase() != State::WaitingForStart; }
    static bool IsWorkPhase() { return Phase() == State::Work; }
    static bool IsSleepPhase() { return Phase() == State::Sleep; }
    static bool IsChill();            // the host's setting: nights without gas, fees and fright
    static bool SleepsStanding();     // a chill night: everyone falls asleep where they are
    static bool IsWorkHudShown();     // not before the first shift's egg has landed
    static double EggTouchdownTime(); // in GameTime; 0 if none was brought today
    static bool HasEndBegun();        // of the story: the specimen is out, and nothing else matters any more
    static bool IsGameOver();         // the story has ended, see GameEndController
    static void ServerSetGameOver();
    static bool IsLastScene(); // on the server: no saved world is loaded any more
    static void ServerBeginLastScene();
    static Event<>& ClientOnShiftStarted(); // even after the break
    static Event<State>& ClientOnPhase();   // the phase has changed, or this peer has just learnt it

protected:
    void Awake() override;
    void OnClientStart() override { ClientOnPhase().Raise(_state); }

    Sync<State> _state{this, &Day::OnStateChanged};
    Sync<double> _eggTouchdownTime{this};
    Sync<bool> _chillMode{this}, _hasEndBegun{this};

private:
    void OnStateChanged(const State& old, const State& now);

    Sync<bool> _isGameOver{this};
    bool _isLastScene = false;
};
