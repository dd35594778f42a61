/*
 * Names the fields that are stored for both records.
 */
#include "game/tunnel/TunnelSaveData.h"

DESCRIBE_RECORD(TunnelSaveData, tunnelId, density, removedDeposits)
DESCRIBE_RECORD(AllTunnelsSaveData, tunnels)
