#include "game/facility/FridgeDoor.h"

#include "engine/objects/GameObject.h"
#include "game/player/items/ClientHands.h"

COMPONENT_CLASS(FridgeDoor) {
    PRIVATE_FIELDS(light);
    COMMAND(CmdToggle, AnyClient);
}

// Of two players who open it at once, the second one doesn't close it.
void FridgeDoor::CmdToggle(Connection& sender, bool seenOpen) {
    if (seenOpen == IsOpen() && ClientHands::Reach(sender, transform.Position())) ServerToggle(false);
}

void FridgeDoor::OnClientStart() {
    SwingDoor::OnClientStart();
    if (!_light) return;
    OnOpened.Add(this, [this] { _light->SetActive(true); });
    OnClosed.Add(this, [this] { _light->SetActive(false); });
    _light->SetActive(IsOpen());
}
