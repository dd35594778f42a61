// What one kind of strike looks and sounds like: content/Effects/Hits.
//
//     {"particles": ["Effects/ShellHit"], "decals": ["Effects/ShellCracks"], "sound": "SoundFX/Strikes/StrikeShell"}
#pragma once

#include "game/audio/SoundFX.h"

struct HitEffectProfile {
    // How the tool jumps back in the hands, usually after blows that did nothing.
    struct Recoil {
        Vector3 position, rotation; // degrees
        float seconds = 0.3f;
        RECORD(Recoil);
    };

    std::string name;
    std::vector<Ref<GameObject>> particles, decals; // templates
    Sound sound;                                    // played by whoever plays the rest
    Recoil recoil;

    RECORD(HitEffectProfile);
};
