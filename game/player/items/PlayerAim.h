// What a player is aiming at, and why it can't be used. The player's own peer decides it once a frame, before the HUD
// shows it.
#pragma once

#include "engine/objects/References.h"
#include "engine/physics/Physics.h"
#include "game/notices/Tips.h"

#include <optional>

class Collider;
class HeldItem;
class Interactable;
class InteractionStation;
class PlayerItemHolder;

enum class InteractTarget { None, Station, Interactable, Pickup, Drop };

struct AimTarget {
    InteractTarget kind = InteractTarget::None;
    Ref<Collider> thing; // the nearest in reach, useful or not
    Vector3 point;       // on the thing's surface
    Ref<HeldItem> item;
    Ref<Interactable> interactable;
    Ref<InteractionStation> station;
    Ref<HeldItem> refused; // it could be taken if a hand or a pocket were free
    bool IsOfUse() const { return kind != InteractTarget::None && kind != InteractTarget::Drop; }
};

class PlayerAim {
public:
    explicit PlayerAim(PlayerItemHolder& hands) : _hands(hands) {}

    // The player's eyes; the hands set them.
    Quaternion rotation;
    Vector3 origin;

    const AimTarget& Target() const { return _target; }
    Vector3 LookedAt() const { return _lookedAt; } // the place, when the target was chosen
    Vector3 LooksAt() const;                       // and now, even out of reach
    bool IsHunting() const;              // something nearby runs away, even if out of reach or sight
    bool CanStepTo(Vector3 place) const; // until it is within reach

    // Why players can't use something
    Tips::Tip WhyNotAt(const RaycastHit& hit) const; // the target's own reason
    Tips::Tip WhyNotByHand() const; // about loose pieces in their view; no key if there are none
    void ExplainRefusal(const AimTarget& seen) const;

    // For the hands
    void Decide();
    AimTarget FindPressed() const; // what a key press refers to
    bool IsStillThere(const AimTarget& target) const;
    void NoteLetGo(HeldItem& item); // maybe to take another, which has priority while both are there

private:
    static constexpr float AimHelp = 0.25f; // things this close to the line of sight can be taken
    static constexpr float AStep = 1.5f; // things up to this far out of reach are only a little too far away

    AimTarget FindTarget() const;
    AimTarget FindAimedTarget() const;
    void LookPastBoxes(RaycastHit& hit) const;
    std::optional<AimTarget> TargetItem(const RaycastHit& hit) const;
    std::optional<AimTarget> FindItemPastStations() const;
    std::optional<AimTarget> FindItemBesideAim() const;
    std::optional<AimTarget> FindItemJustMissed() const;
    bool IsHidden(const HeldItem& item, Vector3 place) const;
    bool IsAtUselessThing(const Collider* aimed) const;
    RaycastHit HitWithinAStep() const; // along the view
    bool SeesItemWithin(float range) const;
    bool ToolMarksFarItem() const;
    bool WouldBeOfUse(const RaycastHit& hit) const;
    void LeadToSatchel() const;

    PlayerItemHolder& _hands;
    AimTarget _target;
    Vector3 _lookedAt;
    Ref<HeldItem> _offered; // the last one that could be taken
    double _offeredAt = 0;
    Ref<HeldItem> _letGo;
};
