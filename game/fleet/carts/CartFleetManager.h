// The carts that can be had: a template and a price for each tier, from 1. A better cart is another object, which
// takes the old one's place.
#pragma once

#include "engine/objects/Component.h"

#include <vector>

class GolfCart;

class CartFleetManager : public Component {
    COMPONENT(CartFleetManager, Component);

public:
    static CartFleetManager* Instance();

    int MaxTier() const { return int(tierPrefabs.size()); }
    int PriceForTier(int tier) const; // cents; -1: there is no such tier

    // On the server: the new cart has the old one's id and cargo. It comes to their home, or stands where the old one
    // stood. The old one itself comes back when there is no such tier.
    GolfCart* ServerSwapTier(GolfCart* old, int tier, bool deliverHome);

protected:
    void Awake() override;
    void OnDestroy() override;

private:
    const GameObject* TemplateOf(int tier) const;

    // Set in the scene
    std::vector<Ref<GameObject>> tierPrefabs;
    std::vector<int> tierPrices;
};
