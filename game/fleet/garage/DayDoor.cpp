#include "game/fleet/garage/DayDoor.h"

#include "engine/objects/GameObject.h"
#include "game/daycycle/BreakManager.h"
#include "game/fleet/garage/GarageDoor.h"
#include "game/player/Interactable.h"

COMPONENT_CLASS(DayDoor) {
    FIELDS(isLobby);
    type.Requires<GarageDoor>();
}

void DayDoor::Awake() {
    _door = gameObject.Get<GarageDoor>();
    BreakManager::ServerOnDoor().Add(this, [this](BreakManager::DayDoor which, bool open) {
        if ((which == BreakManager::DayDoor::Lobby) != isLobby) return;
        if (open) return _door->ServerOpen();
        if (isLobby) _door->ServerClearVehiclesFromDoorway();
        if (_door->ServerClose() && isLobby) Report(); // the morning checks before it moves
    });
    if (!isLobby) return;
    _door->OnOpened.Add(this, [this] { Report(); });
    _door->OnClosed.Add(this, [this] { Report(); });
    BreakManager::ClientOnPhase().Add(this, [this](BreakManager::State phase) {
        bool begins = phase == BreakManager::State::WaitingForStart;
        for (Interactable* button : gameObject.GetAllInChildren<Interactable>())
            button->SetPrompt(begins ? "Prompt_StartShift" : "Prompt_Press");
    });
}

void DayDoor::Report() const {
    if (_door->IsServer()) BreakManager::ServerReportLobbyDoor(_door->IsOpen());
}
