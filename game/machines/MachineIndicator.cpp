#include "game/machines/MachineIndicator.h"

#include "engine/objects/GameObject.h"
#include "engine/render/MeshRenderer.h"

COMPONENT_CLASS(MachineIndicator) { FIELDS(waitingColor, readyColor, redSound, greenSound); }

void MachineIndicator::SetReady(bool ready) {
    _later.Cancel();
    _ready = ready;
    Show(ready);
}

void MachineIndicator::SetReadyAfter(bool ready, float seconds) {
    _later.Cancel();
    _ready = ready;
    Show(false);
    _later = CallLater(gameObject, seconds, [this] { Show(_ready); });
}

void MachineIndicator::Show(bool green) {
    if (_green == green) return;
    if (_green) SoundFX::PlayAt(green ? greenSound : redSound, transform.Position());
    _green = green;
    if (auto* renderer = gameObject.Get<MeshRenderer>())
        renderer->Overrides().Set("_EmissionColor", green ? readyColor : waitingColor);
}
