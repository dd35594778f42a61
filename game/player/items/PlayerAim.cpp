#include "game/player/items/PlayerAim.h"

#include "engine/geometry/MeshRay.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/render/MeshRenderer.h"
#include "game/effects/HoverOutlineTarget.h"
#include "game/notices/HudWaypoints.h"
#include "game/player/Interactable.h"
#include "game/player/InteractionStation.h"
#include "game/player/Player.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/HotbarSlots.h"
#include "game/player/items/IDepositable.h"
#include "game/player/items/INotForHands.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/player/items/SatchelItem.h"
#include "game/player/motor/GroundLayers.h"

// Everything except bodies, what they carry, what carries them, and loose pieces: tools sink into heaps of those.
// Players at a screen ignore what is lying around it.
static uint32_t Reachable() {
    static const uint32_t passed = Layers::Mask({"IgnoreRaycast", "Player", "IgnorePlayer", "Ragdoll",
                                                 "RagdollCollision", "VehicleGhost", "Soul", "Debris"}),
                          items = Layers::Mask({"Items"});
    return ~(Player::IsAtScreen() ? passed | items : passed);
}

static HeldItem* FreeItemAt(const RaycastHit& hit) {
    auto* item = hit.collider->gameObject.GetInParents<HeldItem>();
    return item && item->IsFree() && !item->IsBroken() ? item : nullptr;
}

static bool IsLookedAt(const GameObject& thing, Vector3 origin, Vector3 direction, float range = 1e30f) {
    for (const MeshRenderer* part : thing.GetAllInChildren<MeshRenderer>()) {
        MeshHit hit{.distance = range};
        if (part->mesh && RayHits(*part->mesh, part->transform.ToLocalPoint(origin),
                                  part->transform.ToLocalVector(direction), hit))
            return true;
    }
    return false;
}

static InteractionStation* SeatAt(const RaycastHit& hit) {
    return hit.collider->IsTrigger() ? hit.collider->gameObject.Get<InteractionStation>() : nullptr;
}

// Such as the space above a belt, which stands in for its machine
static bool IsAir(const RaycastHit& hit) { return hit.collider->IsTrigger() && !FreeItemAt(hit); }

// Each thing has a box collider, which is mostly air around a pickaxe or above a seat. Players look past it, at what
// is behind.
void PlayerAim::LookPastBoxes(RaycastHit& hit) const {
    const Vector3 direction = rotation.Forward();
    Player* player = _hands.GetPlayer();
    auto counts = [&](const RaycastHit& each) {
        InteractionStation* seat = SeatAt(each);
        const HeldItem* item = FreeItemAt(each);
        if (!seat && !item) return true;
        return !(seat && player && !seat->CanEnter(*player)) &&
               IsLookedAt(seat ? seat->gameObject : item->gameObject, origin, direction);
    };
    RaycastHit seen;
    if (Physics::Raycast(origin, direction, seen, _hands.InteractRange(), Reachable(), Physics::Triggers::Hit,
                         counts) &&
        (SeatAt(seen) || FreeItemAt(seen)))
        hit = seen;
}

// Some are used where they are.
std::optional<AimTarget> PlayerAim::TargetItem(const RaycastHit& hit) const {
    HeldItem* item = FreeItemAt(hit);
    if (!item) return {};
    auto* interactable = hit.collider->gameObject.Get<Interactable>();
    if (interactable && interactable->CanInteract(_hands))
        return AimTarget{.kind = InteractTarget::Interactable,
                         .thing = hit.collider,
                         .point = hit.point,
                         .interactable = interactable};
    if (_hands.CanTake(*item))
        return AimTarget{
            .kind = InteractTarget::Pickup, .thing = hit.collider, .point = hit.point, .item = item};
    return {};
}

static Vector3 NearestToRay(const Collider& thing, Vector3 point, Vector3 origin, Vector3 direction) {
    constexpr int Steps = 4; // from the thing to the ray and back
    for (int i = 0; i < Steps; ++i)
        point = thing.ClosestPoint(origin + direction * Dot(point - origin, direction));
    return point;
}

