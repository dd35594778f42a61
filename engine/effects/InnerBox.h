// For what fills a box of space and looks at the scene behind each pixel. The box shows its inner sides, so
// that it is seen from within too; its shader tests no depth. For this folder.
#pragma once

#include "engine/geometry/Mesh.h"

const std::shared_ptr<Mesh>& InnerBox(); // from -0.5 to 0.5

// Its vertex code: `local` counts in sizes of the box, and `uv` has the camera's place in the same way.
constexpr const char* SeeInside = R"glsl(
void Move(inout Vertex v) {
    vec3 center = v.position - v.pose * v.local;
    v.uv = vec4(inverse(v.pose) * (cameraPosition.xyz - center), 0);
    v.local /= vec3(length(v.pose[0]), length(v.pose[1]), length(v.pose[2]));
}
)glsl";
