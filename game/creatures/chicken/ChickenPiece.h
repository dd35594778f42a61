// A piece of the cooked chicken. Where pieces are served, the story ends when the last one is eaten.
#pragma once

#include "game/tools/SwingItem.h"

class ParticleSystem;

class ChickenPiece : public SwingItem {
    COMPONENT(ChickenPiece, SwingItem);

public:
    int Bites() const { return _bites; }
    bool SavePersisted() const override { return false; }
    void GetItemAttributes(std::vector<ItemAttribute>&) const override {}
    void GetActionPrompts(std::vector<std::string>& prompts) const override;

protected:
    void Awake() override;
    void OnServerStart() override;
    bool UseHitDetection() const override { return false; }
    void OnSwingPeak() override;

private:
    void CmdBite(Connection& sender);
    void RpcBiteFx();
    Routine Finish();
    void Show();

    // Set by the template.
    int biteCount = 3;
    std::vector<Ref<GameObject>> meshStages; // the whole one first
    Ref<ParticleSystem> biteParticles;
    Sound biteSound;
    float finishLinger = 0.6f; // from the last bite until it is gone

    Sync<int> _bites{this, &ChickenPiece::Show};
};
