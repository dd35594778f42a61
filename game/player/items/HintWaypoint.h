// The base of hints that lead a player to a place when something that belongs there is first in the player's hands.
// The mark goes with the thing, and comes back with it, until the player has got there.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <string>

class HeldItem;

class HintWaypoint : public Component {
    COMPONENT(HintWaypoint, Component);

public:
    float checkInterval = 0.25f; // seconds

protected:
    // The tip that tells that a player has had the hint is never shown itself; `tip` is shown with the mark.
    explicit HintWaypoint(const char* seenKey, const char* tip = "") : _seenKey(seenKey), _tip(tip) {}

    virtual const std::string& TargetId() const = 0;
    virtual bool BelongsThere(const HeldItem& inHand) const = 0;

    void Awake() override;
    void Update() override;

private:
    void Begin(HeldItem* inHand);

    const std::string _seenKey, _tip;
    float _timer = 0;
    bool _hasLed = false;
    Ref<HeldItem> _item;
    std::string _mark; // while it leads
};
