// What creatures use to move: the blend shapes of their skins, by name, and smooth curves through given points
#pragma once

#include "engine/math/Curve.h"

#include <initializer_list>
#include <string_view>

class SkinnedMeshRenderer;

namespace BlendShapes {
// -1 if there is none, which is logged in the name of `owner` unless `wanted` is empty.
int Resolve(const SkinnedMeshRenderer& renderer, std::string_view wanted, const char* owner);
void Apply(SkinnedMeshRenderer& renderer, int shape, float weight); // percent; ignored at −1
Curve Smooth(std::initializer_list<Vector2> points);                // flat at each of them
}
