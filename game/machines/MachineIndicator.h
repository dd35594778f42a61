// A machine's lamp: green while it is waiting for something, red while it is busy or nobody is signed in. It clicks
// when it changes.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Tween.h"
#include "game/audio/SoundFX.h"

class MachineIndicator : public Component {
    COMPONENT(MachineIndicator, Component);

public:
    Color waitingColor{1, 0, 0}, readyColor{0, 1, 0};
    Sound redSound, greenSound;

    void SetReady(bool ready);                     // at once
    void SetReadyAfter(bool ready, float seconds); // red until then
    void Blink(float seconds) { SetReadyAfter(_ready, seconds); }

private:
    void Show(bool green);

    bool _ready = false;
    std::optional<bool> _green; // as shown
    Tween _later;
};
