// Repairs the crew's robots, with each blow restoring a share of their service life.
#pragma once

#include "game/tools/SwingItem.h"

class Wrench : public SwingItem {
    COMPONENT(Wrench, SwingItem);

public:
    HoverOutlineTarget* GetActionPreview() const override;
    void GetActionPrompts(std::vector<std::string>& prompts) const override;
    void GetShopDescription(std::vector<std::string>& lines) const override;

protected:
    SwingToolKind StrikeKind(bool) const override { return SwingToolKind::Wrench; }
    bool WouldAffect(const RaycastHit& hit) const override;
    SwingOutcome OnSwingHit(const RaycastHit& hit) override;

private:
    void CmdRepairHit(Connection& sender, Ref<NetworkIdentity> target, Vector3 point);
    void RpcRepairFeedback(Ref<NetworkIdentity> target, bool finished, float condition01, Vector3 point);

    float conditionPerHit = 0.25f;
    Sound repairHitSound, repairDoneSound;
    Vector2 repairPitch{0.85f, 1.35f}; // for a worn-out robot, and for a sound one
};
