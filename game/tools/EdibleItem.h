// Food that its holder eats bite by bite, until it is gone.
#pragma once

#include "game/tools/SwingItem.h"

class ParticleSystem;

class EdibleItem : public SwingItem {
    COMPONENT(EdibleItem, SwingItem);

public:
    int Bites() const { return _bites; }
    void GetActionPrompts(std::vector<std::string>& prompts) const override;

protected:
    void Awake() override;
    void OnServerStart() override;
    bool UseHitDetection() const override { return false; }
    void OnSwingPeak() override;

    virtual void ShowBites() = 0;   // on every peer: shows what is left
    virtual void ServerOnEaten() {} // once, while it is still in the player's hand
    void SetBites(int bites) { _bites = Clamp(bites, 0, biteCount); }
    // Shows one of the models, starting with the whole one; none after the last bite.
    void ShowStage(const std::vector<Ref<GameObject>>& stages) const;

    int biteCount = 3; // set by the template

private:
    void CmdBite(Connection& sender);
    void RpcBiteFx();
    Routine Finish();

    // Set by the template.
    Ref<ParticleSystem> biteParticles;
    Sound biteSound;
    float finishLinger = 0.6f; // from the last bite until it disappears

    Sync<int> _bites{this, &EdibleItem::ShowBites};
};
