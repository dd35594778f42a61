// Where a robot takes the crystals it learns from
#pragma once

#include "game/player/Interactable.h"

class BotLevel;

class BotLevelUpTarget : public Interactable {
    COMPONENT(BotLevelUpTarget, Interactable);

public:
    std::string PromptKey() const override { return "Prompt_Upgrade"; }
    bool CanInteract(PlayerItemHolder& holder) override;
    void Interact(PlayerItemHolder& holder) override;

protected:
    void Awake() override;

private:
    Ref<BotLevel> _level;
};
