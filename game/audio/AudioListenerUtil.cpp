#include "game/audio/AudioListenerUtil.h"

#include "engine/audio/AudioListener.h"

AudioListener* AudioListenerUtil::Active() {
    const std::vector<AudioListener*>& all = AudioListener::AllActive();
    return all.empty() ? nullptr : all.front();
}
