// A satchel. Whoever puts it on permanently has room for one more thing.
#pragma once

#include "game/player/items/HeldItem.h"

class NetworkItemSync;

class SatchelItem : public HeldItem {
    COMPONENT(SatchelItem, HeldItem);

public:
    void ServerWear(NetworkItemSync& wearer);

protected:
    void Awake() override;
    void OnPickUp() override;

private:
    Sound _wearSound;
};
