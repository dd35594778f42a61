// A place on a cart for buckets, or for tools. Whatever is thrown into it flies to the nearest free slot and stays
// there, wherever the cart goes, until somebody takes it. Robots leave it alone while it is there.
//
// The server decides what is in which slot; every peer holds it there by itself.
//
//     CartCargoBed.cpp         taking items in and letting them go, on the server
//     CartCargoBed_Slots.cpp   holding them, on every peer, and keeping players from walking through them
#pragma once

#include "engine/base/OrderedMap.h"
#include "engine/math/Ease.h"
#include "engine/net/NetworkComponent.h"
#include "game/player/items/HoldContext.h"

class BoxCollider;
class Collider;
class CollisionEventForwarder;
class HeldItem;
class Rigidbody;

class CartCargoBed : public NetworkComponent {
    COMPONENT(CartCargoBed, NetworkComponent);

public:
    enum class CargoKind : int32_t { Buckets, Tools };

    bool Accepting = true; // new items; what is already there stays. On the server

    CargoKind Accepts() const { return accepts; }
    size_t SlotCount() const { return slots.size(); }
    int OccupiedCount() const;
    uint32_t ItemAt(size_t slot) const { return _slotItems[slot]; } // its net id; 0 if the slot is free
    bool IsKind(const HeldItem& item) const;
    bool CanSeatNow(const HeldItem& item) const;

    bool ServerStow(HeldItem& item, size_t slot); // false if it can't go there
    void ServerReleaseSlot(size_t slot, bool restorePhysics);
    void ServerTransferCargoTo(CartCargoBed& target); // slot by slot
    void ServerSnapCargoAfterTeleport();

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;
    void OnServerStart() override;
    void OnServerStop() override { CleanUp(true); }
    void OnClientStop() override { CleanUp(false); }
    void LateUpdate() override;

private:
    struct Slot {
        Ref<HeldItem> item;
        uint32_t id = 0; // on clients: the item whose arrival has been seen
        ItemPose from;   // where the item was when it was taken in
        float blend = 1; // of its way to the slot
        Ref<BoxCollider> proxy;
    };

    void AddPending(Collider& other);
    void RemovePending(const Collider& other);
    void StowPending();
    bool IsEligible(const HeldItem& item) const;
    bool IsInside(const HeldItem& item) const;
    int NearestFreeSlot(Vector3 position) const;
    void ServerTick();
    void Release(size_t slot, bool restorePhysics, bool writesList);
    void CleanUp(bool writesList);

    void ClientTick();
    void Attach(Slot& slot, HeldItem& item);
    ItemPose SlotPose(size_t slot, const HeldItem& item) const;
    void HoldItem(size_t slot, const ItemPose& target);
    void BuildProxies();
    void ShowProxy(Slot& slot, bool solid) const;
    bool IsObstructed(const Slot& slot) const;

    // Set in content
    Ref<CollisionEventForwarder> bedTrigger;
    std::vector<Ref<GameObject>> slots;
    CargoKind accepts = CargoKind::Buckets;
    float attachDuration = 0.35f;
    Ease attachEase = Ease::InOutQuad;
    float attachArcHeight = 0.3f, attachArcFullTravel = 1; // shorter flights have a lower arc
    float releaseDistance = 1.5f;
    bool solidToPlayers = true;
    Vector3 slotSize{0.3f, 0.35f, 0.3f}, slotCenter; // the box that players can't walk through

    SyncList<uint32_t> _slotItems{this};

    std::vector<Slot> _slots;
    OrderedMap<uint32_t, Ref<HeldItem>> _pending; // inside the bed, on the server
    Ref<Collider> _bedCollider;
    Ref<Rigidbody> _cartBody;
};
ENUM(CartCargoBed::CargoKind);
