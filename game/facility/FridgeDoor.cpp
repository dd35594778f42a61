#include "game/facility/FridgeDoor.h"

#include "engine/objects/GameObject.h"

COMPONENT_CLASS(FridgeDoor) {
    PRIVATE_FIELDS(light);
    COMMAND(CmdToggle, AnyClient);
}

void FridgeDoor::OnClientStart() {
    SwingDoor::OnClientStart();
    if (!_light) return;
    OnOpened.Add(this, [this] { _light->SetActive(true); });
    OnClosed.Add(this, [this] { _light->SetActive(false); });
    _light->SetActive(IsOpen());
}
