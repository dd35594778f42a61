// Work in the egg's flesh, from wherever there is some within reach. Each blow is struck with the right tool: shovels
// dig soft flesh, pickaxes break hard flesh and knock deposits out of the wall, and a mattock is a pickaxe that can
// also peel shell.
#include "engine/navigation/Navigation.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Layers.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/deposits/FreedDeposit.h"
#include "game/deposits/TerrainDepositManager.h"
#include "game/deposits/TerrainDepositType.h"
#include "game/deposits/YolkSpecimen.h"
#include "game/player/Player.h"
#include "game/player/PlayerController.h"
#include "game/player/motor/GroundLayers.h"
#include "game/shell/EggShellChunk.h"
#include "game/simulations/testing/Chore.h"
#include "game/simulations/testing/Worker.h"
#include "game/simulations/testing/chores/Skills.h"
#include "game/terrain/TerrainDigging.h"
#include "game/terrain/TerrainType.h"
#include "game/tools/Chisel.h"
#include "game/tools/Maddock.h"
#include "game/tools/Shovel.h"

namespace {
constexpr float ArmReach = 2.95f;
constexpr float Cup =
    2.3f; // any closer to the egg's axis, the worker would stand between the legs of its cup

// Grubs burst, and burst sacs are gone, so it is better to wait for their order.
bool IsLeftAlone(ResourceType resource) {
    const DailyTaskManager& orders = *DailyTaskManager::Instance();
    for (int index = orders.StepIndex(); const WorkOrderStep* order = orders.StepAt(index); ++index) {
        bool isForSacks = order->verb == WorkOrderVerb::BurstArterySacks;
        if (isForSacks ? resource == ResourceType::EggArterySack
                       : resource == ResourceType::EggParasite && order->resource == resource)
            return index != orders.StepIndex();
    }
    return false;
}

}

// Digging there would bring the grub out.
bool IsNearSleeper(const Worker& me, Vector3 place) {
    constexpr float Berth = 0.7f;
    return IsLeftAlone(ResourceType::EggParasite) &&
           std::ranges::any_of(me.grubs, [&](auto& each) { return Distance(each.place, place) < Berth; });
}

namespace {
enum class Work { None, Soft, Hard, LooseShell };

// What a blow from there would have to do
Work WorkAhead(Vector3 eyes, Vector3 way, Vector3& place) {
    RaycastHit hit;
    if (!Physics::Raycast(eyes, way, hit, ArmReach, FirmLayers())) return Work::None;
    place = hit.point;
    if (const auto* deposit = hit.collider->gameObject.GetInParents<FreedDeposit>())
        return deposit->IsDormant() || !deposit->CanBeCarried() ? Work::Hard : Work::None;
    if (const auto* shell = hit.collider->gameObject.Get<EggShellChunk>())
        return shell->CanBePeeled() ? Work::LooseShell : Work::Hard;
    const TerrainType* flesh = TerrainDigging::StruckType(hit);
    if (!flesh || flesh->resourceType == ResourceType::EggContainmentPlating) return Work::None;
    return flesh->hard ? Work::Hard : Work::Soft;
}

Routine TakeToolFor(Worker& me, Work work, bool& isReady) {
    if (work == Work::Soft)
        co_await me.Take<Shovel>(isReady);
    else if (work == Work::Hard)
        co_await me.Take<Pickaxe>(isReady);
    else
        co_await me.Take(
            [](HeldItem& item) { return dynamic_cast<Chisel*>(&item) || dynamic_cast<Maddock*>(&item); },
            isReady);
}

// Looking there. Does nothing where no tool helps.
Routine Strike(Worker& me, Vector3 aim, bool& helps, bool sparesGrubs = true) {
    Vector3 place;
    Work work = WorkAhead(me.Eyes(), (aim - me.Eyes()).Normalized(), place);
    helps = work != Work::None && !(sparesGrubs && IsNearSleeper(me, place));
    if (helps) co_await TakeToolFor(me, work, helps);
    if (!helps) co_return;
    bool isPeeling = work == Work::LooseShell && dynamic_cast<Maddock*>(me.Hands().CurrentItem());
    const char* button = isPeeling ? "rightButton" : "leftButton";
    me.HoldButton(button);
    for (double end = Time::Now() + 0.9; Time::Now() < end && me.IsFit();) {
        me.TurnTo(aim);
        co_await NextFrame{};
    }
    me.HoldButton(button, false);
}
}

