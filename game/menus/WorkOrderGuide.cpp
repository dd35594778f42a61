#include "game/menus/WorkOrderGuide.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "game/agitation/EggSurfaceSampler.h"
#include "game/daycycle/BreakManager.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/deposits/FreedDeposit.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/notices/HudWaypoints.h"
#include "game/player/Player.h"
#include "game/player/items/ItemPickupWaypoint.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/scaffold/ScaffoldManager.h"
#include "game/scaffold/Toolbox.h"
#include "game/shell/EggShellManager.h"
#include "game/terrain/EggMeshGenerator.h"
#include "game/tools/Bucket.h"
#include "game/tools/Chisel.h"
#include "game/tools/Hammer.h"
#include "game/tools/Maddock.h"
#include "game/tools/Shovel.h"

COMPONENT_CLASS(WorkOrderGuide) { FIELDS(checkInterval, maxMarks); }

static constexpr const char* ErrandId = "errand";

static bool IsOwn(const HeldItem* item) {
    return item->holder && item->holder->GetPlayer() == Player::Local();
}
static bool IsAnybodys(const HeldItem* item) { return bool(item->holder); }
template <class Tool>
static bool HasOne(bool (*whose)(const HeldItem*)) {
    return std::ranges::any_of(GameObject::FindAll<Tool>(), whose);
}

void WorkOrderGuide::Update() {
    _timer -= Time::Delta();
    if (_timer > 0) return;
    _timer = checkInterval;
    const DailyTaskManager* orders = DailyTaskManager::Instance();
    const WorkOrderStep* step = orders ? orders->CurrentStep() : nullptr;
    if (!step || !Player::Local() || !BreakManager::IsWorkHudShown()) return Clear();
    bool isNew = std::exchange(_step, orders->StepIndex()) != orders->StepIndex();
    // Whoever leaves the yolk between two strikes must find it again.
    int progress = step->verb == WorkOrderVerb::FindYolk ? 0 : orders->Progress();
    bool hasBegun = std::exchange(_progress, progress) < progress;
    if (isNew) {
        Clear();
    } else if (hasBegun) {
        HudWaypoints::Clear(ErrandId);
        _errand.reset();
        for (const std::string& id : _marks) HudWaypoints::MarkDone(id);
    }
    if (!_hasLed || _progress == 0) Follow(*step);
}

void WorkOrderGuide::Clear() {
    HudWaypoints::Clear(ErrandId);
    _errand.reset();
    ClearMarks();
    _flesh.reset();
    _hasLed = false;
}

void WorkOrderGuide::ClearMarks() {
    for (const std::string& id : _marks) HudWaypoints::Clear(id), HudWaypoints::ClearDone(id);
    _marks.clear();
}

void WorkOrderGuide::Follow(const WorkOrderStep& step) {
    bool isLedToTools = std::ranges::any_of(GameObject::FindAll<ItemPickupWaypoint>(),
                                            [](const auto* way) { return way->IsLeading(); });
    if (isLedToTools) return Clear();
    _hasLed = true;
    auto errand = FindErrand(step);
    if (errand && errand != _errand) {
        HudWaypoints::Clear(ErrandId);
        WaypointOptions options{.labelKey = errand->labelKey, .arriveRadius = errand->arriveRadius};
        if (errand->thing)
            HudWaypoints::Show(ErrandId, errand->thing->transform, options);
        else
            HudWaypoints::Show(ErrandId, errand->place, options);
    } else if (!errand && _errand) {
        HudWaypoints::Clear(ErrandId);
    }
    _errand = errand;
    // The order's own places are marked once nothing is left to fetch. Latecomers see them as soon as their friends
    // have made progress.
    if (errand && _progress == 0) return ClearMarks();
    if (!_marks.empty()) return;
    for (const std::string& id : step.startWaypointTargetIds) {
        WaypointTarget* target = WaypointTarget::Find(id);
        if (!target)
            LogError("[WorkOrderGuide] No WaypointTarget with id '{}' in the scene", id);
        else if (int(_marks.size()) < maxMarks)
            HudWaypoints::Show(*target), _marks.push_back(id);
    }
}

// What to do first

