// Finds places where the egg's flesh lies open, for what wants to come out of it.
#pragma once

#include "engine/math/Vector.h"

#include <optional>

class EggMeshGenerator;
class EggShellManager;

namespace EggSurfaceSampler {
struct Spot {
    Vector3 point, normal;
};
// Looks from outside, first through the shell's openings, then anywhere: each so many times. None when all that it
// saw was shell.
std::optional<Spot> FindExposedSpot(const EggMeshGenerator* egg, const EggShellManager* shell, int attempts);

// Where a ray meets the egg first, be it shell or flesh.
std::optional<Spot> Cast(Vector3 from, Vector3 direction, float reach, bool* isFlesh = nullptr);
// What is seen from outside through such a hole (EggShellManager::HoleDirections), if it is flesh.
std::optional<Spot> LookInto(const EggMeshGenerator& egg, Vector3 hole);
}