// Players don't have to aim precisely: of the accessible things in front of them, they take the one nearest to where
// they are looking. Things that there is no room for come last, and so does the one that was just dropped to make
// room. The chosen one is kept a little longer, as nobody's eyes are quite still.
std::optional<AimTarget> PlayerAim::FindItemBesideAim() const {
    static const uint32_t items = Layers::Mask({"Items"});
    constexpr float Stays = 1.6f, StaysFarther = 0.2f; // times the angle from the aim; metres ahead
    const Vector3 direction = rotation.Forward();
    RaycastHit hits[32];
    size_t count = Physics::SphereCastAll(origin, Stays * AimHelp, direction, hits,
                                          _hands.InteractRange() + StaysFarther, items);
    std::optional<AimTarget> best;
    std::pair<int, float> bestOrder; // its rank, then degrees
    for (const RaycastHit& hit : std::span(hits, count)) {
        HeldItem* item = FreeItemAt(hit);
        if (!item) continue;
        Vector3 place = NearestToRay(*hit.collider, hit.point, origin, direction) - origin;
        const bool isChosen = item == _target.item;
        bool isInReach =
            hit.distance <= _hands.InteractRange() && ProjectOnPlane(place, direction).Length() <= AimHelp;
        if (!isChosen && !isInReach) continue;
        AimTarget target = TargetItem(hit).value_or(AimTarget{.refused = item});
        bool isLast = target.refused || item == _letGo;
        std::pair order(int(isLast) - int(item->IsUrgent()),
                        Angle(place, direction) / (isChosen ? Stays : 1));
        if ((best && order >= bestOrder) || IsHidden(*item, hit.point)) continue;
        best = target, bestOrder = order;
    }
    return best;
}

// Neither the floor that it is on nor other things hide it: hands reach past those, through railings and under carts.
bool PlayerAim::IsHidden(const HeldItem& item, Vector3 place) const {
    static const uint32_t items = Layers::Mask({"Items"}), carts = Layers::Mask({"Vehicle"});
    constexpr float Close = 0.1f, Clearance = 0.5f; // of a cart
    Vector3 way = place - origin, direction = way.Normalized();
    float range = way.Length() - Close;
    RaycastHit roof;
    const bool isUnderCart = Physics::Raycast(place, Vector3::Up(), roof, Clearance, carts);
    auto hides = [&](const RaycastHit& hit) {
        const GameObject& thing = hit.collider->gameObject;
        if (thing.GetInParents<HeldItem>() == &item) return false;
        if (isUnderCart && hit.collider->Body() == roof.collider->Body()) return false;
        bool isSeen = thing.GetInChildren<MeshRenderer>();
        return isSeen ? IsLookedAt(thing, origin, direction, range) : !hit.collider->IsTrigger();
    };
    return Physics::Raycast(origin, direction, range, Reachable() & ~items, Physics::Triggers::Hit, hides);
}

// Things on a desk have priority over the desk, and those on a belt over its machine. What the desk, its chair or its
// screen hides doesn't, but players beside the desk can reach behind the screen.
std::optional<AimTarget> PlayerAim::FindItemPastStations() const {
    constexpr float Across = 0.25f; // up to here, they look across the desk
    RaycastHit hits[32];
    size_t count = Physics::RaycastAll(origin, rotation.Forward(), hits, _hands.InteractRange(), Reachable());
    if (count == std::size(hits)) return {};
    Physics::SortByDistance(std::span(hits, count));
    bool mayHide = false;
    for (const RaycastHit& hit : std::span(hits, count)) {
        const InteractionStation* station = InteractionStation::At(hit.collider->gameObject);
        mayHide = mayHide || (station && station->LookDrivesCursor() &&
                              (!hit.collider->IsTrigger() ||
                               Abs(Dot(rotation.Forward(), station->transform.Forward())) > Across));
        if (station || IsAir(hit)) continue;
        const HeldItem* item = FreeItemAt(hit);
        return mayHide && item && IsHidden(*item, hit.point) ? std::nullopt : TargetItem(hit);
    }
    return {};
}

RaycastHit PlayerAim::HitWithinAStep() const {
    RaycastHit hit;
    Physics::Raycast(origin, rotation.Forward(), hit, _hands.InteractRange() + AStep, Reachable());
    return hit;
}

// Ignores things lying around, and the held one.
Vector3 PlayerAim::LooksAt() const {
    constexpr float Far = 20;
    static const uint32_t passed = Layers::Mask({"Items", "ScaffoldBlocker"});
    RaycastHit hit;
    Vector3 direction = rotation.Forward();
    bool hits =
        Physics::Raycast(origin, direction, hit, Far, Reachable() & ~passed, Physics::Triggers::Ignore);
    return origin + direction * (hits ? hit.distance : Far);
}

void PlayerAim::Decide() {
    _lookedAt = LooksAt();
    _target = FindTarget();
    if (_target.item) _offered = _target.item, _offeredAt = Time::Now();
    if (!_target.item || _target.item == _letGo) _letGo = nullptr; // there is no other one
}

// It could have disappeared since the last frame, or somebody could have taken it.
bool PlayerAim::IsStillThere(const AimTarget& target) const {
    if (target.station) return target.station->CanEnter(*_hands.GetPlayer());
    if (target.interactable) return target.interactable->CanInteract(_hands);
    const HeldItem* item = target.item.Get();
    return item && item->IsFree() && !item->IsBroken() && _hands.CanTake(*item);
}

