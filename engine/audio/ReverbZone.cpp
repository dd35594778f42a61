#include "engine/audio/ReverbZone.h"

#include "engine/audio/AudioSystem.h"

COMPONENT_CLASS(ReverbZone) { FIELDS(minDistance, maxDistance, preset, settings); }

void ReverbZone::OnEnable() { AudioSystem::Current().zones.push_back(this); }
void ReverbZone::OnDisable() { std::erase(AudioSystem::Current().zones, this); }
