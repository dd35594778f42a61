#include "game/effects/HitEffectProfile.h"

#include "engine/objects/GameObject.h"

DESCRIBE_RECORD(HitEffectProfile::Recoil, position, rotation, seconds)
DESCRIBE_RECORD(HitEffectProfile, name, particles, decals, sound, recoil)
