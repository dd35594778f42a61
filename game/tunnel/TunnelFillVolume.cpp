/*
 * Measures how far a point lies from a box centred on the origin.
 */
#include "game/tunnel/TunnelFillVolume.h"

COMPONENT_CLASS(TunnelFillVolume) { FIELDS(size, type, deposits); }

float TunnelFillVolume::SignedDistance(Vector3 local, Vector3 size) {
    Vector3 out = Vector3(Abs(local.x), Abs(local.y), Abs(local.z)) - size * 0.5f;
    // Outside, only the first term counts; inside, only the second.
    return Max(out, {}).Length() + Min(Max(out.x, Max(out.y, out.z)), 0);
}
