// Finds places where the egg's flesh is exposed, for things that come out of it.
#pragma once

#include "engine/math/Vector.h"

#include <optional>

class EggMeshGenerator;
class EggShellManager;

namespace EggSurfaceSampler {
struct Spot {
    Vector3 point, normal;
};
// Looks from outside, first through the shell's openings, then anywhere, `attempts` times each. Empty if it saw only
// shell.
std::optional<Spot> FindExposedSpot(const EggMeshGenerator* egg, const EggShellManager* shell, int attempts);

// Where a ray first hits the egg, whether shell or flesh.
std::optional<Spot> Cast(Vector3 from, Vector3 direction, float reach, bool* isFlesh = nullptr);
// What can be seen from outside through a hole (see EggShellManager::HoleDirections), if it is flesh.
std::optional<Spot> LookInto(const EggMeshGenerator& egg, Vector3 hole);
}
