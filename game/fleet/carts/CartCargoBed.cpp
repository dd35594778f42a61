/*
 * On the server, collects what enters the bed's trigger, seats it in free slots and lets it go
 * again. Trigger events fill _pending; ServerTick first stows from it, then goes through the slots
 * and holds, releases or drops each item. _slotItems is the synced list of net ids that clients
 * follow, while _slots is this peer's own record of the items it holds, and both use the index of
 * slots. On the server, taking in goes through ServerStow and letting go through Release, which
 * keeps list, claims, colliders and proxy in step.
 */
#include "game/fleet/carts/CartCargoBed.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/net/NetworkTransform.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "game/facility/CollisionEventForwarder.h"
#include "game/fleet/carts/CargoColliders.h"
#include "game/pickups/RobotCargo.h"
#include "game/tools/Bucket.h"

#include <algorithm>

DESCRIBE_ENUM(CartCargoBed::CargoKind, Buckets, Tools)
COMPONENT_CLASS(CartCargoBed) {
    FIELDS(bedTrigger, slots, accepts, attachDuration, attachEase, attachArcHeight, attachArcFullTravel,
           releaseDistance, solidToPlayers, slotSize, slotCenter);
}

void CartCargoBed::Awake() {
    if (bedTrigger)
        _bedCollider = bedTrigger->gameObject.Get<Collider>();
    else
        LogError("CartCargoBed '{}': bedTrigger not assigned", gameObject.name);
    if (bedTrigger && !_bedCollider)
        LogError("CartCargoBed '{}': bedTrigger '{}' has no Collider", gameObject.name,
                 bedTrigger->gameObject.name);
    if (slots.empty()) LogError("CartCargoBed '{}': no slots assigned", gameObject.name);
    // An empty entry stays in the list as a gap, so that slot numbers keep matching the content.
    // Code that uses a slot's place has to test for it first.
    for (size_t i = 0; i < slots.size(); ++i)
        if (!slots[i]) LogError("CartCargoBed '{}': slot {} is empty", gameObject.name, i);
    // HoldItem takes the eased value as the share of the way flown. An ease that doesn't end at 1
    // would leave the item elsewhere on its last step, and it would then jump to the slot.
    if (attachEase == Ease::Punch) {
        LogWarning("CartCargoBed '{}': a punch doesn't lead from 0 to 1, using linear", gameObject.name);
        attachEase = Ease::Linear;
    }
    _cartBody = gameObject.GetInParents<Rigidbody>(true);
    if (!_cartBody) LogError("CartCargoBed '{}': no Rigidbody above it", gameObject.name);
    // Must come before BuildProxies, which stores each box in _slots.
    _slots.resize(slots.size());
    if (solidToPlayers) BuildProxies();
}

void CartCargoBed::OnEnable() {
    if (!bedTrigger) return;
    bedTrigger->OnTriggerEnterEvent.Add(this, [this](Collider& other) { AddPending(other); });
    // Stay events matter as much as enter events. StowPending drops an item whose solid parts
    // aren't in the bed yet, and RemovePending drops one when just one of its colliders leaves;
    // the next stay event puts it back.
    bedTrigger->OnTriggerStayEvent.Add(this, [this](Collider& other) { AddPending(other); });
    bedTrigger->OnTriggerExitEvent.Add(this, [this](Collider& other) { RemovePending(other); });
}

void CartCargoBed::OnDisable() {
    if (bedTrigger) {
        bedTrigger->OnTriggerEnterEvent.Remove(this);
        bedTrigger->OnTriggerStayEvent.Remove(this);
        bedTrigger->OnTriggerExitEvent.Remove(this);
    }
    CleanUp(IsServer());
}

void CartCargoBed::OnServerStart() {
    // One entry per slot, so three slots give 0, 0, 0. ServerTick and NearestFreeSlot index this
    // list without checking its size.
    _slotItems.Clear();
    for (size_t i = 0; i < slots.size(); ++i) _slotItems.Add(0);
}

int CartCargoBed::OccupiedCount() const {
    return int(std::count_if(_slotItems.begin(), _slotItems.end(), [](uint32_t id) { return id != 0; }));
}

// What the bed accepts

bool CartCargoBed::IsKind(const HeldItem& item) const {
    bool isBucket = dynamic_cast<const Bucket*>(&item);
    // A bucket never goes into a bed for tools, even if it has a rack point.
    return accepts == CargoKind::Buckets ? isBucket : !isBucket && item.HasRackPoint();
}

