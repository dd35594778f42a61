// A mined piece that has come to rest: it can be gathered, and counts as `Units` of its type. Its id is the same on all
// peers.
#pragma once

#include "engine/math/Shapes.h"
#include "engine/objects/Component.h"
#include "game/player/items/INotForHands.h"
#include "game/words/ResourceType.h"

#include <vector>

class Collider;

class ResourcePickup : public Component, public INotForHands {
    COMPONENT(ResourcePickup, Component);

public:
    int Id = -1; // until it is registered
    ResourceType Type = ResourceType::EggShell;
    int SourceId = -1; // of the shell's chunk, of the dug layer, or of the template that it came from
    int Units = 1;
    float Scale = 1;

    const std::vector<Ref<Collider>>& Colliders(); // all of them, even those that are switched off
    Bounds GetWorldBounds();                       // of those that are switched on

    Tips::Tip WhyNot(const PlayerItemHolder& hands) const override;

protected:
    void Awake() override;

private:
    std::vector<Ref<Collider>> _colliders;
    bool _gathered = false;
};
