// What players carry: in their hands, in their pockets, or lying free.
//
// A free item is moved by one peer alone: by whoever dropped it until it rests, then by the host.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/References.h"

class PlayerItemHolder;
class Rigidbody;

class HeldItem : public NetworkComponent {
    COMPONENT(HeldItem, NetworkComponent);

public:
    Ref<PlayerItemHolder> holder; // none while it lies free
    int scrapValue = 0;           // cents; below 0 the shredder refuses it
    std::vector<Color> shredColors{{0.77f, 0.77f, 0.77f}};
    Sync<bool> PickupLocked{this}; // nobody can take it

    bool Shreddable() const { return scrapValue >= 0; }
    virtual int ScrapValue() const { return scrapValue; } // what the shredder pays today
    virtual std::vector<Color> ShredColors() const { return shredColors; }

    void SuspendInterpolation();
    void RestoreInterpolation();

    // On the server.
    void ServerGiveToHost(); // it lies where it is
    bool ServerReclaimNow(); // the same for one that a client still moves; false for one that is held
    void ServerEnsureNetworkTransform();

protected:
    void Awake() override;

    Ref<Rigidbody> itemRigidbody;

private:
    bool _authoredInterpolation = false;
};
