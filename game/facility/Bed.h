// A crew member's bed. It belongs to the player whose room it is in. They can sleep there at the end of the day, and
// wake up there at the start of the game.
#pragma once

#include "game/player/Interactable.h"

class Player;

class Bed : public Interactable {
    COMPONENT(Bed, Interactable);

public:
    static Bed* GetForPlayer(int playerIndex); // the newest one, or null

    int PlayerIndex() const { return _playerIndex; }
    const Transform* SleepPoint() const;

    std::string PromptKey() const override { return "Prompt_Sleep"; }
    bool CanInteract(PlayerItemHolder& holder) override;
    Tips::Tip WhyNot(const PlayerItemHolder& holder) const override;
    void Interact(PlayerItemHolder& holder) override;

protected:
    void Awake() override;
    void OnDestroy() override;

private:
    bool IsOf(const Player* player) const;

    // Set in the scene.
    Ref<GameObject> _sleepPoint;
    int _playerIndex = -1; // only used outside the quarters
};
