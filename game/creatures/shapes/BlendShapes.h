// What creatures move by: the blend shapes of their skins, by name, and soft curves through given points.
#pragma once

#include "engine/math/Curve.h"

#include <initializer_list>
#include <string_view>

class SkinnedMeshRenderer;

namespace BlendShapes {
// -1 for none, which `owner` complains of unless the name is empty.
int Resolve(const SkinnedMeshRenderer& renderer, std::string_view wanted, const char* owner);
void Apply(SkinnedMeshRenderer& renderer, int shape, float weight); // percent; none at −1
Curve Smooth(std::initializer_list<Vector2> points);                // level at each of them
}
