// How items are held in their slots. On a client, they ease in from where it last saw them.
#include "engine/base/Log.h"
#include "engine/net/NetworkClient.h"
#include "engine/net/NetworkIdentity.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/physics/BoxCollider.h"
#include "engine/physics/Physics.h"
#include "engine/physics/Rigidbody.h"
#include "game/fleet/carts/CargoColliders.h"
#include "game/fleet/carts/CartCargoBed.h"
#include "game/pickups/PhysicsPickup.h"
#include "game/player/items/HeldItem.h"

#include <algorithm>

void CartCargoBed::LateUpdate() {
    // A host is both server and client, and must only run the server's part, which already holds
    // the items.
    if (IsServer())
        ServerTick();
    else if (IsClient())
        ClientTick();
}

void CartCargoBed::ClientTick() {
    for (size_t i = 0; i < std::min(_slots.size(), _slotItems.Size()); ++i) {
        Slot& slot = _slots[i];
        uint32_t id = _slotItems[i];
        // The second half tries again each frame while the item isn't found here. If id 42 comes
        // before its item has spawned, slot.id is 42 with no item until Find succeeds.
        if (id != slot.id || (id != 0 && !slot.item)) {
            // Clients don't pass through Release when an id changes, so the old item has to be
            // made solid here, before the slot forgets it.
            if (slot.item) CargoColliders::SetSolid(*slot.item, true);
            slot.item = nullptr;
            slot.id = id;
            ShowProxy(slot, false);
            NetworkIdentity* identity = id != 0 ? NetworkClient::Find(id) : nullptr;
            if (auto* item = identity ? identity->gameObject.Get<HeldItem>() : nullptr) Attach(slot, *item);
        }
        // An item that a player has just taken can still be in the list for a while. It is left to
        // its holder until the server clears the id.
        if (slot.item && slots[i] && slot.item->IsFree()) HoldItem(i, SlotPose(i, *slot.item));
    }
}

// Runs on the server from ServerStow and on clients from ClientTick, so each peer starts the
// flight from where it sees the item itself. With no attachDuration the blend starts at 1 and
// there is no flight.
void CartCargoBed::Attach(Slot& slot, HeldItem& item) {
    slot.item = item;
    slot.from = {item.transform.Position(), item.transform.Rotation()};
    slot.blend = attachDuration > 0 ? 0 : 1;
    if (auto* body = item.gameObject.Get<Rigidbody>()) {
        body->SetVelocity({});
        body->SetAngularVelocity({});
        body->SetKinematic(true);
    }
    CargoColliders::SetSolid(item, false);
}

// The slot must be assigned, which callers check. The pose is worked out anew for each step, and
// so follows the cart.
ItemPose CartCargoBed::SlotPose(size_t slot, const HeldItem& item) const {
    const Transform& place = slots[slot]->transform;
    ItemPose pose{place.Position(), place.Rotation()};
    return accepts == CargoKind::Tools ? item.GetRackPose(pose) : pose;
}

void CartCargoBed::HoldItem(size_t index, const ItemPose& target) {
    Slot& slot = _slots[index];
    ItemPose pose = target;
    if (slot.blend < 1) {
        // With a duration of 0.35 and frames of 0.07 the blend grows by 0.2, so the flight takes
        // five frames. Max keeps a duration of 0 from dividing by zero.
        slot.blend = Min(1, slot.blend + Time::Delta() / Max(attachDuration, 0.0001f));
        float share = Evaluate(attachEase, slot.blend);
        // Unclamped, so an ease that overshoots may carry the item past its slot and back.
        pose = {LerpUnclamped(slot.from.position, target.position, share),
                SlerpUnclamped(slot.from.rotation, target.rotation, share)};
        float height = attachArcHeight;
        // A flight of 0.5 with a full travel of 1 and a height of 0.3 rises 0.15 at its middle.
        // With no full travel set, every flight gets the whole height.
        if (attachArcFullTravel > 0)
            height *= Clamp01(Distance(slot.from.position, target.position) / attachArcFullTravel);
        // The sine is 0 at both ends, so the arc changes neither start nor finish. Clamping keeps
        // an overshooting share from pushing the item below its path.
        if (height > 0) pose.position += transform.Up() * (Sin(Clamp01(share) * Pi) * height);
    }
    if (auto* body = slot.item->gameObject.Get<Rigidbody>()) body->SetKinematic(true);
    slot.item->transform.SetPose(pose.position, pose.rotation);
    // The box waits until the item has arrived. Asking on every step also means that a box held
    // back by loose cargo appears once that is gone.
    ShowProxy(slot, slot.blend >= 1);
}

void CartCargoBed::CleanUp(bool writesList) {
    for (size_t i = 0; i < _slots.size(); ++i) Release(i, true, writesList);
    _pending.Clear();
}

// Players can't walk through what is here, though it is no longer solid itself.

void CartCargoBed::BuildProxies() {
    int layer = Layers::Number("VehicleGhost");
    // Without proxies the bed still works, as ShowProxy does nothing for a slot that has none.
    if (layer < 0) return LogError("CartCargoBed '{}': no 'VehicleGhost' layer", gameObject.name);
    for (size_t i = 0; i < slots.size(); ++i) {
        if (!slots[i]) continue;
        GameObject& proxy =
            GameObject::Create(fmt::format("{}_CargoProxy{}", gameObject.name, i), &slots[i]->transform);
        // Off from the start, before it has a collider; only ShowProxy turns it on, after looking
        // for loose cargo.
        proxy.SetActive(false);
        proxy.SetLayer(layer);
        proxy.Add<Rigidbody>().SetKinematic(true);
        auto& box = proxy.Add<BoxCollider>();
        Vector3 scale = proxy.transform.WorldScale();
        // slotSize and slotCenter are in world units, so the slot's scale is divided out: a size
        // of 0.3 under a scale of 2 becomes 0.15.
        auto inWorld = [&](Vector3 v) { return Vector3(v.x / scale.x, v.y / scale.y, v.z / scale.z); };
        box.SetBox(inWorld(slotCenter), inWorld(slotSize));
        _slots[i].proxy = box;
    }
}

void CartCargoBed::ShowProxy(Slot& slot, bool solid) const {
    // The overlap query runs only when a hidden box is about to appear. Hiding is never refused.
    if (!slot.proxy || slot.proxy->gameObject.IsActiveSelf() == solid || (solid && IsObstructed(slot)))
        return;
    slot.proxy->gameObject.SetActive(solid);
}

// The box mustn't appear inside loose cargo, which would be flung about.
bool CartCargoBed::IsObstructed(const Slot& slot) const {
    constexpr float Slack = 0.02f;
    const Transform& place = slot.proxy->transform;
    Collider* found[32];
    // Each half extent is 0.02 smaller, 0.15 becoming 0.13, so cargo that merely touches the box
    // doesn't count. Max keeps tiny sizes from going negative.
    size_t count = Physics::OverlapBox(place.ToWorldPoint(slot.proxy->Center()),
                                       Max(slotSize * 0.5f - Vector3::One() * Slack, Vector3()),
                                       place.Rotation(), found, Layers::All, Physics::Triggers::Ignore);
    return std::any_of(found, found + count, [&](const Collider* each) {
        const Rigidbody* body = each->Body();
        // Kinematic bodies can't be flung, and that includes items seated in other slots.
        if (!body || body->IsKinematic() || body == _cartBody) return false;
        auto* item = each->gameObject.GetInParents<HeldItem>();
        return (item && item != slot.item.Get()) || each->gameObject.GetInParents<PhysicsPickup>();
    });
}
