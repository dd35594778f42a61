// The ears while there is no player: exactly one listener is active at all times.
#pragma once

#include "engine/objects/Component.h"

class AudioListener;

class FallbackAudioListener : public Component {
    COMPONENT(FallbackAudioListener, Component);

public:
    static void Yield(); // a player's own listener is about to take over

protected:
    void Awake() override;
    void Update() override { Resolve(); }
    void LateUpdate() override { Resolve(); }

private:
    void Resolve();
    AudioListener* _listener = nullptr;
};
