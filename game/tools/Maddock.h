// A pickaxe with a second edge: its other swing turns the head around and pulls off loose shell.
#pragma once

#include "game/tools/PeelStroke.h"
#include "game/tools/Pickaxe.h"

class Maddock : public Pickaxe {
    COMPONENT(Maddock, Pickaxe);

public:
    void GetActionPrompts(std::vector<std::string>& prompts) const override;

protected:
    void Update() override;
    SwingToolKind StrikeKind(bool alt) const override {
        return alt ? SwingToolKind::Peel : SwingToolKind::Pickaxe;
    }
    SwingOutcome OnAltSwingHit(const RaycastHit& hit) override;
    bool WouldAffect(const RaycastHit& hit) const override;
    void OnSwingStart(bool alt) override;
    void OnSwingEnd(bool alt) override;
    void OnImpactEnd() override { _peel.Finish(*this, peelStrength); }
    void OnLastStrike() override { _peel.Finish(*this, peelStrength); }

private:
    float peelStrength = 1;
    Ref<GameObject> visualMesh; // the head
    float peelFlipSpeed = 12, peelFlipBackSpeed = 6, peelFlipBackDelay = 0.1f;

    float _flip = 0, _flipTarget = 0, _flipBackLeft = 0;
    PeelStroke _peel;
};
