#include "game/player/items/NetworkItemSync.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "game/notices/Tips.h"
#include "game/player/items/ClientHands.h"
#include "game/player/items/PickupDiag.h"
#include "game/player/items/SatchelItem.h"

COMPONENT_CLASS(NetworkItemSync) {
    FIELDS(itemHolder);
    COMMAND(CmdPickUp);
    COMMAND(CmdDrop);
    COMMAND(CmdSelectSlot);
    COMMAND(CmdSwapStationSlot);
    COMMAND(CmdWearSatchel);
    COMMAND(CmdReach);
    RPC(RpcReach, ExcludeOwner);
    RPC(RpcPickUp, ExcludeOwner);
    RPC(RpcDrop, ExcludeOwner);
    RPC(RpcSetSlots);
    RPC(RpcGiveItem);
    RPC(RpcForceDropHeldItem);
    TARGET(TargetSetSlots);
}

static HeldItem* ItemOf(NetworkIdentity* identity) {
    return identity ? identity->gameObject.Get<HeldItem>() : nullptr;
}
HeldItem* NetworkItemSync::ServerItem(uint32_t netId) { return ItemOf(NetworkServer::Find(netId)); }
HeldItem* NetworkItemSync::ClientItem(uint32_t netId) { return ItemOf(NetworkClient::Find(netId)); }
bool NetworkItemSync::IsSpawnedHere(const HeldItem& item) { return ClientItem(item.NetId()) == &item; }

// The owner's requests

void NetworkItemSync::RequestPickUp(HeldItem& item, int slotBefore) {
    if (!IsOwner()) return;
    _wanted = item;
    _slotBefore = slotBefore;
    Send<&NetworkItemSync::CmdPickUp>(item.NetId(), ++_slotRequest);
}

void NetworkItemSync::RequestDrop(HeldItem& item, Vector3 velocity) {
    if (!IsOwner()) return;
    if (_wanted == &item) _wanted = nullptr; // they had it, and let go of it
    Send<&NetworkItemSync::CmdDrop>(item.NetId(), velocity, ++_slotRequest);
}

void NetworkItemSync::RequestSelectSlot(int slot, int fromSlot, uint32_t handNetId, uint32_t slotNetId) {
    if (IsOwner())
        Send<&NetworkItemSync::CmdSelectSlot>(uint8_t(slot), uint8_t(fromSlot), handNetId, slotNetId,
                                              ++_slotRequest);
}

void NetworkItemSync::RequestSwapStationSlot(uint32_t handNetId, uint32_t stationNetId) {
    if (IsOwner()) Send<&NetworkItemSync::CmdSwapStationSlot>(handNetId, stationNetId, ++_slotRequest);
}

void NetworkItemSync::RequestWearSatchel(HeldItem& satchel) {
    if (IsOwner()) Send<&NetworkItemSync::CmdWearSatchel>(satchel.NetId());
}

void NetworkItemSync::CmdWearSatchel(uint32_t satchelNetId) {
    auto* satchel = dynamic_cast<SatchelItem*>(ServerItem(satchelNetId));
    if (satchel && ClientHands::Reach(*Owner(), satchel->transform.Position())) satchel->ServerWear(*this);
}

// Things that players use are identified by their index among all of the same kind in their networked object.

static std::vector<Interactable*> InteractablesOf(const NetworkIdentity* identity) {
    return identity ? identity->gameObject.GetAllInChildren<Interactable>(true)
                    : std::vector<Interactable*>();
}

void NetworkItemSync::ShowReach(const Interactable& used) {
    const auto* identity = used.gameObject.GetInParents<NetworkIdentity>();
    if (!IsOwner() || !identity || !used.HandTarget()) return;
    auto all = InteractablesOf(identity);
    auto place = std::ranges::find(all, &used) - all.begin();
    Send<&NetworkItemSync::CmdReach>(identity->NetId(), uint8_t(place));
}

void NetworkItemSync::CmdReach(uint32_t netId, uint8_t place) {
    Send<&NetworkItemSync::RpcReach>(netId, place);
}

void NetworkItemSync::RpcReach(uint32_t netId, uint8_t place) {
    auto all = InteractablesOf(NetworkClient::Find(netId));
    if (place < all.size()) itemHolder->PlayInteractionHand(*all[place]);
}

// The server's checks

