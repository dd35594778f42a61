// Finds room for a piece that was just dug, among players, tools and other pieces. Terrain is never in the way: it has
// just been cut, and will give way within a few frames. If there is no room, pieces start where they were meant to.
#pragma once

#include "engine/math/Vector.h"

namespace FleshSpawnPlacer {
// Near a dug face, moving further and further out of it
Vector3 OnFace(int layer, Vector3 preferred, Vector3 outward, float radius);
// Somewhere within a blast
Vector3 InBlast(int layer, Vector3 preferred, Vector3 centre, float spread, float radius);
}
