// Stops the whole game. Only a game that nobody else can join may be paused.
#pragma once

namespace GamePause {
void Pause();
void Resume();
bool IsPaused();
double PausedSeconds(); // all pauses of this scene, the running one included
}

// The clock that peers agree on, without the time spent in pauses.
namespace GameTime {
double Now();
}