const char* NetworkItemSync::RefusalFor(uint32_t itemNetId) const {
    const HeldItem* item = ServerItem(itemNetId);
    if (!item) return "it is gone";
    if (item->holder && item->holder != itemHolder) return "somebody else has it";
    if (item->IsBroken()) return "it is broken";
    if (item->PickupLocked && item->holder != itemHolder) return "it is locked";
    if (!item->holder && !ClientHands::Reach(*Owner(), item->transform.Position()))
        return "it is too far away";
    uint32_t inHands = ServerSlot(syncedHeldItemNetId);
    return inHands != 0 && inHands != itemNetId ? "the hands are full" : nullptr;
}

void NetworkItemSync::CmdPickUp(uint32_t itemNetId, uint8_t request) {
    if (const char* reason = RefusalFor(itemNetId)) {
        LogInfo("[Items] player {} can't pick up {}: {}", NetId(), itemNetId, reason);
        HeldItem* item = ServerItem(itemNetId);
        if (!item)
            PickupDiag::HostRefusedMissing(itemNetId);
        else if (item->IsBroken() || item->PickupLocked || PickupDiag::IsStale(*item))
            PickupDiag::HostRefused(*item, item->IsBroken() ? "broken on the host" : "locked on the host");
        ServerAnswerOwner(request);
        if (item && !item->holder && Owner()) item->ServerPutBack(*Owner());
        return;
    }
    HeldItem& item = *ServerItem(itemNetId);
    if (!item.holder) item.PickUp(*itemHolder);
    ServerTakeOver(item);
    for (int slot = 0; slot < PlayerItemHolder::SlotCount; ++slot)
        if (GetSlot(slot) == itemNetId) SetSlot(slot, 0);
    syncedHeldItemNetId = itemNetId;
    Send<&NetworkItemSync::RpcPickUp>(itemNetId);
    ServerAnswerOwner(request);
}

void NetworkItemSync::CmdDrop(uint32_t itemNetId, Vector3 velocity, uint8_t request) {
    HeldItem* item = ServerItem(itemNetId);
    if (itemNetId != syncedHeldItemNetId) {
        if (ServerSlot(itemNetId) != 0) ServerTakeItem(item); // out of a pocket
        return ServerAnswerOwner(request);
    }
    syncedHeldItemNetId = 0;
    if (item && item->holder == itemHolder) { // the host's own player has dropped it already
        if (itemHolder->CurrentItem() == item) itemHolder->DropLocal(velocity);
        if (item->holder == itemHolder) item->Drop(velocity);
    }
    if (item) {
        Send<&NetworkItemSync::RpcDrop>(itemNetId, velocity, item->transform.Position(),
                                        item->transform.Rotation());
        if (item->Owner() == Owner()) item->ServerBeginReclaim();
    }
    ServerAnswerOwner(request);
}

void NetworkItemSync::CmdSelectSlot(uint8_t slot, uint8_t fromSlot, uint32_t handNetId, uint32_t slotNetId,
                                    uint8_t request) {
    const HeldItem* hand = ServerItem(handNetId);
    bool isTrue = slot < syncedSlotCount && slot != fromSlot && fromSlot == syncedSelectedSlot &&
                  handNetId == ServerSlot(syncedHeldItemNetId) && slotNetId == ServerSlot(GetSlot(slot));
    if (isTrue && (!hand || hand->CanPocket())) {
        if (!IsOwner()) {
            PlayerItemHolder::Slots slots = ServerSlotItems();
            slots[fromSlot] = ServerItem(handNetId);
            slots[slot] = nullptr;
            ServerApply(slotNetId, slots, slot, false);
        }
        SetSlot(fromSlot, handNetId);
        SetSlot(slot, 0);
        syncedSelectedSlot = slot;
        syncedHeldItemNetId = slotNetId;
        ServerBroadcastSlots(false);
    }
    ServerAnswerOwner(request);
}

void NetworkItemSync::CmdSwapStationSlot(uint32_t handNetId, uint32_t stationNetId, uint8_t request) {
    constexpr int station = PlayerItemHolder::StationSlot;
    const HeldItem* hand = ServerItem(handNetId);
    bool isTrue =
        handNetId == ServerSlot(syncedHeldItemNetId) && stationNetId == ServerSlot(GetSlot(station));
    if (isTrue && (!hand || hand->CanPocket())) {
        if (!IsOwner()) {
            PlayerItemHolder::Slots slots = ServerSlotItems();
            slots[station] = ServerItem(handNetId);
            ServerApply(stationNetId, slots, syncedSelectedSlot, false);
        }
        SetSlot(station, handNetId);
        syncedHeldItemNetId = stationNetId;
        ServerBroadcastSlots(false);
    }
    ServerAnswerOwner(request);
}

