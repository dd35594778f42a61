// Work at the egg: breaking and peeling its shell, digging its flesh, and gathering and selling what falls off
#include "engine/navigation/Navigation.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Time.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "game/creatures/Grub.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/deposits/FreedDeposit.h"
#include "game/facility/BadgeReader.h"
#include "game/machines/DepositMachine.h"
#include "game/machines/ShreddingMachine.h"
#include "game/pickups/ResourcePickup.h"
#include "game/player/Player.h"
#include "game/player/items/PlayerItemHolder.h"
#include "game/shell/EggShellManager.h"
#include "game/simulations/testing/Chore.h"
#include "game/simulations/testing/Worker.h"
#include "game/simulations/testing/chores/Skills.h"
#include "game/terrain/EggTerrain.h"
#include "game/tools/Bucket.h"
#include "game/tools/Chisel.h"
#include "game/tools/Maddock.h"
#include "game/tools/Pickaxe.h"
#include "game/tools/Shovel.h"

// Within reach from the pit's floor, at first where the worker was before
static bool FindSpot(Worker& me, bool ofShell, Vector3& target) {
    for (int tries = 0; tries < 24; ++tries) {
        // The first twelve tries stay within 6 degrees of the worker's side, the other twelve
        // around a new random one. That new side is remembered even if they all fail.
        if (tries == 12) me.eggSide = me.random.Float(0, 360);
        Vector3 outward = Quaternion::Euler(0, me.eggSide + me.random.Float(-6, 6), 0).Forward();
        RaycastHit hit;
        // The ray starts 10 m out and runs inwards to the egg's axis, so it meets the outermost
        // surface on that side.
        if (!Physics::Raycast(outward * 10 + Vector3(0, me.random.Float(0.2f, 1.2f), 0), -outward, hit, 10))
            continue;
        bool isShell = hit.collider->gameObject.Get<EggShellChunk>();
        // Skips shell when flesh is wanted and the other way round, and also whatever else is in
        // the way, such as a tool lying around.
        if (ofShell != isShell || (!isShell && !hit.collider->gameObject.GetInParents<EggTerrain>()))
            continue;
        target = hit.point;
        return true;
    }
    return false;
}

static Routine WalkToEgg(Worker& me, Vector3 target, bool& isNear) {
    // The egg stands at the origin, so the flattened target is also the direction away from it.
    // For a target at (2, 0.5, 0) the worker goes to (3.6, -1.5, 0), on the pit's floor.
    Vector3 outward = target.Flat().Normalized();
    co_await me.WalkTo(Vector3(target.x, -1.5f, target.z) + outward * 1.6f);
    // Measured after the walk, which may have ended short of its goal. Callers strike only if this
    // is true.
    isNear = Distance(me.Eyes(), target) < 2.5f;
}

static Routine BreakShell(Worker& me) {
    bool isReady = false;
    Vector3 target;
    // Looked for first, so that no pickaxe is fetched when no shell is in reach.
    if (!FindSpot(me, true, target)) co_return;
    me.Note("fetches a pickaxe");
    co_await me.Take<Pickaxe>(isReady);
    if (!isReady) co_return;
    me.Note("breaks shell");
    co_await WalkToEgg(me, target, isReady);
    if (isReady) co_await me.Strike(target, "leftButton", me.random.Float(4, 12));
}

static Routine PeelShell(Worker& me) {
    auto& shell = *GameObject::Find<EggShellManager>();
    std::vector<int> loose;
    shell.CollectPeelableChunkIds(loose);
    // Keeps the chunks between -0.3 and 1.8 m, which can be worked on from the pit's floor.
    std::erase_if(loose, [&](int id) {
        float height = shell.PeelableChunk(id)->WorldCenter().y;
        return height > 1.8f || height < -0.3f;
    });
    if (loose.empty()) co_return;
    bool isReady = false;
    me.Note("fetches a tool to peel");
    co_await me.Take(
        [](HeldItem& item) { return dynamic_cast<Chisel*>(&item) || dynamic_cast<Maddock*>(&item); },
        isReady);
    // Looked up again by its id, as somebody else may have peeled it while the worker fetched the
    // tool.
    const EggShellChunk* chunk = shell.PeelableChunk(loose[size_t(me.random.Int(0, int(loose.size())))]);
    if (!isReady || !chunk) co_return;
    Vector3 target = chunk->WorldCenter();
    me.Note("peels shell");
    co_await WalkToEgg(me, target, isReady);
    // Either tool will do, but a maddock peels with the right button and a chisel with the left.
    // The hands are asked again, as the tool may have been lost on the way.
    const HeldItem* tool = me.Hands().CurrentItem();
    if (isReady && tool)
        co_await me.Strike(target, dynamic_cast<const Maddock*>(tool) ? "rightButton" : "leftButton", 5);
}

// What is dug from the scaffold stays up there.
static bool LiesOnScaffold(Vector3 place) { return place.y > 1 && IsInReachOfScaffold(place); }

