// A sound that an object makes when it appears: once, or as a loop while somebody is near enough to hear it.
#pragma once

#include "engine/objects/Component.h"
#include "game/audio/SoundFX.h"

class PlaySoundOnStart : public Component {
    COMPONENT(PlaySoundOnStart, Component);

    Sound sound;

protected:
    void Start() override;
    void Update() override;
    void OnDestroy() override { _loop.Stop(); }

private:
    SoundHandle _loop;
    bool _looping = false;
};
