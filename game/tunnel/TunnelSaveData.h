// What a world's save keeps of its tunnels
#pragma once

#include "engine/data/Type.h"

#include <string>
#include <vector>

struct TunnelSaveData {
    std::string tunnelId;
    std::string density; // empty if nobody has dug there
    std::vector<int> removedDeposits;
    RECORD(TunnelSaveData);
};

struct AllTunnelsSaveData {
    std::vector<TunnelSaveData> tunnels; // the ones that have been dug
    RECORD(AllTunnelsSaveData);
};
