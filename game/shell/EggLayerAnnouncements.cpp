#include "game/shell/EggLayerAnnouncements.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/broadcast/PADirector.h"
#include "game/shell/EggShellSync.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/terrain/TerrainTypeRegistry.h"

DESCRIBE_RECORD(EggLayerAnnouncements::LayerEntry, type, announcementId)
COMPONENT_CLASS(EggLayerAnnouncements) { FIELDS(registry, shellPeeledAnnouncement, layers); }

void EggLayerAnnouncements::Awake() {
    if (!registry) LogError("EggLayerAnnouncements '{}': 'registry' is not assigned", gameObject.name);
    if (layers.empty()) LogError("EggLayerAnnouncements '{}': no layer entries", gameObject.name);
}

// The server's events: nobody else hears of them.
void EggLayerAnnouncements::OnEnable() {
    EggShellSync::ServerShellPeeled().Add(
        this, [this](Vector3) { PADirector::ServerAnnounceOnce(shellPeeledAnnouncement); });
    EggTerrainSync::ServerMinedLayer().Add(this, [this](int type, Vector3) { OnLayerMined(type); });
    EggTerrainSync::ServerMinedLayerSubstantial().Add(this, [this](int type) { OnLayerMined(type); });
}

void EggLayerAnnouncements::OnDisable() {
    EggShellSync::ServerShellPeeled().Remove(this);
    EggTerrainSync::ServerMinedLayer().Remove(this);
    EggTerrainSync::ServerMinedLayerSubstantial().Remove(this);
}

void EggLayerAnnouncements::OnLayerMined(int typeId) {
    const TerrainType* mined = registry ? registry->GetType(typeId).get() : nullptr;
    for (const LayerEntry& layer : layers)
        if (mined && layer.type.get() == mined) return PADirector::ServerAnnounceOnce(layer.announcementId);
}
