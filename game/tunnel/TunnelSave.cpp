/*
 * Passes the tunnels' data to and from world saves; a save without any restores an empty list.
 */
#include "game/save/SavePart.h"
#include "game/tunnel/TunnelTerrain.h"

static SavePart::Later<AllTunnelsSaveData> Capture() { return TunnelTerrain::CaptureSaveData(); }
static void Restore(const AllTunnelsSaveData* data) {
    TunnelTerrain::ApplySaveData(data ? *data : AllTunnelsSaveData());
}
static SavePart s_tunnels(SaveMember::tunnels, &Capture, &Restore);
