// A joint of a pipe that sprays until somebody patches it.
#pragma once

#include "engine/objects/Routine.h"
#include "game/player/Interactable.h"

class BurstPipe;

class PipeLeak : public Interactable {
    COMPONENT(PipeLeak, Interactable);

public:
    void SetState(bool spraying, bool patched);

    std::string PromptKey() const override { return "Prompt_Repair"; }
    bool CanInteract(PlayerItemHolder& holder) override;
    Tips::Tip WhyNot(const PlayerItemHolder& holder) const override;
    void Interact(PlayerItemHolder& holder) override;

protected:
    void Awake() override;

private:
    Routine Settle();

    // Set in the scene
    Ref<BurstPipe> pipe;         // by default a parent's
    Ref<GameObject> leakEffects; // what sprays
    Ref<GameObject> patchObject; // shown once it is patched
    float settlePollInterval = 0.25f;

    RoutineHandle _settling;
};