// Under the egg, beyond the navigation map, but within reach from the pit's floor
static bool LiesOnCup(Vector3 place) {
    constexpr float Rim = 1.9f;
    // A piece at (1, 0.5, 1) is 1.41 m from the axis and counts; one at (1.5, 0, 1.5) is 2.12 m
    // away and doesn't.
    return Abs(place.y) < 1 && place.Flat().Length() < Rim;
}
bool IsCupHeaped() {
    // A single piece is enough, of whatever type.
    return std::ranges::any_of(GameObject::FindAll<ResourcePickup>(), [](const ResourcePickup* piece) {
        return LiesOnCup(piece->transform.Position());
    });
}

// On the piece's own side, half a metre outside the rim: for a piece at (1.5, 0.2, 0) that is
// (2.4, -1.5, 0).
static Vector3 StandBefore(Vector3 onCup) { return onCup.Flat().Normalized() * 2.4f - Vector3(0, 1.5f, 0); }

// Intact shell can be in front of it.
static bool CanGather(const Worker& me, Vector3 place) {
    // These two places have to be sorted out before the last line, which asks for a way on foot to
    // the piece itself. Here it is enough to see it from where the worker would stand.
    if (LiesOnScaffold(place)) return IsInSightOfScaffold(place);
    if (LiesOnCup(place)) return Worker::IsInSight(StandBefore(place) + Eyes, place);
    return me.CanReach(place);
}

// The nearest piece of this type, or of any, that the worker can get to; those on the ground first
static ResourcePickup* FindPiece(const Worker& me, std::optional<ResourceType> type) {
    // Only the nearest eight are tested for sight and reach. No result can therefore also mean
    // that a piece within reach comes later in the list.
    constexpr size_t Looks = 8;
    constexpr float Climb = 20; // in metres, as long as the way up takes
    std::vector<ResourcePickup*> pieces = GameObject::FindAll<ResourcePickup>();
    std::erase_if(pieces, [&](const ResourcePickup* piece) {
        bool fits = !type || piece->Type == *type;
        Vector3 place = piece->transform.Position();
        // Anything higher than 1 m has to lie on the scaffold, or nobody could get to it.
        return piece->Id < 0 || !fits || (place.y > 1 && !LiesOnScaffold(place));
    });
    std::ranges::sort(pieces, {}, [&](const ResourcePickup* piece) {
        Vector3 place = piece->transform.Position();
        // From below, a piece 3 m away on the scaffold counts as 23 m, so one 20 m away on the
        // ground comes first. For a worker already up there it stays at 3 m.
        return Distance(me.Feet(), place) + (LiesOnScaffold(place) && !IsAtScaffoldsEdge(me) ? Climb : 0);
    });
    for (ResourcePickup* piece : std::span(pieces).first(std::min(pieces.size(), Looks)))
        if (CanGather(me, piece->transform.Position())) return piece;
    return nullptr;
}

// Identifies the worker at the machine with the badge, so that the machine knows whom to pay.
static Routine SignIn(Worker& me, PayingMachine& machine, bool& isIn) {
    auto* reader = machine.gameObject.GetInChildren<BadgeReader>();
    // Set before the first way out, so a reader that already has a badge counts as a failure.
    isIn = false;
    if (reader->HasBadge()) co_return;
    Vector3 front = reader->transform.Position() + reader->transform.Forward() * 0.9f;
    // Takes the height from the machine, as the reader may hang well above the floor.
    co_await me.WalkTo({front.x, machine.transform.Position().y, front.z});
    co_await me.Use(reader, isIn);
}
static Routine Sell(Worker& me, PayingMachine& machine, Vector3 place, Vector3 belt) {
    bool isIn = false;
    if (dynamic_cast<Grub*>(me.Hands().CurrentItem())) // there is no time, and a friend may have signed in
        isIn = machine.gameObject.GetInChildren<BadgeReader>()->HasBadge();
    // With a grub in the hands, a badge that is already in the reader will do, whoever it belongs
    // to. In all other cases the worker has to sign in, and without success nothing is thrown in.
    if (!isIn) co_await SignIn(me, machine, isIn);
    if (!isIn) co_return;
    // Where to stand and where to look are given in the machine's own coordinates, so they hold
    // wherever it is placed and however it is turned.
    co_await me.WalkTo(machine.transform.ToWorldPoint(place));
    // Has to come before the key, so that the worker faces the belt when letting go.
    co_await me.LookAt(machine.transform.ToWorldPoint(belt));
    co_await me.Tap(Key::Q);
    co_await Seconds{double(me.random.Float(2, 5))};
}

static Routine SellBucket(Worker& me) {
    bool isReady = false;
    me.Note("fetches a full bucket");
    co_await me.Take(
        [](HeldItem& item) {
            auto* bucket = dynamic_cast<Bucket*>(&item);
            return bucket && bucket->CurrentUnits() > 0;
        },
        isReady);
    if (!isReady) co_return;
    me.Note("sells a bucket");
    co_await Sell(me, *GameObject::Find<DepositMachine>(), {1.9f, 0, 2.1f}, {1.9f, 0.9f, 0.62f});
}

