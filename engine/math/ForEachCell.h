// Calls visit(Vector3Int) for each cell of a box, including the last, or for every nth one along each axis.
// Rows along x come first, then y, then z.
#pragma once

#include "engine/math/Vector.h"

template <class Visit>
void ForEachCell(Vector3Int first, Vector3Int last, int step, Visit&& visit) {
    for (int z = first.z; z <= last.z; z += step)
        for (int y = first.y; y <= last.y; y += step)
            for (int x = first.x; x <= last.x; x += step) visit(Vector3Int{x, y, z});
}

template <class Visit>
void ForEachCell(Vector3Int first, Vector3Int last, Visit&& visit) {
    ForEachCell(first, last, 1, visit);
}
