// A crew member's bed. It belongs to the player whose room it stands in, who may sleep there when the day is over
// and wakes up there at first.
#pragma once

#include "game/player/Interactable.h"

class Player;

class Bed : public Interactable {
    COMPONENT(Bed, Interactable);

public:
    static Bed* GetForPlayer(int playerIndex); // the newest one, if there is one

    int PlayerIndex() const { return _playerIndex; }
    const Transform* SleepPoint() const;

    std::string PromptKey() const override { return "Prompt_Sleep"; }
    bool CanInteract(PlayerItemHolder& holder) override;
    const char* WhyNot(const PlayerItemHolder& holder) const override;
    void Interact(PlayerItemHolder& holder) override;

protected:
    void Awake() override;
    void OnDestroy() override;

private:
    bool IsOf(const Player* player) const;

    // Set in the scene.
    Ref<GameObject> _sleepPoint;
    int _playerIndex = -1; // only counts outside of the quarters
};