template <class Tool>
static bool IsGood(HeldItem& item) {
    return dynamic_cast<Tool*>(&item) && item.Durability() * 2 > item.MaxDurability();
}
template <class Tool>
static bool HoldsGood(const Worker& me) {
    return std::ranges::any_of(GameObject::FindAll<HeldItem>(), [&](HeldItem* item) {
        return item->holder == &me.Hands() && IsGood<Tool>(*item);
    });
}

// One that lasts for a while, if there is money for it; otherwise any
template <class Tool>
static Routine FetchTool(Worker& me, std::string name, bool& has) {
    constexpr int Wealthy = 30000;
    co_await me.Take(&IsGood<Tool>, has);
    if (!has && Player::Local()->playerController->balanceCents > Wealthy) co_await Buy(me, name, has);
    if (!has) co_await me.Take<Tool>(has);
    if (!has) co_await Buy(me, name, has);
}
Routine TakeDiggingTools(Worker& me, bool& has) {
    const std::string doing = me.Doing();
    if ((has = HoldsGood<Shovel>(me) && HoldsGood<Pickaxe>(me))) co_return;
    if (IsInFlesh(me)) co_await me.ComeDown(); // while there are any
    co_await me.Keep([](HeldItem& item) { return IsGood<Shovel>(item) || IsGood<Pickaxe>(item); });
    co_await me.Take(&IsGood<Maddock>, has); // it can also peel
    if (!has) co_await FetchTool<Pickaxe>(me, "Pickaxe", has);
    if (has) co_await FetchTool<Shovel>(me, "Shovel", has);
    me.Note(doing);
}

bool HasDiggingTools(const Worker& me) {
    bool hasShovel = false, hasPickaxe = false;
    for (const HeldItem* item : GameObject::FindAll<HeldItem>()) {
        if (item->holder != &me.Hands() || item->IsBroken()) continue;
        hasShovel |= dynamic_cast<const Shovel*>(item) != nullptr;
        hasPickaxe |= dynamic_cast<const Pickaxe*>(item) != nullptr;
    }
    return hasShovel && hasPickaxe;
}

// On the pit's floor, as near as the worker can get
bool FindStand(Worker& me, Vector3 place, Vector3& stand) {
    float nearest = ArmReach;
    if (IsNearSleeper(me, place)) return false;
    for (int tries = 0; tries < 40; ++tries) {
        Vector3 aside =
                    Quaternion::Euler(0, me.random.Float(0, 360), 0).Forward() * me.random.Float(0.5f, 2.5f),
                hit;
        auto ground = Navigation::Sample({place.x + aside.x, -1.5f, place.z + aside.z}, 0.4f);
        if (!ground || Vector3(ground->x, 0, ground->z).Length() < Cup) continue;
        Vector3 way = place - (*ground + Eyes);
        if (way.Length() >= nearest || WorkAhead(*ground + Eyes, way.Normalized(), hit) == Work::None)
            continue;
        nearest = way.Length();
        stand = *ground;
    }
    return nearest < ArmReach;
}

// Straight through shell and flesh to that place
Routine Bore(Worker& me, Vector3 stand, Vector3 place, double seconds, std::function<bool()> isDone) {
    constexpr int MostMisses = 6; // loose pieces may be in front of it
    int misses = 0;
    bool helps = true;
    co_await me.Keep([](HeldItem& item) { // otherwise there is no room for the tools
        return dynamic_cast<Shovel*>(&item) || dynamic_cast<Pickaxe*>(&item) || dynamic_cast<Chisel*>(&item);
    });
    const bool isOnFloor =
        Navigation::Sample(stand, 0.6f).has_value(); // there is no way back to a hole in the egg
    if (isOnFloor) co_await me.WalkTo(stand, 0.2f);
    for (double end = Time::Now() + seconds; Time::Now() < end && me.IsFit() && !isDone();) {
        if (isOnFloor && Distance(me.Feet(), stand) > 0.6f) co_await me.WalkTo(stand, 0.2f);
        co_await Strike(me, place + me.random.InSphere() * (0.15f * float(misses + 1)), helps);
        misses = helps ? 0 : misses + 1;
        if (misses > MostMisses) break;
        co_await NextFrame{};
    }
}

