// What one kind of strike shows and sounds like: content/Effects/Hits.
//
//     {"particles": ["Effects/ShellHit"], "decals": ["Effects/ShellCracks"], "sound": "SoundFX/Strikes/StrikeShell"}
#pragma once

#include "game/audio/SoundFX.h"

struct HitEffectProfile {
    std::string name;
    std::vector<Ref<GameObject>> particles, decals; // templates
    Sound sound;                                    // played by whoever plays the rest

    RECORD(HitEffectProfile);
};
