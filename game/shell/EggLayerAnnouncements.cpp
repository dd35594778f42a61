#include "game/shell/EggLayerAnnouncements.h"

#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/broadcast/PADirector.h"
#include "game/broadcast/PAHistory.h"
#include "game/day/Day.h"
#include "game/shell/EggShellSync.h"
#include "game/terrain/EggTerrainSync.h"
#include "game/terrain/TerrainTypeRegistry.h"

#include <algorithm>

DESCRIBE_RECORD(EggLayerAnnouncements::LayerEntry, type, announcementId)
COMPONENT_CLASS(EggLayerAnnouncements) { FIELDS(registry, shellPeeledAnnouncement, layers); }

void EggLayerAnnouncements::Awake() {
    if (!registry) LogError("EggLayerAnnouncements '{}': 'registry' is not assigned", gameObject.name);
    if (layers.empty()) LogError("EggLayerAnnouncements '{}': no layer entries", gameObject.name);
}

// These events only happen on the server.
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

std::string EggLayerAnnouncements::AnnouncementOf(int typeId) const {
    const auto& type = registry->GetType(typeId);
    auto layer = std::ranges::find(layers, type, &LayerEntry::type);
    return type && layer != layers.end() ? layer->announcementId : "";
}

// One blast can open several layers, and not the uppermost first: each is announced once, from the outside in. Layers
// that have been overtaken are left out, and all of them once the crew has reached the yolk. Veins are always news.
void EggLayerAnnouncements::OnLayerMined(int typeId) {
    if (!registry || Day::HasEndBegun()) return;
    if (typeId >= registry->BandCount()) return PADirector::ServerAnnounceOnce(AnnouncementOf(typeId));
    if (PAHistory::TimesSaid("BreakYolk") > 0) return;
    int next = 0;
    for (int id = 0; id < registry->BandCount(); ++id)
        if (PAHistory::TimesSaid(AnnouncementOf(id)) > 0) next = id + 1;
    for (int id = next; id <= typeId; ++id) PADirector::ServerAnnounceOnce(AnnouncementOf(id));
}
