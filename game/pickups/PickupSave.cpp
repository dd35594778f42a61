/*
 * Connects the pickup manager to the save system: Capture reads its data, and Restore hands saved
 * data back to it.
 */
#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/pickups/ResourcePickupManager.h"
#include "game/save/SavePart.h"

static std::optional<ResourcePickupSaveData> Capture() {
    if (const ResourcePickupManager* pickups = ResourcePickupManager::Instance())
        return pickups->GetSaveData();
    return {};
}
static void Restore(const ResourcePickupSaveData* data) {
    // Without saved pickups, the manager is left as it is.
    if (!data) return;
    ResourcePickupManager* pickups = ResourcePickupManager::Instance();
    if (!pickups) return LogError("[SaveManager] ResourcePickupManager.Instance is null");
    pickups->LoadSaveData(*data);
}
static SavePart s_pickups(SaveMember::pickups, &Capture, &Restore);
