#include "game/economy/ResourceData.h"

#include "engine/objects/Assets.h"
#include "engine/objects/Peer.h"

DESCRIBE_RECORD(ResourceData, resourceType, centsPerUnit, icon, collectSound)

static PeerLocal<std::vector<std::shared_ptr<ResourceData>>> s_all;

const ResourceData* ResourceData::Find(ResourceType type) {
    if (s_all->empty()) *s_all = Assets::LoadAll<ResourceData>("Resources");
    for (const auto& data : *s_all)
        if (data->resourceType == type) return data.get();
    return nullptr;
}
