// What the crew may read in the facility's handbook: the layers it has mined or was sent for, and the events that it
// has been through. The rest is blacked out.
#pragma once

#include "engine/net/NetworkComponent.h"
#include "engine/objects/Singleton.h"
#include "game/words/ResourceType.h"

struct HandbookClearanceSaveData {
    std::vector<std::string> revealed;
    RECORD(HandbookClearanceSaveData);
};

class HandbookClearance : public NetworkComponent, public Singleton<HandbookClearance> {
    COMPONENT(HandbookClearance, NetworkComponent);

public:
    static std::string LayerId(ResourceType layer); // "layer:EggTissue"
    static std::string EventKey(std::string_view eventId) { return "event:" + std::string(eventId); }
    void ServerReveal(const std::string& id);

    bool IsLayerCleared(ResourceType layer) const;
    bool IsEventCleared(std::string_view eventId) const { return _revealed.Contains(EventKey(eventId)); }

    HandbookClearanceSaveData GetSaveData() const;
    void LoadSaveData(const HandbookClearanceSaveData& data);

protected:
    void Awake() override;
    void OnServerStart() override;

private:
    void RevealLayer(int typeId);

    SyncSet<std::string> _revealed{this};
};
