// Catches everything that falls out of the world, and returns it: players to their rooms, carts to their bays, items
// to one common place. Other code that finds something lost uses it too.
#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/objects/Component.h"
#include "engine/objects/Singleton.h"
#include "engine/physics/Listeners.h"

class GolfCart;
class HeldItem;
class Player;

class KillBox : public Component, public TriggerListener, public Singleton<KillBox> {
    COMPONENT(KillBox, Component);

public:
    Ref<GameObject> itemRespawnPoint;
    float recoverCooldown = 1; // seconds between recoveries of the same object
    bool logRecoveries = true;

    bool TryGetItemRespawn(Vector3& position, Quaternion& rotation) const;
    bool RecoverItem(HeldItem& item); // on the server; false if it was left where it is

protected:
    void Awake() override;
    void OnDestroy() override;
    void OnTriggerEnter(Collider& other) override;

private:
    void RecoverPlayer(Player& player);
    void RecoverCart(GolfCart& cart);
    bool Claim(const GameObject& object);

    OrderedMap<int32_t, double> _lastRecovered;
};
