/*
 * Takes loose and carried items within reach of the egg, pulls them against its shell while the
 * field is up, then lets them drop or throws them outward. CaptureAll fills _captured, Pull works
 * through that list on physics steps, and ReleaseAll undoes the changes and empties it. The list
 * remembers the gravity setting and the player who lost the item, so a release has to come before
 * the next capture, which clears it.
 */
#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Rigidbody.h"
#include "game/events/mishaps/MagneticFieldEvent.h"
#include "game/pickups/RobotCargo.h"
#include "game/player/Player.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/terrain/EggMeshGenerator.h"

// An item can vanish or become kinematic while the field is up. Physics doesn't move a kinematic
// body, so Pull and the throw pass over it.
bool MagneticFieldEvent::Captured::IsFree() const { return item && body && !body->IsKinematic(); }

// Capturing them

void MagneticFieldEvent::CaptureAll() {
    _captured.clear();
    if (!egg) return;
    for (HeldItem* item : GameObject::FindAll<HeldItem>(true)) {
        if (!CanCapture(*item)) continue;
        WearDown(*item); // done while it is still in the player's hands, so that they are told if it breaks
        if (item->IsBroken()) continue;
        // Read before ServerTakeFromHolder, since the item may not know its holder afterwards.
        Ref<Player> loser = item->holder ? item->holder->GetPlayer() : nullptr;
        item->ServerTakeFromHolder();
        item->ServerGiveToHost();
        item->EnableNetworkTransform(item->transform.Position(), item->transform.Rotation());
        Rigidbody& body = *item->gameObject.Get<Rigidbody>();
        body.SetKinematic(false);
        if (!item->gameObject.IsActive()) continue;
        // Stores useGravity before the next line turns it off, so that ReleaseAll can restore it.
        _captured.push_back({item, body, body.useGravity, loser});
        if (suspendGravity) body.useGravity = false;
    }
    LogInfo("[MagneticFieldEvent] Field up, took {} item(s) within {}m", _captured.size(), fieldRadius);
}

// Items that nobody has touched yet stay where players will look for them, and machines keep what they are busy with.
bool MagneticFieldEvent::CanCapture(const HeldItem& item) const {
    Vector3 point = item.transform.Position();
    bool isBusy = item.PickupLocked || RobotCargo::IsCarried(item);
    return item.NetId() != 0 && item.SavePersisted() && !item.IsUntouchedScenePlacement() && !isBusy &&
           Distance(point, egg->transform.Position()) <= fieldRadius && HeightAbove(point) > surfaceMargin &&
           item.gameObject.Get<Rigidbody>();
}

// Negative inside
float MagneticFieldEvent::HeightAbove(Vector3 point) const {
    // Compares the distance from the egg's centre with that of the shell in the same direction,
    // both in the egg's local space: a point at 3 where the shell is at 2 gives 1. The centre
    // itself has no direction, so it simply counts as inside.
    Vector3 local = egg->transform.ToLocalPoint(point);
    float distance = local.Length();
    return distance < 1e-4f ? -1 : distance - egg->GetOuterPoint(local / distance).Length();
}

// New goods reach their buyer in the condition in which they were sold.
void MagneticFieldEvent::WearDown(HeldItem& item) const {
    if (!item.HasDurability() || item.IsBroken() || !item.EverHeld()) return;
    bool breaks = toolBreakChance > 0 && Dice().Next() < toolBreakChance;
    // Wear alone leaves at least 1, so it takes the dice to break a tool. With a durabilityLoss of
    // 0.25, a durability of 8 becomes 6, and UseDurability gets the difference, 2.
    int kept = breaks ? 0 : std::max(1, RoundToInt((1 - durabilityLoss) * float(item.Durability())));
    if (kept < item.Durability()) item.UseDurability(item.Durability() - kept);
}

// Holding them

void MagneticFieldEvent::Pull(float force) {
    for (const Captured& captured : _captured) {
        if (!captured.IsFree()) continue;
        Rigidbody& body = *captured.body;
        Vector3 local = egg->transform.ToLocalPoint(body.Position());
        if (local.Length() < 1e-4f) continue;
        float height = Max(0, HeightAbove(body.Position()));
        // The curve is read at the height's share of fieldRadius, such as 0.25 for 5 out of 20.
        // Negative curve values count as 0, so that the field can't push items away.
        float strength =
            pullAcceleration * force *
            Max(0, pullFalloff.Evaluate(fieldRadius > 1e-4f ? Clamp01(height / fieldRadius) : 0));
        Vector3 inward = -egg->transform.ToWorldDirection(egg->GetSurfaceNormal(local.Normalized()));
        body.AddForce(inward * strength, ForceMode::Acceleration);

        Vector3 velocity = body.Velocity();
        // Brakes items near the shell so that they come to rest. A settleDamping of 5 with steps
        // of 0.02 seconds keeps 0.9 of the velocity per step; the Max stops strong damping from
        // reversing it.
        if (height < settleDistance && settleDamping > 0)
            velocity *= Max(0, 1 - settleDamping * Time::FixedDelta);
        if (float speed = velocity.Length(); maxPullSpeed > 0 && speed > maxPullSpeed)
            velocity *= maxPullSpeed / speed;
        body.SetVelocity(velocity);
    }
}

// Letting them go

void MagneticFieldEvent::ReleaseAll(bool thrown) {
    Random& random = Dice();
    for (const Captured& captured : _captured) {
        if (!captured.item || !captured.body) continue;
        // Comes before the check for IsFree, so that a body that has become kinematic gets its
        // gravity setting back too.
        if (suspendGravity) captured.body->useGravity = captured.hadGravity;
        if (thrown && captured.IsFree()) {
            Vector3 outward = captured.body->Position() - egg->transform.Position();
            outward = outward.SqrLength() > 1e-4f ? outward.Normalized() : random.OnSphere();
            captured.body->SetVelocity(outward * releaseSpeed);
            captured.body->SetAngularVelocity(random.OnSphere() * releaseSpin);
        }
        captured.item->ServerBeginReclaim();
        if (captured.loser && !captured.item->holder) captured.loser->ServerLeadToLost(*captured.item);
    }
    if (thrown && !_captured.empty())
        LogInfo("[MagneticFieldEvent] Field released, threw {} item(s)", _captured.size());
    _captured.clear();
}