namespace {
// A hole shows what is inside. Where others are already open, there is less shell to break.
Routine Dig(Worker& me) {
    Vector3 stand, place, hit;
    bool isFound = false;
    for (int tries = 0; tries < 30 && !isFound; ++tries) {
        float side = me.eggSide + me.random.Float(-1, 1) * (tries < 10 ? 40 : 180);
        place = Quaternion::Euler(0, side, 0).Forward() * me.random.Float(0.5f, 3) +
                Vector3::Up() * me.random.Float(0.5f, 2.8f);
        isFound = FindStand(me, place, stand);
    }
    if (!isFound) co_return;
    me.eggSide = Atan2(stand.x, stand.z) * RadToDeg;
    me.Note("digs");
    co_await Bore(me, stand, place, 25, [&] {
        Vector3 way = place - me.Eyes();
        return WorkAhead(me.Eyes(), way.Normalized(), hit) == Work::None ||
               Distance(hit, me.Eyes()) > way.Length();
    });
}

// Deposits that the scanner has shown, or that are visible in the wall
bool IsWanted(const Worker& me, const TerrainDepositManager& egg, const Deposit& deposit) {
    const TerrainDepositType& kind = egg.KindOf(deposit);
    if (IsLeftAlone(kind.resourceType) || kind.staticFixture || !kind.canDislodge) return false;
    return deposit.state == DepositState::Exposed ||
           (deposit.state == DepositState::Hidden && me.finds.contains(deposit.id));
}

// The nearest first. A worker who knows where to find what the order asks for leaves the rest alone.
std::vector<const Deposit*> Wanted(const Worker& me, const TerrainDepositManager& egg) {
    const WorkOrderStep* order = DailyTaskManager::Instance()->CurrentStep();
    const bool isSearching = KnowsFind(me).has_value();
    std::vector<const Deposit*> wanted;
    for (const Deposit& deposit : egg.Deposits()) {
        const bool isAsked = order && order->Resource() == egg.KindOf(deposit).resourceType;
        if ((isAsked || !isSearching) && IsWanted(me, egg, deposit)) wanted.push_back(&deposit);
    }
    std::ranges::sort(wanted, {},
                      [&](const Deposit* each) { return Distance(egg.ToWorld(*each), me.Eyes()); });
    return wanted;
}

Routine DigOut(Worker& me) {
    auto& egg = *GameObject::Find<TerrainDepositManager>();
    std::vector<const Deposit*> wanted = Wanted(me, egg);
    Vector3 stand;
    auto found = std::ranges::find_if(
        wanted, [&](const Deposit* each) { return FindStand(me, egg.ToWorld(*each), stand); });
    if (found == wanted.end()) co_return;
    const int id = (*found)->id;
    const Vector3 place = egg.ToWorld(**found);
    me.Note("digs something out");
    co_await Bore(me, stand, place, 100, [&] {
        return std::ranges::none_of(egg.Deposits(),
                                    [&](const Deposit& each) { return each.id == id && each.IsInGround(); });
    });
    auto isIt = [id](const HeldItem& item) {
        auto* deposit = dynamic_cast<const FreedDeposit*>(&item);
        return deposit && deposit->DepositId == id && !deposit->IsDormant();
    };
    bool has = false;
    co_await me.Take(isIt, has);
}
}

