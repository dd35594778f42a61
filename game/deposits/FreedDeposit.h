// A lump of one resource, as it is found in the egg, or in a player's hands.
#pragma once

#include "game/economy/ResourceType.h"
#include "game/items/HeldItem.h"

class FreedDeposit : public HeldItem {
    COMPONENT(FreedDeposit, HeldItem);

public:
    ResourceType resourceType = ResourceType::EggCalcifiedNodule;
    int baseUnits = 10;

    std::shared_ptr<Sprite> GetIcon() const override;
    int BaseScrapValue() const;      // at the usual price
    int ScrapValue() const override; // today
};
