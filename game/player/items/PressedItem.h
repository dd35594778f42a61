// Whatever works for as long as its holder presses. It comes forward meanwhile.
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
    virtual void OnTurned(bool on) = 0; // what this peer sees and hears of it

private:
    void Press(bool down);
    void PutAway();
    void Turn(bool on);
    void CmdSetActive(bool active);

    // Set in content
    Vector3 useOffset, useRotation; // instead of the usual hold
    float transitionSpeed = 10;     // this part of the way in a second

    Sync<bool> isActive{this};
    bool _isPressed = false; // on the holder's own peer
    bool _isOn = false;      // as this peer shows it
    float _blend = 0;        // 0 to 1: how far it has come forward
    Vector3 _restOffset, _restRotation;
};
