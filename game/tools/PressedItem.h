// Whatever works for as long as its holder presses. It comes forward meanwhile.
#pragma once

#include "game/items/HeldItem.h"

class PressedItem : public HeldItem {
    COMPONENT(PressedItem, HeldItem);

public:
    bool IsActive() const { return IsOwner() && holder ? _isPressed : isActive.Get(); }

    void OnPickUp() override { _blend = 0; }
    void OnDrop() override { PutAway(); }
    void OnPocket() override { PutAway(); }
    void OnUseStart() override { Press(true); }
    void OnUseStop() override { Press(false); }
    ItemPose ComputeHold(const HoldContext& context) override;

protected:
    void Awake() override;
    void OnDestroy() override { Switch(false); }

    virtual void Switch(bool on) = 0; // what this peer sees and hears of it; perhaps it is so already

private:
    void Press(bool down);
    void PutAway();
    void CmdSetActive(bool active);
    void OnActiveChanged(bool before, bool now);

    // Set in content
    Vector3 useOffset, useRotation; // instead of the usual hold
    float transitionSpeed = 10;     // this part of the way in a second

    Sync<bool> isActive{this, &PressedItem::OnActiveChanged};
    bool _isPressed = false; // on the holder's own peer
    float _blend = 0;        // 0 to 1: how far it has come forward
    Vector3 _restOffset, _restRotation;
};
