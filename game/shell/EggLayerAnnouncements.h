// Makes the announcer comment when the crew first reaches a layer of the egg, and when it first peels the shell.
#pragma once

#include "engine/objects/Component.h"

#include <memory>
#include <string>
#include <vector>

class TerrainTypeRegistry;
struct TerrainType;

class EggLayerAnnouncements : public Component {
    COMPONENT(EggLayerAnnouncements, Component);

public:
    struct LayerEntry {
        std::shared_ptr<TerrainType> type;
        std::string announcementId;
        RECORD(LayerEntry);
    };

    Ref<TerrainTypeRegistry> registry;
    std::string shellPeeledAnnouncement = "ShellPeeled";
    std::vector<LayerEntry> layers; // if a type is listed twice, the first entry counts

protected:
    void Awake() override;
    void OnEnable() override;
    void OnDisable() override;

private:
    std::string AnnouncementOf(int typeId) const; // empty if there is none
    void OnLayerMined(int typeId);
};
