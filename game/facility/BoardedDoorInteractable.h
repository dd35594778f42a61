// What players aim at to open or close a formerly boarded-up door.
#pragma once

#include "game/player/Interactable.h"

class BoardedDoor;

class BoardedDoorInteractable : public Interactable {
    COMPONENT(BoardedDoorInteractable, Interactable);

public:
    std::string PromptKey() const override;
    Tips::Tip WhyNot(const PlayerItemHolder&) const override { return {"Tip_NailedShut"}; }
    bool CanInteract(PlayerItemHolder& holder) override;
    void Interact(PlayerItemHolder& holder) override;

protected:
    void Awake() override;

private:
    Ref<BoardedDoor> boardedDoor; // set in the scene
};
