// A catalog's name at the side of the shop. A badge says that it is new.
#pragma once

#include "game/shop/PackageRow.h"

class ShopCatalogRow : public PackageRow {
    COMPONENT(ShopCatalogRow, PackageRow);

public:
    void SetNew(bool isNew);

protected:
    void Awake() override;

private:
    void Idle();

    Ref<GameObject> newBadge;
    float popInDuration = 0.45f, popOutDuration = 0.2f, popInSpin = 20;
    float idlePulseScale = 1.12f, idlePulseDuration = 0.7f, idleRockAngle = 7;
    bool _shown = false;
};
