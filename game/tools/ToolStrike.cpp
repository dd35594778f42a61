/*
 * Turns what a tool is aimed at into the effect of a blow. TryGetAimHit or TryHitQuarry finds a
 * RaycastHit, and the later steps work from that hit: ReactToContact makes the struck thing
 * respond, PickWork or BladeWork does the work and returns its outcome, and ResolveImpactSurface
 * turns that outcome into a surface. A pick offers the blow to a dormant deposit, then to shell,
 * and only then to Dig, while a blade goes on to Dig even at shell. The Predict functions make the
 * same choices with TerrainDigging::Check and send no request.
 */
#include "game/tools/ToolStrike.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/deposits/DepositField.h"
#include "game/deposits/FreedDeposit.h"
#include "game/deposits/YolkSpecimen.h"
#include "game/notices/Tips.h"
#include "game/pickups/PhysicsPickup.h"
#include "game/pickups/ResourcePickup.h"
#include "game/player/Player.h"
#include "game/player/items/HeldItem.h"
#include "game/player/items/IStrikeable.h"
#include "game/player/items/NetworkItemSync.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/shell/EggShellChunk.h"
#include "game/shell/EggShellManager.h"
#include "game/shell/EggShellSync.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/terrain/TerrainDigging.h"
#include "game/tools/PowerTool.h"
#include "game/tools/SwingItem.h"
#include "game/tunnel/TunnelTerrain.h"

