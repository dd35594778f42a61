// What the machines that buy things share. Whoever is signed in at the badge reader when an item is taken gets the
// money; without anybody signed in, nothing is taken. Items are taken one at a time, but several can be inside.
//
// The server decides. The display shows who is selling, and what the current batch has earned so far.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Routine.h"
#include "game/player/items/HeldItem.h"

class BadgeReader;
class CollisionEventForwarder;
class Collider;
class MachineIndicator;
class UiText;
class WaypointTarget;

class PayingMachine : public NetworkComponent {
    COMPONENT(PayingMachine, NetworkComponent);

public:
    bool IsInside(uint32_t itemNetId) const { return _processingItems.Contains(itemNetId); }
    bool IsIdle() const { return _processingItems.Empty(); }

protected:
    struct Seller {
        uint64_t steamId = 0; // 0: nobody is paid
        std::string name;
    };

    virtual bool ServerAccepts(HeldItem& item) = 0; // a free one
    virtual Routine ServerProcess(Ref<HeldItem> item, uint32_t itemNetId, Seller seller) = 0;
    virtual bool WorksWithoutBadge() const { return false; }
    virtual void OnCardStateChanged() {} // on every peer

    bool CardIn() const { return _cardIn; }
    Seller SignedInSeller() const;
    void ServerAddToBatch(int payout);     // and tells the seller
    void ServerForget(uint32_t itemNetId); // it has come out, or is gone
    void MarkWaypointDone();
    static void Hold(HeldItem& item);  // from now on, code moves it,
    static void LetGo(HeldItem& item); // until it is let go

    void OnEnable() override;
    void OnDisable() override;
    void OnServerReload() override;
    void OnClientStart() override;

    // Set by the template.
    Ref<BadgeReader> badgeReader;
    Ref<CollisionEventForwarder> detectionTrigger;
    Ref<WaypointTarget> waypoint;
    Ref<GameObject> enterStart, enterEnd;
    float placementTweenDuration = 0.5f; // from where it was to enterStart
    float conveyorInDuration = 2, acceptDelay = 0.5f;

    Sync<bool> _accepting{this}; // an item is being taken; no other can be
    SyncSet<uint32_t> _processingItems{this, &PayingMachine::UpdateDisplay};

private:
    void HandleTrigger(Collider& other);
    void HandleReader();
    void ServerTryResetPaymentDisplay();
    void UpdateDisplay();
    void OnBatchPayoutChanged();

    Ref<GameObject> displayOn, displayOff;
    Ref<UiText> paymentText, playerNameText;
    Sync<int> _batchPayout{this, &PayingMachine::OnBatchPayoutChanged};
    bool _cardIn = false;
};
