// Where a scan of the egg is heard.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Singleton.h"
#include "game/audio/SoundFX.h"

class ScanSpeaker : public Component, public Singleton<ScanSpeaker> {
    COMPONENT(ScanSpeaker, Component);

public:
    void Play() const;

protected:
    void Awake() override;

private:
    Sound sound;
};
