/*
 * Gathers loose pieces of one material and counts them as units. A click makes the holder's peer
 * choose a piece by its camera and send its id; the host checks the reach, claims the piece,
 * raises the count and tells the other peers, so that the piece flies into the bucket there too.
 * The first piece locks the bucket to its type, until a machine empties it or a save is loaded.
 * The count goes up at once, while `_incoming` lists the pieces still on their way.
 */
#include "game/tools/Bucket.h"

#include "engine/effects/ParticleSystem.h"
#include "engine/geometry/Mesh.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Peer.h"
#include "engine/objects/Time.h"
#include "engine/objects/Tween.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "engine/render/Material.h"
#include "engine/render/MeshRenderer.h"
#include "engine/ui/canvas/Sprite.h"
#include "game/deposits/FreedDeposit.h"
#include "game/fleet/robots/CollectorBot.h"
#include "game/notices/Tips.h"
#include "game/pickups/PickupFlight.h"
#include "game/pickups/ResourcePickup.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/pickups/RobotCargo.h"
#include "game/player/items/ClientHands.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/scaffold/ScaffoldVisual.h"
#include "game/tools/ToolStrike.h"

DESCRIBE_RECORD(BucketContents, type, mesh, material, color)
COMPONENT_CLASS(Bucket) {
    FIELDS(maxUnits, collectRange, collectProximity, collectCooldown, tweenDuration, tweenArcHeight,
           itemPoint, contents, fillLayer, emptyPosition, fullPosition, emptyScale, fullScale, fillLerpSpeed,
           fillIcons, collectParticles);
    COMMAND(CmdCollect);
    RPC(RpcAnimateCollect);
    RPC(RpcSpendEffect);
}

// The list holds plain pointers, so OnDisable has to take this one out before the bucket goes
// away.
void Bucket::OnEnable() { s_all->push_back(this); }
void Bucket::OnDisable() { std::erase(*s_all, this); }

void Bucket::Update() {
    Super::Update();
    SwitchLayer();
    _cooldownLeft = Max(0, _cooldownLeft - Time::Delta());
    // Renewed in each frame on the host, so the time since then begins to grow when the player
    // lets go.
    if (IsServer() && holder) {
        _lastPlayerHeldAt = Time::Now();
        RobotCargo::ClearAbandoned(*this); // it belongs to the player now
    }
    ShowFill();
}

double Bucket::SecondsSincePlayerHeld() const {
    // Infinity stands for a bucket that no player has held, so in a comparison it passes for one
    // held long ago.
    return _lastPlayerHeldAt ? Time::Now() - *_lastPlayerHeldAt : std::numeric_limits<double>::infinity();
}

// A bucket carried by a robot is a part of the robot.
void Bucket::SwitchLayer() {
    bool isOnRobot = !holder && CollectorBot::IsCarrying(NetId());
    // Goes through the colliders on a change alone. Those on a layer other than the one being left
    // keep theirs.
    if (std::exchange(_isOnRobot, isOnRobot) == isOnRobot) return;
    int items = Layers::Number("Items"), robot = Layers::Number("Robot");
    for (Collider* collider : gameObject.GetAllInChildren<Collider>(true))
        if (collider->gameObject.Layer() == (isOnRobot ? items : robot))
            collider->gameObject.SetLayer(isOnRobot ? robot : items);
}

// Collecting

// Visible neither to the holder's eyes nor from the place that they are looking at. Scaffolds and other pieces don't
// hide anything, as a bucket reaches past them.
static bool IsHidden(const Collider& piece, std::initializer_list<Vector3> viewpoints) {
    static const uint32_t walls = Layers::Mask({"Default", "Ground", "Doors"});
    Bounds bounds = piece.GetBounds();
    // The lines go to the top, so a piece half sunk into the ground isn't hidden by it.
    Vector3 top{bounds.Center().x, bounds.max.y, bounds.Center().z};
    return std::ranges::all_of(viewpoints, [&](Vector3 from) {
        return Physics::Linecast(from, top, walls, Physics::Triggers::Ignore, [](const RaycastHit& hit) {
            return !hit.collider->gameObject.GetInParents<ScaffoldVisual>();
        });
    });
}

