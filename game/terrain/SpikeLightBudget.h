// Which shoring spikes can light their lamps: on each peer, the few that are nearest to the camera. When the egg
// shakes, all of them flicker. Pictures of the whole egg show every lamp.
#pragma once

class TerrainSpike;

namespace SpikeLightBudget {
void Register(TerrainSpike& spike);
void Unregister(TerrainSpike& spike);
void RankSoon(); // a lamp has been added or removed
void Tick();     // each frame, called by every spike

void OnLightsShaken(float strength, float duration);
bool IsFlickering();             // the egg has just shaken
float FlickerFactor(float seed); // for a lamp's current intensity; each has its own seed
}
