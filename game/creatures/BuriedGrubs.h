// Grubs too deep to be seen have no objects yet. This component makes them chatter, so that players hear where to dig.
// It belongs on the object with the egg's deposits.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/Routine.h"

class Grub;
class TerrainDepositManager;

class BuriedGrubs : public Component {
    COMPONENT(BuriedGrubs, Component);

protected:
    void Start() override;

private:
    Routine Begin();
    Routine Chatter(size_t deposit, const Grub& kind);

    Ref<TerrainDepositManager> _egg;
};