// The one that the holder is looking at, or otherwise the nearest to that place.
Bucket::Aim Bucket::FindBestPickup(float range) const {
    const Camera* camera = Camera::Viewer();
    if (!IsOwner() || !holder || IsFull() || !camera) return {};
    constexpr float Thin = 0.01f, Before = 0.1f;
    static const uint32_t pieces = Layers::Mask({"Debris"});
    const Vector3 eye = camera->transform.Position(), forward = camera->transform.Forward();
    RaycastHit hit, seen;
    // The place looked at is where the tool's aim hits, or else the end of the range, unless a
    // piece on the line of sight is nearer.
    float distance = ToolStrike::TryGetAimHit(*this, Thin, range, hit) ? Distance(eye, hit.point) : range;
    if (Physics::Raycast(eye, forward, seen, distance, pieces)) distance = seen.distance;
    const Vector3 place = eye + forward * distance;

    Collider* found[512];
    size_t count = Physics::OverlapSphere(place, collectProximity, found, pieces);
    Aim best;
    float nearest = Physics::Anywhere;
    for (Collider* collider : std::span(found, count)) {
        auto* pickup = collider->gameObject.GetInParents<ResourcePickup>();
        if (!pickup || pickup->Id < 0) continue;
        bool isAimedAt = collider == seen.collider; // others could have a nearer middle
        // This can take two casts, so it's a function that the checks below call last. The second
        // viewpoint lies 0.1 before the place, as a line from the very surface could be blocked by
        // it.
        auto isOpen = [&] { return isAimedAt || !IsHidden(*collider, {eye, place - forward * Before}); };
        // A piece of another type can't be taken, but is noted so that OnUseStart can explain why
        // nothing happens.
        if (_lockedType && pickup->Type != *LockedType()) {
            best.seesOthers = best.seesOthers || isOpen();
            continue;
        }
        // 0 for the piece aimed at, so that no other can be nearer.
        float off = isAimedAt ? 0 : Distance(pickup->transform.Position(), place);
        if (off < nearest && isOpen()) nearest = off, best.pickup = pickup;
    }
    return best;
}

// It hangs from a lowered arm. Its holder alone sees it at a place where they can look inside, whichever way the body
// faces, and lower the more they look down, as they would otherwise see little but the arm.
ItemPose Bucket::ComputeHold(const HoldContext& context) {
    constexpr Vector3 FromEyes{0.46f, -0.74f, 0.48f};
    constexpr float Lower = 0.35f;
    if (!IsOwner()) return Super::ComputeHold(context);
    Quaternion level = Quaternion::Euler(0, context.aimRotation.EulerAngles().y, 0);
    // Looking level or up gives 0; straight down, y = -1 lowers it by 0.35, from 0.74 to 1.09
    // below the eyes.
    Vector3 down = Vector3::Up() * Min(context.aimDirection.y, 0) * Lower;
    return {context.aimOrigin + level * FromEyes + down, level * Quaternion::Euler(holdRotation)};
}

// It hangs at the player's side, but lands where the player is looking, such as on a belt. Throws are aimed anyway.
Vector3 Bucket::ModifyDropVelocity(Vector3 velocity) const {
    constexpr float Flight = 0.35f, Lift = 0.8f; // seconds; m/s
    std::optional<Vector3> sight = holder ? holder->GetSightOrigin(*this) : std::nullopt;
    if (sight && holder->ThrowCharge01() == 0) {
        Vector3 ahead = ProjectOnPlane(velocity, Vector3::Up()).Normalized();
        Vector3 aside = ProjectOnPlane(transform.Position() - *sight, Vector3::Up());
        // Makes up for the sideways part of the bucket's distance from the eyes during the flight:
        // 0.46 m to the right gives about 1.3 m/s to the left. The part along the velocity is left
        // alone.
        velocity += Vector3::Up() * Lift - (aside - ahead * Dot(aside, ahead)) / Flight;
    }
    return HeldItem::ModifyDropVelocity(velocity);
}

// The player's target might need something else, or the things lying there might need another tool.
Tips::Tip Bucket::WhyNothing() const {
    // Goes from the more specific reasons to the general one. Needs a holder.
    constexpr float Thin = 0.01f;
    RaycastHit hit;
    bool seesThing = ToolStrike::TryGetAimHit(*this, Thin, collectRange, hit);
    const auto* item = seesThing ? hit.collider->gameObject.GetInParents<HeldItem>() : nullptr;
    if (dynamic_cast<const FreedDeposit*>(item)) return {"Tip_CarryDeposit"};
    const AimTarget& target = holder->Aim().Target();
    if (target.refused) return {"Info_HandsFull"};
    if (target.item || (item && !item->holder)) return {"Tip_BucketNotThat"};
    Tips::Tip why = holder->Aim().WhyNotAt(hit);
    return why ? why : Tips::Tip{"Tip_BucketNothing"};
}

void Bucket::OnUseStart() {
    if (_cooldownLeft > 0) return;
    if (IsFull()) return Tips::Explain("Tip_BucketFull");
    Aim aim = FindBestPickup(collectRange);
    if (!aim.pickup) {
        constexpr float Steps = 3;
        constexpr double Moment = 2;
        // Stays silent for 2 seconds after a piece was taken, so clicks that go on past the last
        // piece bring up no tip.
        if (HasJustWorked(Moment)) return;
        if (aim.seesOthers)
            Tips::Explain("Tip_BucketOneMaterial");
        else if (FindBestPickup(collectRange + Steps).pickup)
            Tips::Explain("Info_OutOfReach");
        else
            Tips::Explain(WhyNothing());
        return;
    }
    constexpr int Much = 3; // units
    // With 18 of 20 units, a piece of 5 gives 18 + 5 - 20 = 3 lost, just enough for the tip. It is
    // taken all the same.
    int lost = _units + aim.pickup->Units - maxUnits;
    if (lost >= Much) Tips::Show("Tip_BucketOverflow");
    _cooldownLeft = collectCooldown;
    NoteWork();
    Tips::NoteDone(HoldTip());
    // Just the id is sent, and the units aren't changed here: the host works out how many are
    // added.
    Send<&Bucket::CmdCollect>(aim.pickup->Id);
}

