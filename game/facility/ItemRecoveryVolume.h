// A place where nothing can be left after loading a world, such as inside a wall. Items found there are sent to where
// lost things go.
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
