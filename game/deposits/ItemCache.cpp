#include "game/deposits/ItemCache.h"

#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/physics/Rigidbody.h"
#include "game/save/SaveManager.h"

COMPONENT_CLASS(ItemCache) { FIELDS(itemPrefab, spawnPoints, maxDepenetrationSpeed); }

void ItemCache::OnServerStart() {
    Super::OnServerStart();
    StartRoutine(ServerSpill());
}

Routine ItemCache::ServerSpill() {
    do co_await NextFrame{};
    while (SaveManager::LoadInProgress());
    StopManagerChecks();
    for (const Ref<GameObject>& point : spawnPoints) {
        if (!itemPrefab || !point) continue;
        GameObject& item =
            Instantiate(itemPrefab->gameObject, point->transform.Position(), point->transform.Rotation());
        NetworkServer::Spawn(item);
        if (auto* body = item.Get<Rigidbody>()) body->maxDepenetrationSpeed = maxDepenetrationSpeed;
    }
    co_await NextFrame{};
    Destroy(gameObject);
}
