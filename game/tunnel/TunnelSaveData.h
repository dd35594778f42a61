// What a world's save knows of its tunnels.
#pragma once

#include "engine/data/Type.h"

#include <string>
#include <vector>

struct TunnelSaveData {
    std::string tunnelId;
    std::string density; // empty: as it was made
    std::vector<int> removedDeposits;
    RECORD(TunnelSaveData);
};

struct AllTunnelsSaveData {
    std::vector<TunnelSaveData> tunnels; // those that differ from how they were made
    RECORD(AllTunnelsSaveData);
};