Routine FillBucket(Worker& me, std::optional<ResourceType> type) {
    bool isReady = false;
    // A bucket in somebody's hands counts as well, so nobody buys another just because all are in
    // use.
    auto isThere = [&](const Bucket* bucket) {
        return bucket->holder || me.CanReach(bucket->transform.Position());
    };
    // The piece this bucket could take next, or null. A bucket that has something in it accepts
    // only more of the same: if it holds one type and another is asked for, there is none. An
    // empty bucket goes by the type asked for, or takes any.
    auto next = [&](const Bucket& bucket) -> ResourcePickup* {
        const std::optional<ResourceType> held = bucket.LockedType();
        return bucket.IsFull() || (type && held && held != type) ? nullptr
                                                                 : FindPiece(me, held ? held : type);
    };
    auto takesMore = [&](const Bucket* bucket) { return isThere(bucket) && next(*bucket); };
    const std::vector<Bucket*> buckets = GameObject::FindAll<Bucket>();
    // If no bucket can be reached, a new one is bought and the gathering goes on. If there are
    // buckets and pieces but none fit together, the worker only sells a bucket this time and
    // leaves the gathering for another turn.
    if (std::ranges::none_of(buckets, isThere)) // the egg has closed over the last one
        co_await Buy(me, "Bucket", isReady);
    else if (std::ranges::none_of(buckets, takesMore) && FindPiece(me, type)) // they contain something else
        co_return co_await SellBucket(me);
    me.Note("fetches a bucket");
    co_await me.Take(
        [&](HeldItem& item) {
            auto* bucket = dynamic_cast<Bucket*>(&item);
            return bucket && takesMore(bucket);
        },
        isReady);
    if (isReady) me.Note("goes to gather");
    for (int pieces = 0; pieces < 8 && isReady; ++pieces) {
        // The hands and the next piece are looked up in each round, since the last strike may have
        // filled the bucket or settled its type, and the bucket itself may be gone.
        Ref<Bucket> bucket = dynamic_cast<Bucket*>(me.Hands().CurrentItem());
        ResourcePickup* piece = bucket ? next(*bucket) : nullptr;
        if (!piece) break;
        const int units = bucket->CurrentUnits();
        Vector3 place = piece->GetWorldBounds().Center();
        if (LiesOnScaffold(place)) {
            // A climb that fails sets isReady to false, which skips the strike and ends the loop.
            if (!IsAtScaffoldsEdge(me)) co_await ClimbScaffold(me, isReady);
        } else if (LiesOnCup(place)) {
            co_await me.WalkTo(StandBefore(place), 0.2f);
        } else {
            co_await me.WalkTo(place, 1.4f);
        }
        if (isReady) co_await me.Strike(place, "leftButton", 1);
        // Striking doesn't always bring something in, so only a higher count is noted as
        // gathering.
        if (bucket && bucket->CurrentUnits() > units) me.Note("gathers");
    }
    // No navigation map within 1 m means that the worker is still up on the scaffold, where later
    // walks couldn't start.
    if (!Navigation::Sample(me.Feet(), 1)) co_await me.ComeDown();
}

Routine Shred(Worker& me) {
    bool isReady = false;
    me.Note("fetches something to shred");
    // CarryOff in the grubs' chores comes here with a grub already in the hands, which is why Sell
    // looks for one.
    co_await me.Take<FreedDeposit>(isReady);
    if (!isReady) co_return;
    me.Note("shreds");
    co_await Sell(me, *GameObject::Find<ShreddingMachine>(), {0.1f, 0, 2.2f}, {0.1f, 1.1f, 0.8f});
}

// So that others only need to throw in what they bring
static Routine StandBy(Worker& me) {
    auto& shredder = *GameObject::Find<ShreddingMachine>();
    bool isIn = false;
    co_await SignIn(me, shredder, isIn);
    if (!isIn) co_return;
    me.Note("stands by at the shredder");
    co_await me.HoldFor(Key::A, 0.3); // out of the way
    // Waits five minutes at most and asks once a second whether shredding is still wanted today.
    for (double end = Time::Now() + 300; Time::Now() < end && me.IsFit();) {
        if (!DailyTaskManager::AsksFor(WorkOrderVerb::ShredDeposits)) co_return;
        co_await Seconds{1};
    }
}

static Chore s_breakShell("breaks shell", {.opener = 6, .digger = 1}, BreakShell);
static Chore s_peelShell("peels shell", {.opener = 9, .digger = 1}, PeelShell);
// The empty type lets the worker gather whatever is nearest, while other callers can ask for a
// certain one.
static Chore s_fillBucket("gathers", {.digger = 6}, [](Worker& me) { return FillBucket(me, {}); });
static Chore s_sellBucket("sells", {.digger = 4}, SellBucket);
static Chore s_standBy("stands by", {}, StandBy);
static Chore s_shred("shreds", {.digger = 3}, Shred);
