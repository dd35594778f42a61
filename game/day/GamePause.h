// Stops the whole game. Only a game that nobody else can join can be paused.
#pragma once

namespace GamePause {
void Pause();
void Resume();
bool IsPaused();
double PausedSeconds(); // all pauses of this scene, including the current one
}

// The clock that peers agree on, without the time spent in pauses.
namespace GameTime {
double Now();
}
