// Items that somebody hid in the egg. They fall out as soon as air reaches them.
#pragma once

#include "game/deposits/FreedDeposit.h"

class ItemCache : public FreedDeposit {
    COMPONENT(ItemCache, FreedDeposit);

public:
    Ref<HeldItem> itemPrefab;
    std::vector<Ref<GameObject>> spawnPoints;
    float maxDepenetrationSpeed = 1;

    bool CanBeCarried() const override { return false; }

protected:
    void OnServerStart() override;

private:
    Routine ServerSpill();
};