// Where a mark goes out: within sight of the thing, or practically never, if flesh might hide it.
static constexpr float AtHand = 1.8f, Never = 0.1f;

std::optional<WorkOrderGuide::Errand> WorkOrderGuide::LeadToNearest(std::vector<HeldItem*> items,
                                                                    float arriveRadius) const {
    std::erase_if(items, [](const HeldItem* item) { return !item->IsFree(); });
    if (items.empty()) return {};
    auto isLost = [](const HeldItem* item) {
        return HudWaypoints::IsShowing(ItemPickupWaypoint::MarkOfLost(*item));
    };
    if (std::ranges::any_of(items, isLost)) std::erase_if(items, std::not_fn(isLost)); // the player's own
    auto isMarked = [&](const HeldItem* item) { return _errand && _errand->thing == &item->gameObject; };
    HeldItem* nearest = *std::ranges::min_element(items, {}, [&](const HeldItem* item) {
        constexpr float Stays = 0.5f; // keeps the mark from jumping between two of them
        float distance = Distance(item->transform.Position(), Player::Local()->WorldPosition());
        return isMarked(item) ? distance * Stays : distance;
    });
    if (isMarked(nearest)) return _errand;
    return Errand{nearest->transform.Position(), nearest->itemNameKey, &nearest->gameObject, arriveRadius};
}

// The nearest free one, for players who have none.
template <class Tool>
std::optional<WorkOrderGuide::Errand> WorkOrderGuide::Fetch() const {
    if (HasOne<Tool>(IsOwn)) return {};
    std::vector<Tool*> tools = GameObject::FindAll<Tool>();
    return LeadToNearest({tools.begin(), tools.end()}, AtHand);
}

std::optional<WorkOrderGuide::Errand> WorkOrderGuide::LeadTo(const char* place) {
    const WaypointTarget* target = WaypointTarget::Find(place);
    return target ? std::optional(Errand{target->transform.Position(), target->labelKey, &target->gameObject,
                                         target->arriveRadius})
                  : std::nullopt;
}

std::optional<WorkOrderGuide::Errand> WorkOrderGuide::Dig() {
    const auto* egg = GameObject::Find<EggMeshGenerator>();
    const auto* shell = GameObject::Find<EggShellManager>();
    if (!_flesh && egg && shell) {
        std::vector<std::pair<float, Vector3>> holes; // with their distances, which take a while to find
        Vector3 here = Player::Local()->WorldPosition();
        for (Vector3 hole : shell->HoleDirections())
            holes.emplace_back(Distance(egg->transform.ToWorldPoint(egg->GetOuterPoint(hole)), here), hole);
        std::ranges::sort(holes, {}, &std::pair<float, Vector3>::first);
        for (size_t i = 0; i < holes.size() && !_flesh; ++i)
            if (auto spot = EggSurfaceSampler::LookInto(*egg, holes[i].second)) _flesh = spot->point;
    }
    return _flesh ? std::optional(Errand{*_flesh, "Way_Dig", {}}) : std::nullopt;
}

// The lowest one, which can be reached without a scaffold.
static const Deposit* FindInGround(const TerrainDepositManager& egg, ResourceType kind, bool isScanned) {
    const Deposit* lowest = nullptr;
    for (const Deposit& each : egg.Deposits())
        if (egg.KindOf(each).resourceType == kind && each.IsInGround() &&
            (!isScanned || egg.RevealStrength01(each) > 0) &&
            (!lowest || egg.ToWorld(each).y < egg.ToWorld(*lowest).y))
            lowest = &each;
    return lowest;
}

// What the scanner has revealed, or otherwise the scanner, as its results fade after a while.
std::optional<WorkOrderGuide::Errand> WorkOrderGuide::DigOut(ResourceType kind) {
    const auto* egg = GameObject::Find<TerrainDepositManager>();
    if (!egg) return {};
    if (const Deposit* found = FindInGround(*egg, kind, true))
        return Errand{egg->ToWorld(*found), "Way_Dig", {}, Never};
    const Deposit* hidden = FindInGround(*egg, kind, false);
    if (hidden && egg->KindOf(*hidden).scannable) return LeadTo("scanner");
    auto flesh = Dig();
    return flesh ? flesh : LeadTo("egg");
}

