// A catalog's name at the side of the shop. A badge says that it is new.
#pragma once

#include "engine/ui/events/Handlers.h"
#include "game/shop/PackageRow.h"

class ShopCatalogRow : public PackageRow, public PointerClickHandler {
    COMPONENT(ShopCatalogRow, PackageRow);

public:
    void SetNew(bool isNew);
    void OnPointerClick(PointerEvent&) override; // one that is still closed says what opens it

private:
    void Idle();

    Ref<GameObject> newBadge;
    float popInDuration = 0.45f, popOutDuration = 0.2f, popInSpin = 20;
    float idlePulseScale = 1.12f, idlePulseDuration = 0.7f, idleRockAngle = 7;
    bool _shown = false;
};