// Asked again on every ServerTick, so a seated tool is let go once its rack no longer allows it.
// Buckets are only asked for their kind.
bool CartCargoBed::CanSeatNow(const HeldItem& item) const {
    return IsKind(item) && (accepts == CargoKind::Buckets || item.RackAllowedNow());
}

static bool IsClaimedByAnotherBed(const HeldItem& item, const CartCargoBed& bed) {
    // The cast gives null for a claimant that isn't a bed. Such a claim doesn't keep the item out;
    // ServerStow claims over it.
    auto* claimant = dynamic_cast<const CartCargoBed*>(RobotCargo::ClaimantOf(item));
    return claimant && claimant != &bed;
}

bool CartCargoBed::IsEligible(const HeldItem& item) const {
    // A stowed item isn't taken out of _pending, so this first test keeps it from being given a
    // second slot.
    return std::find(_slotItems.begin(), _slotItems.end(), item.NetId()) == _slotItems.end() &&
           CanSeatNow(item) && item.IsFree() && !RobotCargo::IsCarried(item) &&
           !IsClaimedByAnotherBed(item, *this);
}

bool CartCargoBed::IsInside(const HeldItem& item) const {
    // Without a collider to measure against, being in _pending is enough. Otherwise at least one
    // enabled, solid part must really overlap the bed; an item's own trigger colliders don't
    // count.
    if (!_bedCollider) return true;
    std::vector<Collider*> parts = item.gameObject.GetAllInChildren<Collider>();
    return std::any_of(parts.begin(), parts.end(), [&](const Collider* part) {
        Vector3 way;
        float distance;
        return part->IsEnabled() && !part->IsTrigger() &&
               Physics::ComputePenetration(*part, part->transform.Position(), part->transform.Rotation(),
                                           *_bedCollider, _bedCollider->transform.Position(),
                                           _bedCollider->transform.Rotation(), way, distance);
    });
}

// Taking in

void CartCargoBed::AddPending(Collider& other) {
    if (!IsServer()) return;
    auto* item = other.gameObject.GetInParents<HeldItem>();
    // Net id 0 marks a free slot in _slotItems, so an item without an id can't be seated.
    if (item && item->NetId() != 0 && IsKind(*item)) _pending.Add(item->NetId(), item);
}

void CartCargoBed::RemovePending(const Collider& other) {
    if (auto* item = other.gameObject.GetInParents<HeldItem>()) _pending.Erase(item->NetId());
}

// Gives -1 if no slot is free. With slots at 0.9, 0.2 (taken) and 0.5 it gives 2, and of two
// equally near ones the lower index wins.
int CartCargoBed::NearestFreeSlot(Vector3 position) const {
    int nearest = -1;
    float least = 0;
    for (size_t i = 0; i < slots.size(); ++i) {
        if (!slots[i] || _slotItems[i] != 0) continue;
        float distance = Distance(slots[i]->transform.Position(), position);
        if (nearest < 0 || distance < least) nearest = int(i), least = distance;
    }
    return nearest;
}

void CartCargoBed::StowPending() {
    // _pending goes on filling meanwhile, so what lies in the bed is stowed once Accepting is true
    // again.
    if (!Accepting) return;
    for (auto& [id, item] : _pending) {
        if (!item) {
            _pending.Erase(id);
        } else if (IsEligible(*item)) {
            // Only eligible items get this far. One that a player still holds over the bed stays
            // pending, and is seated on the first tick after it is free.
            if (!IsInside(*item)) {
                _pending.Erase(id);
                continue;
            }
            int slot = NearestFreeSlot(item->transform.Position());
            // The bed is full; the others stay pending until a slot is free.
            if (slot < 0) return;
            ServerStow(*item, size_t(slot));
        }
    }
}

// A robot that was on its way to the item finds it gone.
bool CartCargoBed::ServerStow(HeldItem& item, size_t slot) {
    SERVER_ONLY(false);
    // ServerTransferCargoTo comes here without IsEligible, so the conditions are tested again.
    // _slotItems is empty until OnServerStart, and a bed that hasn't started refuses everything.
    // All tests precede the first change, so a refused item is left as it was.
    if (slot >= slots.size() || slot >= _slotItems.Size() || !slots[slot] || _slotItems[slot] != 0 ||
        !CanSeatNow(item) || RobotCargo::IsCarried(item) || IsClaimedByAnotherBed(item, *this))
        return false;
    item.ServerReclaimNow();
    item.ServerGiveToHost();
    RobotCargo::ClearAbandoned(item);
    RobotCargo::ForceClaim(item, *this);
    RobotCargo::SetCarried(item, *this);
    Attach(_slots[slot], item);
    // This is what clients react to: ClientTick sees the new id and attaches the item there.
    _slotItems.Set(slot, item.NetId());
    return true;
}

