#include "game/deposits/FreedDeposit.h"

#include "game/economy/Money.h"
#include "game/economy/ResourceData.h"
#include "game/economy/ResourcePricing.h"

COMPONENT_CLASS(FreedDeposit) { FIELDS(resourceType, baseUnits); }

std::shared_ptr<Sprite> FreedDeposit::GetIcon() const {
    const ResourceData* data = icon ? nullptr : ResourceData::Find(resourceType);
    return data ? data->icon : icon;
}

int FreedDeposit::BaseScrapValue() const {
    const ResourceData* data = ResourceData::Find(resourceType);
    return data ? Money::Limit(int64_t(baseUnits) * data->centsPerUnit) : 0;
}

int FreedDeposit::ScrapValue() const { return ResourcePricing::Apply(resourceType, BaseScrapValue()); }
