// The base class of hints that lead players to a place the first time they hold something that belongs there. The
// mark disappears and reappears with the thing, until the player has got there.
#pragma once

#include "engine/objects/Component.h"
#include "engine/objects/References.h"

#include <string>

class HeldItem;

class HintWaypoint : public Component {
    COMPONENT(HintWaypoint, Component);

public:
    float checkInterval = 0.25f; // seconds

    void End(); // for good: somebody has shown the crew what the place is for

protected:
    // `seenKey` is a tip that is never shown, and only records that the player has had the hint; `tip` is shown with
    // the mark.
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
    std::string _mark; // while it is leading
};
