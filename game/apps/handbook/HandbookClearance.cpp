#include "game/apps/handbook/HandbookClearance.h"

#include "engine/base/Log.h"
#include "engine/net/NetworkServer.h"
#include "engine/objects/GameObject.h"
#include "engine/objects/Peer.h"
#include "game/daycycle/DailyTaskManager.h"
#include "game/events/EventDirector.h"
#include "game/save/SavePart.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/terrain/TerrainTypeRegistry.h"

DESCRIBE_RECORD(HandbookClearanceSaveData, revealed)
COMPONENT_CLASS(HandbookClearance) {}

void HandbookClearance::Awake() {
    if (*s_instance) LogError("[HandbookClearance] More than one in the scene");
    *s_instance = this;
}

std::string HandbookClearance::LayerId(ResourceType layer) {
    return std::string("layer:") + TypeOf<ResourceType>().Names()[size_t(layer)];
}

// What the crew goes through

void HandbookClearance::OnServerStart() {
    EventDirector::ServerEventBegan().Add(
        this, [this](const std::string& id, bool) { ServerReveal(EventKey(id)); });
    EggTerrainSync::ServerMinedLayer().Add(this, [this](int typeId, Vector3) { RevealLayer(typeId); });
    EggTerrainSync::ServerMinedLayerSubstantial().Add(this, [this](int typeId) { RevealLayer(typeId); });
}

void HandbookClearance::RevealLayer(int typeId) {
    const auto* registry = GameObject::Find<TerrainTypeRegistry>();
    const std::shared_ptr<TerrainType> type = registry ? registry->GetType(typeId) : nullptr;
    if (type) ServerReveal(LayerId(type->resourceType));
}

void HandbookClearance::ServerReveal(const std::string& id) {
    SERVER_ONLY();
    if (!id.empty()) _revealed.Add(id);
}

// A crew that was sent for something may read what it is.
bool HandbookClearance::IsLayerCleared(ResourceType layer) const {
    if (_revealed.Contains(LayerId(layer))) return true;
    const DailyTaskManager* tasks = DailyTaskManager::Instance();
    for (int i = 0; tasks && i <= tasks->StepIndex(); ++i) {
        const WorkOrderStep* step = tasks->StepAt(i);
        if (!step) break;
        if (step->resource == layer) return true;
    }
    return false;
}

// Saving

HandbookClearanceSaveData HandbookClearance::GetSaveData() const {
    HandbookClearanceSaveData data;
    for (const std::string& id : _revealed) data.revealed.push_back(id);
    return data;
}

void HandbookClearance::LoadSaveData(const HandbookClearanceSaveData& data) {
    SERVER_ONLY();
    _revealed.Clear();
    for (const std::string& id : data.revealed) ServerReveal(id);
}

static SavePart s_handbook(SaveMember::handbookClearance, &HandbookClearance::Instance);
