// A place where nothing may lie after a world was loaded, such as inside a wall. What does is sent to where lost things
// go.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

class Collider;
class HeldItem;

class ItemRecoveryVolume : public Component {
    COMPONENT(ItemRecoveryVolume, Component);

public:
    void RecoverItemsInside(); // on the server

protected:
    void Awake() override;

private:
    bool IsInside(const HeldItem& item) const;

    Ref<Collider> _volume;
};
