#include "game/deposits/NestedEgg.h"

#include "engine/base/Log.h"
#include "engine/math/Random.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "engine/physics/Rigidbody.h"
#include "game/broadcast/PADirector.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/deposits/TerrainDepositType.h"
#include "game/services/Achievements.h"

#include <algorithm>

DESCRIBE_RECORD(NestedEgg::LootEntry, deposit, item, weight, minCount, maxCount)
COMPONENT_CLASS(NestedEgg) {
    FIELDS(strikesToBreak, foundAnnouncementId, loot, minRolls, maxRolls, wearMin, wearMax, spillRadius,
           spillSpeed, spillUpwardBias, lootMaxDepenetrationSpeed);
}

static int DrawCount(int min, int max) { return Dice().Int(min, std::max(min, max) + 1); }

void NestedEgg::ServerOnBreak(Connection* striker) {
    SpillLoot(transform.Position());
    DailyTaskManager::ServerReport(WorkOrderVerb::BurstArterySacks, 1);
    PADirector::ServerAnnounceOnce(foundAnnouncementId);
    Achievements::ServerGrant(striker, "ARTERY_SACK");
}

void NestedEgg::SpillLoot(Vector3 at) const {
    if (std::ranges::none_of(loot, &LootEntry::IsUsable))
        return LogError("NestedEgg '{}' has no usable loot entries", gameObject.name);
    auto weight = [](const LootEntry& entry) { return entry.IsUsable() ? entry.weight : 0; };
    for (int rolls = DrawCount(minRolls, maxRolls); rolls > 0; --rolls) {
        const LootEntry& entry = *PickByWeight(loot, Dice().Value(), weight);
        for (int count = DrawCount(entry.minCount, entry.maxCount); count > 0; --count) SpawnOne(entry, at);
    }
}

void NestedEgg::SpawnOne(const LootEntry& entry, Vector3 at) const {
    Random& random = Dice();
    Vector3 place = at + random.InSphere() * spillRadius;
    Quaternion rotation = Quaternion::LookRotation(random.OnSphere(), random.OnSphere());
    Vector3 direction = (random.OnSphere() + Vector3::Up() * spillUpwardBias).Normalized();
    HeldItem* item = nullptr;
    if (entry.deposit) {
        item = FreedDeposit::ServerSpawnLoose(entry.deposit.get(), place, rotation, direction, spillSpeed);
        DailyTaskManager::ServerReportResource(WorkOrderVerb::FindDeposits, entry.deposit->resourceType, 1);
    } else {
        item = Instantiate(entry.item->gameObject, place, rotation).Get<HeldItem>();
        NetworkServer::Spawn(item->gameObject);
        item->ServerSetDurabilityFraction(random.Float(wearMin, wearMax));
    }
    auto* body = item ? item->gameObject.Get<Rigidbody>() : nullptr;
    if (!body) return;
    body->maxDepenetrationSpeed = lootMaxDepenetrationSpeed;
    if (!body->IsKinematic()) body->SetVelocity(direction * spillSpeed);
}
