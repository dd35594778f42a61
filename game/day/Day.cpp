#include "game/day/Day.h"

#include "engine/objects/Peer.h"
#include "game/day/GamePause.h"

COMPONENT_CLASS(Day) {}

static PeerLocal<Ref<Day>> s_today;
static PeerLocal<Event<>> s_shiftStarted;
static PeerLocal<Event<Day::State>> s_phase;

Day::State Day::Phase() { return *s_today ? (*s_today)->_state : State::Work; }
bool Day::IsChill() { return *s_today && (*s_today)->_chillMode; }
bool Day::SleepsStanding() { return IsChill() && IsSleepPhase(); }
double Day::EggTouchdownTime() { return *s_today ? (*s_today)->_eggTouchdownTime.Get() : 0; }
bool Day::IsWorkHudShown() { return IsDayActive() && GameTime::Now() >= EggTouchdownTime(); }
bool Day::HasEndBegun() { return *s_today && (*s_today)->_hasEndBegun; }
bool Day::IsGameOver() { return *s_today && (*s_today)->_isGameOver; }
Event<>& Day::ClientOnShiftStarted() { return *s_shiftStarted; }
Event<Day::State>& Day::ClientOnPhase() { return *s_phase; }

void Day::Awake() { *s_today = this; }

bool Day::IsLastScene() { return *s_today && (*s_today)->_isLastScene; }
void Day::ServerBeginLastScene() {
    if (*s_today) (*s_today)->_isLastScene = true;
}

void Day::ServerSetGameOver() {
    if (*s_today) (*s_today)->_isGameOver = true;
}

void Day::OnStateChanged(const State& old, const State& now) {
    ClientOnPhase().Raise(now);
    if (now == State::Work && old != State::Work) ClientOnShiftStarted().Raise();
}