void NetworkItemSync::ServerBroadcastSlots(bool serverInitiated) {
    std::vector<uint32_t> slots;
    for (const auto* slot : _slots) slots.push_back(*slot);
    Send<&NetworkItemSync::RpcSetSlots>(syncedHeldItemNetId, std::move(slots), syncedSelectedSlot,
                                        serverInitiated);
}

// Each request is answered with the current state. The owner follows the answer to its last request, whatever
// happened to earlier ones.
void NetworkItemSync::ServerAnswerOwner(uint8_t request) {
    std::vector<uint32_t> slots;
    for (const auto* slot : _slots) slots.push_back(ServerSlot(*slot));
    if (Owner())
        Send<&NetworkItemSync::TargetSetSlots>(*Owner(), request, ServerSlot(syncedHeldItemNetId),
                                               std::move(slots), syncedSelectedSlot);
}

// On clients

void NetworkItemSync::ApplyPickUp(uint32_t itemNetId) {
    if (HeldItem* item = ClientItem(itemNetId)) itemHolder->PickUp(*item);
}

void NetworkItemSync::ApplyClientSlots(uint32_t handNetId, std::span<const uint32_t> ids, int selected,
                                       bool takeMissing) {
    PlayerItemHolder::Slots slots;
    for (size_t i = 0; i < slots.size() && i < ids.size(); ++i) slots[i] = ClientItem(ids[i]);
    itemHolder->ApplySlotsLocal(ClientItem(handNetId), slots, selected, takeMissing);
}

void NetworkItemSync::RpcPickUp(uint32_t itemNetId) { ApplyPickUp(itemNetId); }

void NetworkItemSync::RpcDrop(uint32_t itemNetId, Vector3 velocity, Vector3 position, Quaternion rotation) {
    HeldItem* item = ClientItem(itemNetId);
    if (!item || IsServer() || itemHolder->CurrentItem() != item) return;
    item->transform.SetPose(position, rotation);
    itemHolder->DropLocal(velocity);
}

void NetworkItemSync::RpcSetSlots(uint32_t handNetId, std::vector<uint32_t> slots, uint8_t selected,
                                  bool serverInitiated) {
    _slotsUnresolved = false;
    if (!IsServer() && (!IsOwner() || serverInitiated))
        ApplyClientSlots(handNetId, slots, selected, serverInitiated);
}

void NetworkItemSync::TargetSetSlots(Connection&, uint8_t request, uint32_t handNetId,
                                     std::vector<uint32_t> slots, uint8_t selected) {
    if (request != _slotRequest || IsServer()) return;
    ApplyClientSlots(handNetId, slots, selected, true);
    Ref<HeldItem> wanted = std::exchange(_wanted, nullptr);
    if (!wanted || wanted->holder == itemHolder) return;
    PickupDiag::ClientRejected(*wanted);
    if (wanted->holder) Tips::Explain("Tip_TakenFaster");
    if (!itemHolder->IsHoldingItem()) itemHolder->RequestSelectSlot(_slotBefore);
}

void NetworkItemSync::RpcForceDropHeldItem(uint32_t itemNetId) {
    if (HeldItem* item = ClientItem(itemNetId)) itemHolder->ReleaseItemLocal(*item);
}

void NetworkItemSync::OnHeldItemChanged(uint32_t, uint32_t now) {
    HeldItem* item = now != 0 && !IsOwner() && !IsServer() ? ClientItem(now) : nullptr;
    if (!item) return;
    if (itemHolder->PocketSlotOf(item) < 0) return ApplyPickUp(now);
    std::vector<uint32_t> slots;
    for (const auto* slot : _slots) slots.push_back(*slot);
    ApplyClientSlots(now, slots, syncedSelectedSlot, false);
}

// Joiners are told about a player before some of what that player is carrying.

void NetworkItemSync::OnClientStart() { TryResolveSlots(); }

void NetworkItemSync::Update() {
    if (_slotsUnresolved) TryResolveSlots();
    if (!IsServer()) return;
    ServerKeepSlots();
    ServerNotePlace();
}

void NetworkItemSync::TryResolveSlots() {
    _slotsUnresolved = false;
    if (IsServer()) return;
    std::vector<uint32_t> ids;
    for (const auto* slot : _slots) ids.push_back(*slot);
    auto isMissing = [](uint32_t id) { return id != 0 && !ClientItem(id); };
    _slotsUnresolved = isMissing(syncedHeldItemNetId) || std::any_of(ids.begin(), ids.end(), isMissing);
    if (!_slotsUnresolved) ApplyClientSlots(syncedHeldItemNetId, ids, syncedSelectedSlot, true);
}