namespace ToolStrike {

// Pieces that have come off lie in front of the wall, and don't stop tools.
static bool IsLoosePiece(GameObject& object) {
    return object.GetInParents<ResourcePickup>() || object.GetInParents<PhysicsPickup>();
}

bool TryCastHit(Ray ray, float radius, float range, const HeldItem& self, const Player* ignored,
                RaycastHit& hit) {
    // An object without a HeldItem above it yields null here, which differs from &self, so plain
    // walls count. Without an ignored player the second test drops out.
    auto counts = [&](const RaycastHit& each) {
        GameObject& object = each.collider->gameObject;
        return object.GetInParents<HeldItem>() != &self &&
               !(ignored && object.GetInParents<Player>() == ignored) && !IsLoosePiece(object);
    };
    return Physics::SphereCast(ray.origin, radius, ray.direction, hit, range, Physics::UsualLayers,
                               Physics::Triggers::Hit, counts);
}

bool TryGetAimHit(const HeldItem& tool, float radius, float range, RaycastHit& hit) {
    const Camera* camera = Camera::Viewer();
    if (!camera) return false;
    Ray view{camera->transform.Position(), camera->transform.Forward()};
    // A tool that nobody holds has no player to leave out, so then only the tool itself is
    // ignored.
    return TryCastHit(view, radius, range, tool, tool.holder ? tool.holder->GetPlayer() : nullptr, hit);
}

static FreedDeposit* DepositAt(const RaycastHit& hit) {
    return hit.collider->gameObject.GetInParents<FreedDeposit>();
}

// Players standing on the yolk can't aim at it, so a strike this close to its middle counts.
static constexpr float BesideYolk = 0.8f;

// If the current order asks for it.
static FreedDeposit* YolkNear(const RaycastHit& hit, float distance) {
    // Asking for the order first spares the scene search on days without a yolk to find.
    if (!DailyTaskManager::AsksFor(WorkOrderVerb::FindYolk)) return nullptr;
    auto* yolk = GameObject::Find<YolkSpecimen>();
    return yolk && Distance(yolk->transform.Position(), hit.point) < distance ? yolk : nullptr;
}

// Whether the flesh there is beside or behind the yolk. Tools that dug on would leave nothing to strike within reach.
static bool IsPastYolk(const RaycastHit& hit) {
    const FreedDeposit* yolk = YolkNear(hit, BesideYolk);
    // The normal points out of the flesh towards the striker, so a positive product means the
    // yolk's middle is on the open side of the struck surface. With a normal of (0, 0, -1) and the
    // yolk 0.5 nearer than the hit, the product is 0.5 and digging stops; with the yolk 0.5 deeper
    // it is -0.5 and the flesh in front may still go.
    return yolk && Dot(hit.normal, yolk->transform.Position() - hit.point) > 0;
}

static constexpr float Beside = 0.3f; // for fast creatures

IStrikeable* CreatureAt(const RaycastHit& hit) {
    // A direct hit counts for slow and quick creatures alike. The search around the hit is only
    // for quick ones, and takes the first it meets, not the nearest.
    if (auto* struck = hit.collider->gameObject.GetInParents<IStrikeable>()) return struck;
    Collider* near[64];
    size_t count =
        Physics::OverlapSphere(hit.point, Beside, near, Physics::UsualLayers, Physics::Triggers::Ignore);
    for (const Collider* each : std::span(near, count))
        if (auto* creature = each->gameObject.GetInParents<IStrikeable>(); creature && creature->IsQuick())
            return creature;
    return nullptr;
}

Collider* FindQuarry(const HeldItem& tool, float range) {
    const Camera* camera = Camera::Viewer();
    if (!camera) return nullptr;
    static const uint32_t loose = Layers::Mask({"Debris"});
    Vector3 eye = camera->transform.Position(), forward = camera->transform.Forward();
    RaycastHit hits[256], reached;
    size_t count = Physics::SphereCastAll(eye, Beside, forward, hits, range, loose);
    Collider* quarry = nullptr;
    // No angle is above 180 degrees, so the first creature in plain view is taken whatever its
    // angle.
    float least = 180;
    for (const RaycastHit& hit : std::span(hits, count)) {
        auto* creature = hit.collider->gameObject.GetInParents<IStrikeable>();
        float off = Angle(hit.collider->GetBounds().Center() - eye, forward);
        // The angle is compared before TryHitQuarry, so a ray is spent only on creatures closer to
        // the crosshair than the best so far. With visible ones at 4, 2 and 3 degrees, the first
        // two are tried and the second wins. One hidden behind a wall fails the ray and leaves
        // `least` as it was.
        if (creature && creature->IsQuick() && off < least &&
            TryHitQuarry(tool, *hit.collider, range, reached))
            quarry = hit.collider, least = off;
    }
    return quarry;
}

bool TryHitQuarry(const HeldItem& tool, const Collider& quarry, float range, RaycastHit& hit) {
    constexpr float Thin = 0.01f;
    const Camera* camera = Camera::Viewer();
    if (!camera) return false;
    Vector3 eye = camera->transform.Position();
    // The ray goes to where the quarry's bounds are now, not along the view, so a creature that
    // has moved since FindQuarry is still met. The first thing on the way must be that very
    // collider; otherwise the result is false, though `hit` may already hold the obstacle.
    Ray way{eye, (quarry.GetBounds().Center() - eye).Normalized()};
    return TryCastHit(way, Thin, range, tool, tool.holder ? tool.holder->GetPlayer() : nullptr, hit) &&
           hit.collider == &quarry;
}

FreedDeposit* ReactToContact(const RaycastHit& hit, SwingToolKind kind) {
    if (IStrikeable* creature = CreatureAt(hit)) creature->OnToolStrike(hit.point, kind);
    FreedDeposit* deposit = DepositAt(hit);
    // A blow beside the yolk is passed on to it, so the returned deposit need not be the object
    // that the hit's collider belongs to.
    if (!deposit) deposit = YolkNear(hit, BesideYolk);
    if (!deposit) return nullptr;
    // The reversed normal points into the surface, the way the blow pushes.
    deposit->RequestWobble(-hit.normal, hit.point, kind);
    if (std::string tip = deposit->StrikeTip(); !tip.empty()) Tips::Show(tip);
    return deposit;
}

bool RequestDislodge(const FreedDeposit* deposit) {
    // Only a dormant deposit that belongs to a field can be knocked out; for others the caller
    // goes on to its next kind of work.
    if (!deposit || !deposit->IsDormant() || !deposit->Field()) return false;
    TunnelTerrain* tunnel = TunnelTerrain::Instance();
    // The tunnel is asked first whether the id is its own, and other ids go to the egg. True means
    // that a request was sent, not that the deposit is already free.
    if (tunnel && tunnel->OwnsDeposit(deposit->DepositId)) {
        tunnel->RequestDislodge(deposit->DepositId);
        return true;
    }
    auto* egg = GameObject::Find<EggTerrainSync>();
    if (egg) egg->RequestDislodge(deposit->DepositId);
    return egg != nullptr;
}

bool RequestDislodge(const RaycastHit& hit) { return RequestDislodge(DepositAt(hit)); }

void ExplainVainBlow(const RaycastHit& hit, const std::string& tip, float again) {
    if (CreatureAt(hit) || IsHunt()) return; // it wasn't meant as work
    bool isMate = hit.collider->gameObject.GetInParents<Player>();
    Tips::Explain(isMate ? "Tip_MateInTheWay" : tip, again, 0);
}

static EggShellChunk* ShellAt(const RaycastHit& hit) {
    auto* chunk = hit.collider->gameObject.Get<EggShellChunk>();
    // Chunks without a manager are treated as no shell at all, which lets callers use Manager()
    // without a check.
    return chunk && chunk->Manager() ? chunk : nullptr;
}

bool IsHunt() {
    const DailyTaskManager* orders = DailyTaskManager::Instance();
    // Without a DailyTaskManager this is false, so missing orders aren't taken for finished ones.
    return orders && !orders->CurrentStep();
}

// Why a blow at a thing has no effect. A deposit that has just been freed usually falls out by itself.
static Tips::Tip WhyNotByTool(const HeldItem& item) {
    constexpr double FallsOut = 2; // seconds
    const auto* deposit = dynamic_cast<const FreedDeposit*>(&item);
    if (deposit && deposit->IsStuck()) return {"Tip_DepositStuck"};
    bool isForHands =
        item.MayBeTaken() && item.IsFree() && !item.IsBroken() && !(deposit && deposit->WantsStrikeEvents());
    // An empty tip means there is nothing to explain. For an item locked at second 10, the advice
    // to take it by hand is held back until second 12.
    if (!isForHands || Time::Unscaled() < item.PickupLockSince + FallsOut) return {};
    const Player* player = Player::Local();
    return {player && player->GetItemHolder()->CanTake(item) ? "Tip_DepositLoose" : "Info_HandsFull"};
}

static SwingOutcome Dig(const RaycastHit& hit, Types breakable, bool isBlade, float strength, float radius) {
    TerrainType* refused = nullptr;
    // Past the yolk the flesh is only checked and stays in place, yet the blow is still effective
    // where it could have been dug. `refused` stays null then, which does no harm: the yolk is
    // within BesideYolk, so the branch with ShowRefusedTip isn't entered.
    auto result = IsPastYolk(hit)
                      ? TerrainDigging::Check(hit, breakable, isBlade, radius)
                      : TerrainDigging::TryDig(hit, breakable, isBlade, strength, radius, refused);
    const auto* item = hit.collider->gameObject.GetInParents<HeldItem>();
    Tips::Tip why;
    if (item && result != TerrainDigging::Result::Dug) why = WhyNotByTool(*item);
    if (why) {
        ExplainVainBlow(hit, why.key, Tips::DisplaySeconds()); // trying it by hand next gives the same answer
        return SwingOutcome::Ineffective;
    }
    if (result == TerrainDigging::Result::Refused && !YolkNear(hit, BesideYolk) && !IsHunt()) {
        constexpr float InSight = 2, Again = 20; // no other tool is needed then
        // The distance of the yolk decides the tip for refused flesh. At 0.5 there is none, as the
        // strike already counts for the yolk; at 1.5 the player is told to strike the yolk; at 3
        // the tip is about the refused type.
        YolkNear(hit, InSight) ? Tips::Explain("Tip_StrikeYolk", Again, 0)
                               : TerrainDigging::ShowRefusedTip(refused, !isBlade);
    }
    return result == TerrainDigging::Result::Dug ? SwingOutcome::Effective : SwingOutcome::Ineffective;
}

SwingOutcome BladeWork(const RaycastHit& hit, Types breakable, float digStrength, float digRadius) {
    if (const EggShellChunk* shell = ShellAt(hit))
        ExplainVainBlow(hit, shell->CanBePeeled() ? "Tip_PeelableShell" : "Tip_WrongTool");
    return Dig(hit, breakable, true, digStrength, digRadius);
}

SwingOutcome PredictBladeWork(const RaycastHit& hit, Types breakable, float digRadius) {
    // This agrees with Dig beside the yolk too, since Dig returns the result of the same check
    // there.
    bool digs = TerrainDigging::Check(hit, breakable, true, digRadius) == TerrainDigging::Result::Dug;
    return digs ? SwingOutcome::Effective : SwingOutcome::Ineffective;
}

SwingOutcome PickWork(const RaycastHit& hit, float hitThreshold, Types breakable, float digStrength,
                      float digRadius) {
    // Deposits come first, because a request for one uses up the blow and neither shell nor flesh
    // behind it may be touched as well.
    if (RequestDislodge(hit)) return SwingOutcome::Effective;
    EggShellChunk* chunk = ShellAt(hit);
    if (chunk && chunk->CanBePeeled()) {
        constexpr double Aftermath = 5; // seconds: a blow has just loosened it, and the button is still down
        // After a hit request at second 100, the peeling tip waits until after second 105. The
        // blow is ineffective either way.
        if (Time::Unscaled() > EggShellSync::LocalHitRequestTime() + Aftermath)
            ExplainVainBlow(hit, "Tip_PeelableShell");
        return SwingOutcome::Ineffective;
    }
    if (auto* sync = chunk ? chunk->Manager()->gameObject.Get<EggShellSync>() : nullptr) {
        // Read before the request goes out, so the outcome describes the shell as the blow met it.
        // The request is sent for sealed shell too.
        bool isSealed = chunk->Manager()->IsUnbreakable(chunk);
        sync->RequestHitChunk(chunk->ChunkId(), hitThreshold, hit.point);
        if (isSealed) ExplainVainBlow(hit, "Tip_SealedShell");
        return isSealed ? SwingOutcome::Ineffective : SwingOutcome::Effective;
    }
    return Dig(hit, breakable, false, digStrength, digRadius);
}

SwingOutcome PredictPickWork(const RaycastHit& hit, Types breakable, bool peels, float digRadius) {
    bool works = false;
    const FreedDeposit* deposit = DepositAt(hit);
    if (deposit && deposit->IsDormant() && deposit->Field())
        works = true;
    else if (const EggShellChunk* chunk = ShellAt(hit))
        works = chunk->CanBePeeled() ? peels : !chunk->Manager()->IsUnbreakable(chunk);
    else
        works = TerrainDigging::Check(hit, breakable, false, digRadius) == TerrainDigging::Result::Dug;
    return works ? SwingOutcome::Effective : SwingOutcome::Ineffective;
}

ImpactSurface ResolveImpactSurface(const RaycastHit& hit, SwingOutcome outcome) {
    bool effective = outcome == SwingOutcome::Effective;
    if (hit.collider->gameObject.GetInParents<Player>()) return {SurfaceType::Player, nullptr, effective};
    SurfaceType surface = HitSurfaceTag::Resolve(hit.collider);
    // Terrain reports its struck type whether or not the blow worked, so it is settled before the
    // ineffective surfaces are looked up.
    if (surface == SurfaceType::Terrain) return {surface, TerrainDigging::StruckType(hit), effective};
    if (effective) return {surface, nullptr, true};
    surface = HitSurfaceTag::ResolveIneffective(hit.collider);
    // A surface given by ResolveIneffective takes precedence; shell is told apart as loose or fast
    // only when that lookup ends in Default.
    if (const EggShellChunk* chunk = ShellAt(hit); chunk && surface == SurfaceType::Default)
        surface = chunk->CanBePeeled() ? SurfaceType::ShellLoose : SurfaceType::ShellFast;
    return {surface, nullptr, false};
}
}
