// What hinged and sliding doors share: push buttons that open them, and a doorway that must be clear before they
// close. Joiners see them in their current position.
#pragma once

#include "game/facility/Door.h"

class Collider;
class PushButton;

class MovingDoor : public Door {
    COMPONENT(MovingDoor, Door);

public:
    bool IsOpen() const override { return _isOpen; }
    void ServerOpen() override;
    bool ServerClose() override;

protected:
    void OnClientStart() override;

    virtual void SendMove(bool open) = 0; // makes all peers move it
    virtual void Snap() = 0;              // puts it into its final position at once
    virtual bool ServerIsBlocked() const;
    const Collider* Doorway() const { return _doorwayCollider.Get(); }

private:
    void TellButtons(bool isOpen);

    Sync<bool> _isOpen{this};

    // Set in the scene.
    std::vector<Ref<PushButton>> _buttons;
    Ref<Collider> _doorwayCollider;
};
