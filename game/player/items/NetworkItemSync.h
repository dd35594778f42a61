// The server's record of what a player is holding and carrying. The player's PlayerItemHolder shows each action at
// once and requests it here; the server checks it against its own slots, applies it, and answers with the current
// state.
//
//     NetworkItemSync.cpp          requests, and what clients do with the answers
//     NetworkItemSync_Server.cpp   give, take, put into pockets, for all other code on the server
//     NetworkItemSync_Restore.cpp  items that wait for their owner after a world was loaded
//
// Slots contain network ids, or 0. The selected slot's own entry is empty, as its item is the held one.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/net/Sync.h"
#include "game/player/items/HotbarSlots.h"
#include "game/player/items/PlayerItemHolder.h"

#include <algorithm>
#include <array>
#include <span>

class NetworkItemSync : public NetworkComponent {
    COMPONENT(NetworkItemSync, NetworkComponent);

public:
    Ref<PlayerItemHolder> itemHolder;

    int UnlockedSlots() const { // a host that says anything else is lying
        return std::clamp<int>(syncedSlotCount, HotbarSlots::Default, HotbarSlots::Most);
    }
    int ServerSelectedSlot() const { return syncedSelectedSlot; }
    static bool IsSpawnedHere(const HeldItem& item);

    // Called by the owner, whose own hands have done it already
    void RequestPickUp(HeldItem& item, int slotBefore = -1); // slotBefore is selected again if it is refused
    void RequestDrop(HeldItem& item, Vector3 velocity);
    void RequestSelectSlot(int slot, int fromSlot, uint32_t handNetId, uint32_t slotNetId);
    void RequestSwapStationSlot(uint32_t handNetId, uint32_t stationNetId);
    void RequestWearSatchel(HeldItem& satchel);
    void ShowReach(const Interactable& used); // so that the others see the hand

    // On the server
    void ServerGiveItem(HeldItem* item); // requires empty hands
    void
    ServerTakeItem(HeldItem* item); // out of hands or pockets, into the world; from the hands it just falls
    void ServerClearHeldItem();
    bool ServerPutInPocket(HeldItem* item, int preferredSlot = -1);
    bool ServerPutInHands(HeldItem* item, int slot = -1);
    bool ServerAddSlot();
    void ServerEmptyPockets();
    void ServerReleaseAll(); // when the player leaves
    HeldItem* ServerPocketItem(int slot) const;
    HeldItem* ServerHeldItem() const; // in the hands, or put away at a station
    HeldItem* ServerStationItemNotHeld() const;
    uint64_t SteamId() const;
    Vector3 OwnerFeet() const;
    float ServerCameLately() const; // how far the owner has moved in the last two seconds, in metres
    static std::span<const Ref<NetworkItemSync>> ServerSyncs();
    static void ServerReleaseAll(Connection& leaver); // everything that a player had

    // Items in a loaded world wait until their owner joins, or somebody else takes them.
    struct PendingSlot {
        Ref<HeldItem> item;
        int slot = -1; // -1: put away at a station
        bool held = false;
        uint64_t steamId = 0;
    };
    static void ServerRestorePocket(uint64_t steamId, HeldItem* item, int slot, bool held);
    static std::span<const PendingSlot> ServerPendingPockets();
    // Things that players had when they left, and that have been free since.
    static void ServerNoteLeftBehind(uint64_t leaver, HeldItem& item);
    static uint64_t ServerLeaverOf(const HeldItem& item); // 0: nobody
    static void ServerEmptyAllPockets();
    static void ServerClearPendingPockets(); // players are no longer led to what they left behind either

protected:
    void OnServerStart() override;
    void OnServerStop() override;
    void OnClientStart() override;
    void Update() override;

private:
    using Ids = std::array<uint32_t, PlayerItemHolder::SlotCount>;

    void CmdPickUp(uint32_t itemNetId, uint8_t request);
    void CmdDrop(uint32_t itemNetId, Vector3 velocity, uint8_t request);
    void CmdSelectSlot(uint8_t slot, uint8_t fromSlot, uint32_t handNetId, uint32_t slotNetId,
                       uint8_t request);
    void CmdSwapStationSlot(uint32_t handNetId, uint32_t stationNetId, uint8_t request);
    void CmdWearSatchel(uint32_t satchelNetId);
    void CmdReach(uint32_t netId, uint8_t place);
    void RpcReach(uint32_t netId, uint8_t place);
    void RpcPickUp(uint32_t itemNetId);
    void RpcDrop(uint32_t itemNetId, Vector3 velocity, Vector3 position, Quaternion rotation);
    void RpcSetSlots(uint32_t handNetId, std::vector<uint32_t> slots, uint8_t selected, bool serverInitiated);
    void RpcGiveItem(uint32_t itemNetId) { ApplyPickUp(itemNetId); }
    void RpcForceDropHeldItem(uint32_t itemNetId);
    void TargetSetSlots(Connection&, uint8_t request, uint32_t handNetId, std::vector<uint32_t> slots,
                        uint8_t selected);
    void OnHeldItemChanged(uint32_t before, uint32_t now);

    static HeldItem* ServerItem(uint32_t netId);
    static HeldItem* ClientItem(uint32_t netId);
    const char* RefusalFor(uint32_t itemNetId) const; // null if it can be picked up
    uint32_t ServerSlot(uint32_t netId) const;        // the id if this player has that item, otherwise 0
    uint32_t GetSlot(int slot) const { return *_slots[size_t(slot)]; }
    void SetSlot(int slot, uint32_t netId) { *_slots[size_t(slot)] = netId; }
    int ServerPocketSlotOf(const HeldItem& item) const;
    int ServerFreeSlot(int preferred) const;
    void ServerTakeOver(HeldItem& item);
    void ServerFitToSlotCount();
    void ServerKeepSlots();
    void ServerNotePlace();
    void TryClaimRestoredPockets();
    void ServerNoteLeftBehind();
    void ServerLeadBack();
    void ServerSelectSlotBeside(std::span<const PendingSlot> items);
    void ServerSelectEmptySlot(int slot);
    PlayerItemHolder::Slots ServerSlotItems() const;
    void ServerApply(uint32_t handNetId, const PlayerItemHolder::Slots& slots, int selected,
                     bool takeMissing);
    void ServerBroadcastSlots(bool serverInitiated);
    void ServerAnswerOwner(uint8_t request);
    void ApplyPickUp(uint32_t itemNetId);
    void ApplyClientSlots(uint32_t handNetId, std::span<const uint32_t> slots, int selected,
                          bool takeMissing);
    void TryResolveSlots();

    Sync<uint32_t> syncedSlot0{this}, syncedSlot1{this}, syncedSlot2{this}, syncedSlot3{this},
        syncedSlot4{this};
    Sync<uint8_t> syncedSelectedSlot{this}, syncedSlotCount{this, 2};
    Sync<uint32_t> syncedHeldItemNetId{this, &NetworkItemSync::OnHeldItemChanged};
    const std::array<Sync<uint32_t>*, 5> _slots{&syncedSlot0, &syncedSlot1, &syncedSlot2, &syncedSlot3,
                                                &syncedSlot4};

    std::array<Vector3, 8> _places; // on the server: where the owner was recently
    size_t _nextPlace = 0;
    double _placeNotedAt = 0;
    std::vector<Ref<HeldItem>> _ledTo; // on the server: what its owner left behind and hasn't fetched yet
    uint8_t _slotRequest = 0;          // counts the owner's requests, as only the last answer matters
    Ref<HeldItem> _wanted;             // by the owner, until the server has answered
    int _slotBefore = -1;
    bool _slotsUnresolved = false;
};
