// Splits shell, and digs hard materials.
#pragma once

#include "game/tools/SwingItem.h"

struct TerrainType;

class Pickaxe : public SwingItem {
    COMPONENT(Pickaxe, SwingItem);

public:
    float HitThreshold() const { return hitThreshold; }
    const std::vector<std::shared_ptr<TerrainType>>& BreakableTypes() const { return breakableTypes; }
    float DigStrength() const { return digStrength; }
    float DigRadius() const { return digRadius; }

    void GetActionPrompts(std::vector<std::string>& prompts) const override;
    void GetInfoAttributes(std::vector<ItemAttribute>& attributes) const override;

protected:
    SwingToolKind StrikeKind(bool) const override { return SwingToolKind::Pickaxe; }
    SwingOutcome OnSwingHit(const RaycastHit& hit) override;
    bool WouldAffect(const RaycastHit& hit) const override;

    float hitThreshold = 1;
    std::vector<std::shared_ptr<TerrainType>> breakableTypes; // empty: it can't dig
    float digStrength = 0.5f, digRadius = 0.25f;
};
