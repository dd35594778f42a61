// For effects that fill a box of space and look at the scene behind each pixel. The box shows its inner
// sides, so that it can be seen from within too; its shader doesn't test depth. For this folder only.
#pragma once

#include "engine/geometry/Mesh.h"

const std::shared_ptr<Mesh>& InnerBox(); // from -0.5 to 0.5

// Its vertex code: `local` is measured in box sizes, and `uv` holds the camera's position in the same way.
constexpr const char* SeeInside = R"glsl(
void Move(inout Vertex v) {
    vec3 center = v.position - v.pose * v.local;
    v.uv = vec4(inverse(v.pose) * (cameraPosition.xyz - center), 0);
    v.local /= vec3(length(v.pose[0]), length(v.pose[1]), length(v.pose[2]));
}
)glsl";
