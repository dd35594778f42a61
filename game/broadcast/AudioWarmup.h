// Makes the game's sounds in the background soon after the start, the shortest first, so that none is late when it is
// first played. Its budget is in content/SoundFXRegistry.json.
#pragma once

#include "engine/audio/AudioClip.h"
#include "engine/objects/Component.h"
#include "engine/objects/Routine.h"

#include <vector>

class AudioWarmup : public Component {
    COMPONENT(AudioWarmup, Component);

public:
    static float Progress(); // 0 to 1
    static bool IsComplete();

protected:
    void Start() override { StartRoutine(WarmUp()); }

private:
    using Clips = std::vector<std::shared_ptr<AudioClip>>;
    Routine WarmUp();
    static Clips CollectClips(bool withAnnouncer);
};
