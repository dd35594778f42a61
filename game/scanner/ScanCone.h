// Where the cone of a scan meets the egg's surface, as points round its aim. Both are in the egg's space.
#pragma once

#include "engine/math/Vector.h"

#include <vector>

class EggMeshGenerator;

std::vector<Vector3> ScanRim(const EggMeshGenerator& egg, Vector3 aim, float radiusDegrees, int points);