// Letting go

void CartCargoBed::ServerReleaseSlot(size_t slot, bool restorePhysics) {
    SERVER_ONLY();
    Release(slot, restorePhysics, true);
}

// The slot is emptied even if its item was destroyed, so that neither the id nor the solid box
// stays behind. restorePhysics is false when somebody else now has the item, and writesList is
// false on clients, where the list belongs to the server.
void CartCargoBed::Release(size_t slot, bool restorePhysics, bool writesList) {
    if (slot >= _slots.size()) return;
    Ref<HeldItem> item = std::exchange(_slots[slot].item, nullptr);
    if (writesList && slot < _slotItems.Size()) _slotItems.Set(slot, 0);
    // The box goes before the body is set free, or the item would be loose inside something solid.
    ShowProxy(_slots[slot], false);
    if (!item) return;
    CargoColliders::SetSolid(*item, true);
    RobotCargo::ClearCarried(*item, *this);
    RobotCargo::Release(*item, *this);
    auto* body = restorePhysics ? item->gameObject.Get<Rigidbody>() : nullptr;
    if (!body) return;
    body->SetKinematic(false);
    body->SetVelocity({});
    body->SetAngularVelocity({});
}

void CartCargoBed::ServerTransferCargoTo(CartCargoBed& target) {
    SERVER_ONLY();
    for (size_t i = 0; i < _slots.size(); ++i) {
        Ref<HeldItem> item = _slots[i].item;
        if (!item) continue;
        // Has to precede ServerStow: while this bed carries and claims the item, the target would
        // refuse it. Physics stays off, as the target holds the item next.
        Release(i, false, true);
        _pending.Erase(item->NetId());
        // Same index in both beds: slot 2 goes to slot 2, and a target with only two slots refuses
        // it.
        if (target.ServerStow(*item, i)) continue;
        LogWarning("CartCargoBed '{}': couldn't move bucket in slot {} to '{}'", gameObject.name, i,
                   target.gameObject.name);
        // Release left the body kinematic, so without this a refused item would hang in the air.
        if (auto* body = item->gameObject.Get<Rigidbody>()) body->SetKinematic(false);
    }
}

// To be called after the cart has jumped. Otherwise seated items would be farther than
// releaseDistance from their slots at the next ServerTick and be dropped. A blend of 1 ends any
// flight, so HoldItem puts the item right at its slot.
void CartCargoBed::ServerSnapCargoAfterTeleport() {
    SERVER_ONLY();
    for (size_t i = 0; i < _slots.size(); ++i) {
        if (!_slots[i].item || !slots[i]) continue;
        _slots[i].blend = 1;
        ItemPose pose = SlotPose(i, *_slots[i].item);
        if (auto* mover = _slots[i].item->gameObject.Get<NetworkTransform>())
            mover->Teleport(pose.position, pose.rotation);
        HoldItem(i, pose);
    }
}

void CartCargoBed::ServerTick() {
    // Comes first, so that a newly stowed item makes the first step of its flight in this same
    // tick.
    StowPending();
    for (size_t i = 0; i < _slots.size(); ++i) {
        const HeldItem* item = _slots[i].item.Get();
        if (!item) {
            if (_slotItems[i] != 0) Release(i, false, true); // it was destroyed
        } else if (!item->IsFree()) {
            // Somebody took it, so its physics is left to them.
            Release(i, false, true);
        } else if (!slots[i] || !CanSeatNow(*item)) {
            Release(i, true, true);
        } else {
            ItemPose target = SlotPose(i, *item);
            // Measured before the item is moved back, and only once it has arrived, since a flight
            // may start farther away. With a distance of 1.5, an item 1.4 off is pulled back and
            // one 1.6 off is let go.
            if (_slots[i].blend >= 1 &&
                Distance(item->transform.Position(), target.position) > releaseDistance)
                Release(i, true, true);
            else
                HoldItem(i, target);
        }
    }
}