void PlayerAim::NoteLetGo(HeldItem& item) { _letGo = _target.item || _target.refused ? &item : nullptr; }

// A key press refers to the last frame.
AimTarget PlayerAim::FindPressed() const {
    if (IsStillThere(_target)) return _target;
    return FindItemJustMissed().value_or(
        AimTarget{.thing = _target.thing, .point = _target.point, .refused = _target.refused});
}

// Hands are a moment slower than eyes. A thing that runs away has moved on by then, and is taken all the same.
std::optional<AimTarget> PlayerAim::FindItemJustMissed() const {
    constexpr double Moment = 0.3;
    constexpr float RunsOn = 1.5f;
    const Player* player = _hands.GetPlayer();
    AimTarget missed{.kind = InteractTarget::Pickup, .item = _offered};
    if (Time::Now() > _offeredAt + Moment || !IsStillThere(missed) || (player && player->IsDetached()))
        return {};
    Vector3 place = _offered->transform.Position();
    if (Distance(place, origin) > _hands.InteractRange() + RunsOn || IsHidden(*_offered, place)) return {};
    return missed;
}

bool PlayerAim::IsHunting() const {
    constexpr float Near = 15;
    return std::ranges::any_of(GameObject::FindAll<HeldItem>(), [&](const HeldItem* item) {
        return item->RunsAway() && Distance(item->transform.Position(), origin) < Near;
    });
}

// Such as a hat that needs a bare head: players who look at it don't mean the things next to it.
bool PlayerAim::IsAtUselessThing(const Collider* aimed) const {
    static const int items = Layers::Number("Items");
    const auto* thing = aimed ? aimed->gameObject.Get<Interactable>() : nullptr;
    return thing && thing->gameObject.Layer() == items && thing->WhyNot(_hands);
}

// What the player is looking at, or else an item next to it. The latter has priority if it is burning, or if the
// player has just dropped the former for it.
AimTarget PlayerAim::FindTarget() const {
    const Player* player = _hands.GetPlayer();
    if (player && (player->IsDetached() || player->IsRagdolled())) return {};
    AimTarget target = FindAimedTarget();
    if (target.item && !target.item->IsUrgent()) {
        auto beside = FindItemBesideAim();
        if (beside && beside->item && (beside->item->IsUrgent() || target.item == _letGo)) return *beside;
    }
    if (target.IsOfUse() || (player && player->CurrentStation())) return target;
    if (auto beside = FindItemBesideAim()) {
        bool isUrgent = beside->item && beside->item->IsUrgent();
        if (!beside->refused && (isUrgent || !IsAtUselessThing(target.thing.Get()))) return *beside;
        target.refused = beside->refused;
    }
    return target;
}

// Players who bring a bucket with something in it mean what takes it, not the things that lie there.
static bool BringsGoods(const HeldItem* held) {
    const auto* bucket = dynamic_cast<const IDepositable*>(held);
    return bucket && bucket->GetGoods().units > 0;
}

AimTarget PlayerAim::FindAimedTarget() const {
    const HeldItem* held = _hands.CurrentItem();
    AimTarget target{.kind = held ? InteractTarget::Drop : InteractTarget::None};
    RaycastHit hit;
    if (!Physics::Raycast(origin, rotation.Forward(), hit, _hands.InteractRange(), Reachable()))
        return target;
    if (SeatAt(hit) || FreeItemAt(hit)) LookPastBoxes(hit);
    target.thing = hit.collider;
    target.point = hit.point;
    GameObject& object = hit.collider->gameObject;
    if (held && object.GetInParents<HeldItem>() == held) return target;

    InteractionStation* station = InteractionStation::At(object);
    if (station || IsAir(hit)) {
        auto past = FindItemPastStations();
        bool isUrgent = past && past->item && past->item->IsUrgent();
        if (past && (station || isUrgent || !BringsGoods(held))) return *past;
    }
    auto isNear = [&](float range) { return range <= 0 || hit.distance <= range; };
    Player* player = _hands.GetPlayer();
    if (station && player && isNear(station->RangeOverride()) && station->CanEnter(*player)) {
        target.kind = InteractTarget::Station;
        target.station = station;
        return target;
    }
    auto* interactable = object.Get<Interactable>();
    if (interactable && isNear(interactable->RangeOverride()) && interactable->CanInteract(_hands)) {
        target.kind = InteractTarget::Interactable;
        target.interactable = interactable;
        return target;
    }
    if (HeldItem* item = FreeItemAt(hit); item && _hands.CanTake(*item)) {
        target.kind = InteractTarget::Pickup;
        target.item = item;
    }
    return target;
}