// Whether there is room for a body there and on the way to it, even when coming from higher up. Low obstacles are
// stepped over.
static constexpr float BodyRadius = 0.31f;
static float RoomHeight(const Worker& me, Vector3 feet) { return 1.84f + Max(me.Feet().y - feet.y, 0); }
static bool IsRoomClear(const Worker& me, Vector3 feet) {
    constexpr float Step = 0.38f, Apart = 0.25f;
    const Vector3 way = Vector3(me.Feet().x, feet.y, me.Feet().z) - feet;
    for (float left = 0; left < way.Length(); left += Apart) {
        Vector3 place = feet + way.Normalized() * left;
        if (Physics::CheckCapsule(place + Vector3(0, Step + BodyRadius, 0),
                                  place + Vector3(0, RoomHeight(me, feet) - BodyRadius, 0), BodyRadius,
                                  FirmLayers(), Physics::Triggers::Ignore))
            return false;
    }
    return true;
}

// So that somebody can stand there
Routine ClearRoom(Worker& me, Vector3 feet, double seconds) {
    constexpr bool SparesGrubs = false; // there are enough of them
    bool helps = true;
    for (double end = Time::Now() + seconds; Time::Now() < end && helps && me.IsFit();) {
        if (IsRoomClear(me, feet)) co_return;
        Vector3 place, aim;
        bool isFound = false;
        for (int looks = 0; looks < 60 && !isFound; ++looks) {
            Vector3 way = (me.Feet() - feet) * me.random.Float(0, 0.8f);
            Vector3 aside = me.random.OnSphere() * BodyRadius;
            aim =
                feet + Vector3(way.x + aside.x, me.random.Float(0.4f, RoomHeight(me, feet)), way.z + aside.z);
            way = aim - me.Eyes();
            isFound = WorkAhead(me.Eyes(), way.Normalized(), place) != Work::None &&
                      Distance(place, me.Eyes()) < way.Length();
        }
        if (!isFound) co_return;
        co_await Strike(me, aim, helps, SparesGrubs);
    }
}

// As deep as the worker can reach
static Routine DigHole(Worker& me, Vector3 aim, bool& hasDug) {
    constexpr int Deepest = 12; // blows
    bool helps = true;
    hasDug = false;
    for (int blows = 0; blows < Deepest && helps && me.IsFit(); ++blows) {
        co_await Strike(me, aim + me.random.InSphere() * 0.1f, helps);
        hasDug |= helps;
    }
}

// Out of the wall, if it is wanted and within reach
Routine TakeWhatShows(Worker& me, bool& has) {
    auto& egg = *GameObject::Find<TerrainDepositManager>();
    has = false;
    for (const Deposit* deposit : Wanted(me, egg)) {
        if (Distance(egg.ToWorld(*deposit), me.Eyes()) > ArmReach) continue;
        const int id = deposit->id;
        auto isIt = [id](const FreedDeposit& each) {
            return each.DepositId == id && !each.IsDormant() && each.CanBeCarried();
        };
        bool hasDug = false;
        co_await DigHole(me, egg.ToWorld(*deposit), hasDug);
        if (std::ranges::any_of(GameObject::FindAll<FreedDeposit>(), [&](auto* each) { return isIt(*each); }))
            co_await me.Take(
                [isIt](HeldItem& item) {
                    auto* found = dynamic_cast<FreedDeposit*>(&item);
                    return found && isIt(*found);
                },
                has);
        co_return;
    }
}

static const Vector3 Middle{0, -0.2f, 0};

bool IsInEgg(const Worker& me) {
    Vector3 feet = me.Feet();
    return feet.y > Middle.y - 0.5f && feet.Flat().Length() < 1.2f;
}

// The easiest way up is between two of the cup's ribs.
Vector3 WayInto() {
    constexpr float Rib = 45;
    return Quaternion::Euler(0, Rib * (0.5f + 2 * float(Player::Local()->playerController->index)), 0)
        .Forward();
}

// Onto the cup, where the egg is opened from below
Routine EnterEgg(Worker& me, bool& isThere) {
    if ((isThere = IsInEgg(me))) co_return;
    const Vector3 start = WayInto() * 2.6f - Vector3(0, 1.5f, 0);
    for (int tries = 0; tries < 3 && !IsInEgg(me); ++tries) {
        const bool isOnRim = IsInFlesh(me);
        if (isOnRim) {
            co_await ClearRoom(me, Middle, 40);
        } else {
            for (float distance : {2.6f, 1.9f, 1.2f, 0.5f}) { // some of them by jumping
                co_await me.WalkTo(start, 0.2f);              // the worker may have fetched a tool elsewhere
                co_await ClearRoom(me, WayInto() * distance + Vector3(0, -0.2f, 0), 40);
            }
        }
        // Otherwise it was thrown out, or called away.
        if (isOnRim || Distance(me.Feet(), start) < 1) co_await me.StepTo(Middle, isThere);
        if (!IsInEgg(me) && me.IsFit() && IsCupHeaped()) co_await FillBucket(me, {});
    }
    isThere = IsInEgg(me);
}

