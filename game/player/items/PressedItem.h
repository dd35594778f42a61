// An item that works for as long as its holder presses a button. It moves forward in the meantime.
#pragma once

#include "game/player/items/HeldItem.h"

class PressedItem : public HeldItem {
    COMPONENT(PressedItem, HeldItem);

public:
    void OnPickUp() override { _blend = 0; }
    void OnDrop() override { PutAway(); }
    void OnPocket() override { PutAway(); }
    void OnUseStart() override { Press(true); }
    void OnUseStop() override { Press(false); }
    ItemPose ComputeHold(const HoldContext& context) override;

protected:
    void Awake() override;
    void OnDestroy() override { Turn(false); }

    bool IsOn() const { return _isOn; }
    virtual void OnTurned(bool on) = 0; // shows and plays its effects on this peer

private:
    void Press(bool down);
    void PutAway();
    void Turn(bool on);
    void CmdSetActive(bool active);

    // Set in content
    Vector3 useOffset, useRotation; // instead of the usual hold
    float transitionSpeed = 10;     // this fraction of the remaining distance per second

    Sync<bool> isActive{this};
    bool _isPressed = false; // on the holder's own peer
    bool _isOn = false;      // as shown on this peer
    float _blend = 0;        // 0 to 1: how far it has moved forward
    Vector3 _restOffset, _restRotation;
};
