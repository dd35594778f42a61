// The ears while there is no player: exactly one listener is active at all times.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Singleton.h"

class AudioListener;

class FallbackAudioListener : public Component, public Singleton<FallbackAudioListener> {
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