namespace {
Routine DigAround(Worker& me, Vector3 ahead, double seconds) {
    constexpr float Fall = 1.5f; // or the way to a tool that slipped from the worker's hands
    constexpr int MostMisses = 20;
    const Vector3 stand = me.Feet();
    bool hasDug = false, has = false;
    int misses = 0; // in a row: everything within reach is dug, or no tool is left
    for (double end = Time::Now() + seconds; Time::Now() < end && me.IsFit();) {
        if (misses > MostMisses || Distance(me.Feet(), stand) > Fall) break;
        co_await TakeWhatShows(me, has);
        if (has) break;
        Vector3 way = (ahead + me.random.InSphere()).Normalized();
        co_await DigHole(me, me.Eyes() + way * 2, hasDug);
        misses = hasDug ? 0 : misses + 1;
        co_await NextFrame{};
    }
}

using WayUp = Routine (*)(Worker& me, bool& isThere);

Routine DigFrom(Worker& me, WayUp climb, std::string where, Vector3 ahead, double seconds, bool& isThere) {
    me.Note("goes to dig " + where);
    co_await me.Take<Pickaxe>(isThere);
    if (isThere) co_await me.Take<Shovel>(isThere);
    if (isThere) co_await climb(me, isThere);
    if (!isThere) co_return;
    me.Note("digs " + where);
    co_await DigAround(me, ahead, seconds);
}

// More is within reach there than from the ground.
Routine DigFromScaffold(Worker& me) {
    bool isUp = false;
    co_await DigFrom(me, ClimbScaffold, "from the scaffold", {0, 0, 1}, 90, isUp);
    if (isUp && !Navigation::Sample(me.Feet(), 1)) co_await me.ComeDown();
}

Routine DigFromCup(Worker& me) {
    bool isIn = false;
    co_await DigFrom(me, EnterEgg, "inside the egg", {0, 0.6f, 0}, 60, isIn);
}

// Up through whatever has been opened there
Routine StrikeYolk(Worker& me) {
    bool isReady = false;
    me.Note("goes to the yolk");
    co_await TakeDiggingTools(me, isReady);
    if (isReady) co_await EnterEgg(me, isReady);
    me.Note("strikes at the yolk");
    const YolkSpecimen* yolk = GameObject::Find<YolkSpecimen>();
    Vector3 place = yolk ? yolk->transform.Position() : Vector3(0, 4.1f, 0);
    auto isOver = [&] {
        return yolk &&
               (!GameObject::Find<YolkSpecimen>() || !DailyTaskManager::AsksFor(WorkOrderVerb::FindYolk));
    };
    co_await Bore(me, me.Feet(), place, 30, isOver);
    if (!yolk || isOver()) co_return;
    co_await me.Take<Pickaxe>(isReady);
    me.HoldButton("leftButton");
    for (double end = Time::Now() + 12; Time::Now() < end && me.IsFit() && !isOver();) { // it hangs high up
        me.TurnTo(place);
        me.Hold(Key::Space, Repeat(float(Time::Now()), 1) < 0.3f);
        co_await NextFrame{};
    }
    me.Hold(Key::Space, false);
    me.HoldButton("leftButton", false);
}
}
static Chore s_dig("digs", {.digger = 6}, Dig);
static Chore s_digOut("digs something out", {.digger = 5}, DigOut);
static Chore s_strikeYolk("strikes the yolk", {}, StrikeYolk);
static Chore s_digFromScaffold("digs from the scaffold", {}, DigFromScaffold);
static Chore s_digFromCup("digs inside the egg", {}, DigFromCup);
