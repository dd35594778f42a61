// Pulls loose shell off, and does nothing else.
#pragma once

#include "game/tools/PeelStroke.h"
#include "game/tools/SwingItem.h"

class Chisel : public SwingItem {
    COMPONENT(Chisel, SwingItem);

public:
    void GetActionPrompts(std::vector<std::string>& prompts) const override;

protected:
    SwingToolKind StrikeKind(bool) const override { return SwingToolKind::Chisel; }
    bool WouldAffect(const RaycastHit& hit) const override;
    SwingOutcome OnSwingHit(const RaycastHit& hit) override;
    void OnImpactEnd() override { _peel.Finish(*this, peelStrength); }
    void OnLastStrike() override { _peel.Finish(*this, peelStrength); }

private:
    float peelStrength = 1;
    PeelStroke _peel;
    double _peeledAt = -10;
};