std::optional<WorkOrderGuide::Errand> WorkOrderGuide::Shred(ResourceType kind) {
    std::vector<FreedDeposit*> loose = GameObject::FindAll<FreedDeposit>();
    std::erase_if(loose, [&](const auto* each) { return each->Resource != kind; });
    auto nearest = LeadToNearest({loose.begin(), loose.end()}, Never);
    return nearest ? nearest : DigOut(kind);
}

std::optional<WorkOrderGuide::Errand> WorkOrderGuide::LeadToYolk(std::string labelKey) {
    const auto* egg = GameObject::Find<TerrainDepositManager>();
    const Deposit* yolk = egg ? FindInGround(*egg, ResourceType::EggContainmentSac, false) : nullptr;
    return yolk ? std::optional(Errand{egg->ToWorld(*yolk), std::move(labelKey), {}, Never}) : std::nullopt;
}

static std::optional<Vector3> FindPlannedScaffold() {
    const ScaffoldManager* scaffold = ScaffoldManager::Instance();
    if (!scaffold || !scaffold->IsInitialized()) return {};
    const ScaffoldPieceData* piece = scaffold->Grid().FindPlanned();
    return piece ? std::optional(scaffold->GetPieceConnectionCenter(piece->pieceId)) : std::nullopt;
}

std::optional<WorkOrderGuide::Errand> WorkOrderGuide::FindErrand(const WorkOrderStep& step) {
    switch (step.verb) {
    case WorkOrderVerb::PeelShell: {
        std::vector<int> loose;
        if (auto* shell = GameObject::Find<EggShellManager>()) shell->CollectPeelableChunkIds(loose);
        auto peels = [](auto whose) { return HasOne<Maddock>(whose) || HasOne<Chisel>(whose); };
        // Friends share the work.
        if (loose.empty())
            return peels(IsOwn) && HasOne<Pickaxe>(IsAnybodys) ? std::nullopt : Fetch<Pickaxe>();
        if (peels(IsOwn) || (HasOne<Pickaxe>(IsOwn) && peels(IsAnybodys))) return {};
        auto maddock = Fetch<Maddock>(); // it cracks shell too
        return maddock ? maddock : Fetch<Chisel>();
    }
    case WorkOrderVerb::DepositBuckets: {
        constexpr float Enough = 0.5f; // counts as full for the order
        if (std::ranges::any_of(Bucket::All(), [&](const Bucket* bucket) {
                return IsOwn(bucket) && bucket->Fill() >= Enough;
            }))
            return {};
        if (auto shovel = Fetch<Shovel>()) return shovel;
        auto bucket = Fetch<Bucket>();
        return bucket ? bucket : Dig();
    }
    case WorkOrderVerb::PlaceScaffold: {
        if (auto plan = FindPlannedScaffold()) { // a piece counts once its bolts are tight
            auto hammer = Fetch<Hammer>();
            return hammer ? hammer : Errand{*plan, "Way_Build", {}};
        }
        std::vector<Toolbox*> boxes = GameObject::FindAll<Toolbox>();
        if (std::ranges::any_of(boxes, [](auto* box) { return IsOwn(box) && !box->IsEmpty(); })) return {};
        if (auto toolbox = Fetch<Toolbox>()) return toolbox;
        bool isFriends = !boxes.empty() && !HasOne<Toolbox>(IsOwn); // who could use help with the bolts
        return isFriends ? Fetch<Hammer>() : LeadTo("shop");
    }
    case WorkOrderVerb::ShredDeposits:
        if (HasOne<FreedDeposit>(IsOwn) || !step.Resource()) return {};
        return Shred(*step.Resource());
    case WorkOrderVerb::DepositValue: // what the shredder takes doesn't fit into a bucket
        return HasOne<FreedDeposit>(IsOwn) ? LeadTo("shredder") : std::nullopt;
    case WorkOrderVerb::BurstArterySacks: return DigOut(ResourceType::EggArterySack);
    case WorkOrderVerb::BreachLayer: return LeadToYolk("Way_Dig"); // there is plating all around it
    case WorkOrderVerb::FindYolk: return LeadToYolk("Item_Yolk");
    default: return {};
    }
}
