// What saved worlds keep of burst pipes and the water from them
#include "engine/base/Log.h"
#include "engine/objects/GameObject.h"
#include "game/events/damage/BurstPipe.h"
#include "game/events/damage/LabFlood.h"
#include "game/save/SavePart.h"

#include <algorithm>

namespace {
struct AllBurstPipesSaveData {
    std::vector<BurstPipeSaveData> pipes;
    float floodDepth = 0;
    RECORD(AllBurstPipesSaveData);
};
DESCRIBE_RECORD(AllBurstPipesSaveData, pipes, floodDepth)

std::optional<AllBurstPipesSaveData> CapturePipes() {
    AllBurstPipesSaveData all;
    for (const BurstPipe* pipe : BurstPipe::All()) {
        BurstPipeSaveData data = pipe->GetSaveData();
        if (!data.pipeId.empty())
            all.pipes.push_back(data);
        else if (data.everBurst)
            LogWarning("[BurstPipe] '{}' is damaged but has no 'saveId'", pipe->gameObject.name);
    }
    if (const LabFlood* flood = LabFlood::Instance()) all.floodDepth = flood->ServerDepth();
    return all;
}

void RestorePipes(const AllBurstPipesSaveData* all) {
    std::vector<BurstPipe*> pipes = BurstPipe::All();
    for (BurstPipe* pipe : pipes) pipe->LoadSaveData({});
    for (const BurstPipeSaveData& data : all ? all->pipes : std::vector<BurstPipeSaveData>()) {
        if (data.pipeId.empty()) continue;
        auto pipe = std::ranges::find(pipes, data.pipeId, &BurstPipe::SaveId);
        if (pipe != pipes.end())
            (*pipe)->LoadSaveData(data);
        else
            LogWarning("[BurstPipe] save has damage for pipe '{}', no pipe in scene has that id",
                       data.pipeId);
    }
    // Water without a leak would drain at once.
    bool leaks = BurstPipe::AnyLeaking();
    if (LabFlood* flood = LabFlood::Instance())
        flood->ServerRestore(leaks && all ? all->floodDepth : 0, leaks);
}

SavePart s_damage(SaveMember::burstPipes, &CapturePipes, &RestorePipes);
}