void Bucket::CmdCollect(Connection& sender, int pickupId) {
    auto* manager = ResourcePickupManager::Instance();
    const ResourcePickup* pickup = manager ? manager->GetPickup(pickupId) : nullptr;
    // The place may be collectRange away and the piece collectProximity from there, so the host
    // allows the sum.
    if (pickup && ClientHands::Reach(sender, pickup->transform.Position(), collectRange + collectProximity))
        ServerCollectPickup(pickupId);
}

// Anything that doesn't fit is lost.
bool Bucket::ServerCollectPickup(int pickupId) {
    SERVER_ONLY(false);
    auto* manager = ResourcePickupManager::Instance();
    ResourcePickup* pickup = manager ? manager->GetPickup(pickupId) : nullptr;
    if (!pickup || IsFull() || (_lockedType && pickup->Type != *LockedType())) return false;
    ResourceType type = pickup->Type;
    // Claims the whole piece even if just a part fits: with room for 2 units, a piece of 5 adds 2.
    int units = std::min(manager->Claim(pickupId), maxUnits - _units);
    _lockedType = type;
    _units += units;
    Send<&Bucket::RpcAnimateCollect>(pickupId, units, type);
    FlyIn(pickup, units, type);
    UseDurability(1);
    return true;
}

void Bucket::RpcAnimateCollect(int pickupId, int units, ResourceType type) {
    auto* manager = ResourcePickupManager::Instance();
    // The host has let the piece fly in ServerCollectPickup already.
    if (IsServer() || !manager) return;
    // Looked up before Untrack, after which the manager may no longer find it by its id.
    ResourcePickup* pickup = manager->GetPickup(pickupId);
    manager->Untrack(pickupId);
    FlyIn(pickup, Clamp(units, 0, maxUnits), type);
}

void Bucket::FlyIn(ResourcePickup* pickup, int units, ResourceType type) {
    if (!pickup) return PlayCollectEffect(type);
    Ref<GameObject> piece = pickup->gameObject;
    _incoming.push_back({piece, units});
    // The bucket can be gone before the flight ends, so the callback holds a Ref and checks it.
    FlyPickup(*pickup, itemPoint.Get(), tweenDuration, tweenArcHeight, [=, bucket = Ref(this)] {
        if (bucket) bucket->Arrive(piece, type);
    });
}

void Bucket::Arrive(const Ref<GameObject>& piece, ResourceType type) {
    if (std::erase_if(_incoming, [&](const Incoming& each) { return each.piece == piece; }) > 0)
        PlayCollectEffect(type);
}

// Emptying

void Bucket::ServerSpendUnits(int units) {
    SERVER_ONLY();
    if (units < 1 || _units < 1 || !_lockedType) return;
    // The type stays locked even at 0 units; OnMachineProcess is what frees it.
    _units = std::max(0, _units - units);
    Send<&Bucket::RpcSpendEffect>(*LockedType());
    PlayCollectEffect(*LockedType());
}

void Bucket::RpcSpendEffect(ResourceType type) {
    if (!IsServer()) PlayCollectEffect(type);
}

DepositedGoods Bucket::GetGoods() const { return {_lockedType, _units, Fill()}; }

void Bucket::OnMachineProcess() {
    SERVER_ONLY();
    _units = 0;
    _lockedType = std::nullopt;
}

// Saving

HeldItem::SaveData Bucket::GetItemSaveData() const {
    SaveData data = Super::GetItemSaveData();
    if (!_lockedType) return data;
    // Stored as the enum's number, so the order of ResourceType has to stay as it is for existing
    // saves.
    data["lockedType"] = std::to_string(int(*LockedType()));
    data["hasType"] = "True";
    data["units"] = std::to_string(_units);
    return data;
}

void Bucket::ApplyItemSaveData(const SaveData& data) {
    SERVER_ONLY();
    Super::ApplyItemSaveData(data);
    auto hasType = data.find("hasType");
    // A missing number reads as type 0, but without hasType the bucket is empty anyway.
    int type = SavedNumber(data, "lockedType").value_or(0);
    bool isKnown = type >= 0 && size_t(type) < TypeOf<ResourceType>().Names().size();
    bool holds = isKnown && hasType != data.end() && hasType->second == "True";
    _lockedType = holds ? std::optional(ResourceType(type)) : std::nullopt;
    // Clamped, as content may have changed maxUnits since the save.
    _units = holds ? Clamp(SavedNumber(data, "units").value_or(0), 0, maxUnits) : 0;
}
