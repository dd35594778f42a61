// Where a scan of the egg is heard.
#pragma once

#include "engine/objects/Component.h"
#include "game/audio/SoundFX.h"

class ScanSpeaker : public Component {
    COMPONENT(ScanSpeaker, Component);

public:
    static ScanSpeaker* Instance();
    void Play() const;

protected:
    void Awake() override;

private:
    Sound sound;
};
