// Digs soft materials.
#pragma once

#include "game/tools/SwingItem.h"

struct TerrainType;

class Shovel : public SwingItem {
    COMPONENT(Shovel, SwingItem);

public:
    const std::vector<std::shared_ptr<TerrainType>>& BreakableTypes() const { return breakableTypes; }
    float DigStrength() const { return digStrength; }
    float DigRadius() const { return digRadius; }

    void GetActionPrompts(std::vector<std::string>& prompts) const override;
    void GetInfoAttributes(std::vector<ItemAttribute>& attributes) const override;
    void GetShopDescription(std::vector<std::string>& lines) const override;

protected:
    SwingToolKind StrikeKind(bool) const override { return SwingToolKind::Shovel; }
    bool TryGetHitWithin(float range, RaycastHit& hit) const override;
    SwingOutcome OnSwingHit(const RaycastHit& hit) override;
    bool WouldAffect(const RaycastHit& hit) const override;

private:
    float digStrength = 0.7f, digRadius = 0.3f;
    std::vector<std::shared_ptr<TerrainType>> breakableTypes; // empty: it digs everything
};
