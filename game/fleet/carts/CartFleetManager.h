// The carts on sale: a template and a price for each tier, from 1. An upgraded cart is another object, which replaces
// the old one.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Singleton.h"

#include <vector>

class GolfCart;

class CartFleetManager : public Component, public Singleton<CartFleetManager> {
    COMPONENT(CartFleetManager, Component);

public:
    int MaxTier() const { return int(tierPrefabs.size()); }
    int PriceForTier(int tier) const; // cents; -1 if there is no such tier

    // On the server: the new cart has the old one's id and cargo. It appears at their home, or where the old one was.
    // Returns the old one itself if there is no such tier.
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