// Leads to one, as it has room for one more thing.
void PlayerAim::LeadToSatchel() const {
    constexpr float AtHand = 1.8f, Seconds = 20;
    std::vector<SatchelItem*> satchels = GameObject::FindAll<SatchelItem>();
    std::erase_if(satchels, [](const SatchelItem* each) { return !each->IsFree(); });
    const HeldItem* held = _hands.CurrentItem();
    bool helps = _hands.UnlockedSlots() < HotbarSlots::Most && (!held || held->CanPocket());
    if (satchels.empty() || !helps) return;
    SatchelItem* nearest = *std::ranges::min_element(
        satchels, {}, [&](const SatchelItem* each) { return Distance(each->transform.Position(), origin); });
    HudWaypoints::Show(
        "satchel", nearest->transform,
        {.labelKey = nearest->itemNameKey, .arriveRadius = AtHand, .clearAfterSeconds = Seconds});
}

// Newcomers reach for loose pieces first.
Tips::Tip PlayerAim::WhyNotByHand() const {
    constexpr float Thick = 0.15f;
    static const uint32_t pieces = Layers::Mask({"Debris"});
    RaycastHit hit;
    if (!Physics::SphereCast(origin, Thick, rotation.Forward(), hit, _hands.InteractRange(), pieces))
        return {};
    const auto* piece = hit.collider->gameObject.GetInParents<INotForHands>();
    return piece ? piece->WhyNot(_hands) : Tips::Tip{};
}

// Behind a rail, or beyond an edge.
bool PlayerAim::SeesItemWithin(float range) const {
    static const uint32_t items = Layers::Mask({"Items"});
    RaycastHit hit;
    if (!Physics::SphereCast(origin, AimHelp, rotation.Forward(), hit, range, items)) return false;
    const HeldItem* item = FreeItemAt(hit);
    return item && !IsHidden(*item, hit.point) && CanStepTo(hit.point);
}

// Players aren't sent closer if a wall or a railing would stop them. There might be stairs in front of higher places.
bool PlayerAim::CanStepTo(Vector3 place) const {
    constexpr float Knees = 0.6f, Thick = 0.2f;
    float missing = Distance(origin, place) - _hands.InteractRange();
    if (missing <= 0) return true;
    Vector3 feet = _hands.transform.Position(), way = place - feet;
    way.y = Max(way.y, 0);
    RaycastHit wall;
    return !Physics::SphereCast(feet + Vector3{0, Knees, 0}, Thick, way.Normalized(), wall, missing,
                                FirmLayers(), Physics::Triggers::Ignore);
}

// Some tools find things farther away than hands do, and outline them.
bool PlayerAim::ToolMarksFarItem() const {
    const HeldItem* held = _hands.CurrentItem();
    const HoverOutlineTarget* marked = held ? held->GetActionPreview() : nullptr;
    return marked && marked->gameObject.GetInParents<HeldItem>() &&
           Distance(marked->transform.Position(), origin) > _hands.InteractRange();
}

// Whether the player is only a step too far away.
bool PlayerAim::WouldBeOfUse(const RaycastHit& hit) const {
    InteractionStation* station = InteractionStation::At(hit.collider->gameObject);
    auto* interactable = hit.collider->gameObject.Get<Interactable>();
    Player* player = _hands.GetPlayer();
    return (station && player && station->CanEnter(*player)) ||
           (interactable && interactable->CanInteract(_hands)) ||
           (FreeItemAt(hit) && _hands.CanTakeAnotherItem());
}

Tips::Tip PlayerAim::WhyNotAt(const RaycastHit& hit) const {
    if (!hit.collider) return {};
    const GameObject& object = hit.collider->gameObject;
    const auto* thing = object.Get<Interactable>();
    const auto* station = object.GetInParents<InteractionStation>();
    const auto* stuck = object.GetInParents<INotForHands>();
    Tips::Tip why;
    if (thing)
        why = thing->WhyNot(_hands);
    else if (station)
        why = station->WhyNot();
    if (!why && stuck) why = stuck->WhyNot(_hands);
    return why;
}

void PlayerAim::ExplainRefusal(const AimTarget& seen) const {
    RaycastHit hit =
        seen.thing ? RaycastHit{.collider = seen.thing.Get(), .point = seen.point} : HitWithinAStep();
    Tips::Tip why = WhyNotAt(hit);
    if (!why && seen.refused) {
        why = {"Info_HandsFull"};
        LeadToSatchel();
    }
    if (!why) why = WhyNotByHand();
    bool isOfUse = hit.collider && WouldBeOfUse(hit) && CanStepTo(hit.point);
    if (!why && (isOfUse || SeesItemWithin(_hands.InteractRange() + AStep) || ToolMarksFarItem()))
        why = {"Info_OutOfReach"};
    if (why) Tips::Explain(why);
}
